import { useMemo } from 'react'
import { useDocumentReader } from '@renderer/features/documents'
import type { AnswerLinks } from './AgentRunAnswer'

/** A document that opens beside the page takes the place of the panel that named it. */
export function useAnswerLinks(close: () => void): AnswerLinks {
  const { openSource, openWikiTarget } = useDocumentReader()
  return useMemo(() => {
    const giveWay = (isBeside: boolean) => isBeside && close()
    return {
      onCitationClick(_index, source, event) {
        if (source) void openSource(source, { event }).then(giveWay)
      },
      onWikiLinkClick(target, event) {
        void openWikiTarget(target, { event }).then(giveWay)
      },
    }
  }, [close, openSource, openWikiTarget])
}
