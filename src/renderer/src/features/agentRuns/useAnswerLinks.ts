import { useMemo } from 'react'
import { useDocumentReader } from '@renderer/features/documents'
import type { AnswerLinks } from './AgentRunAnswer'

/** A document that opens beside a chat needs the room of whatever named it. */
export function useAnswerLinks(makeRoom: () => void): AnswerLinks {
  const { openSource, openWikiTarget } = useDocumentReader()
  return useMemo(() => {
    const giveWay = (isBeside: boolean) => isBeside && makeRoom()
    return {
      onCitationClick(_index, source, event) {
        if (source) void openSource(source, { event }).then(giveWay)
      },
      onWikiLinkClick(target, event) {
        void openWikiTarget(target, { event }).then(giveWay)
      },
    }
  }, [makeRoom, openSource, openWikiTarget])
}
