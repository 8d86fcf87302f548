import { type RefObject, useMemo } from 'react'
import { type DocumentReaderController, useDocumentReader } from '@renderer/features/documents'
import { preserveActiveChatScroll } from './preserveActiveChatScroll'

/** The reader for pages inside the frame: the transcript stays in place when a document takes its room. */
export function useFramedReader(frame: RefObject<HTMLElement | null>): DocumentReaderController {
  const documentReader = useDocumentReader()
  return useMemo(() => {
    const inPlace = <T>(open: () => T) => preserveActiveChatScroll(frame.current, open)
    return {
      ...documentReader,
      openLoomwellPath: (...given) => inPlace(() => documentReader.openLoomwellPath(...given)),
      openSource: (...given) => inPlace(() => documentReader.openSource(...given)),
      openWikiTarget: (...given) => inPlace(() => documentReader.openWikiTarget(...given)),
    }
  }, [documentReader, frame])
}
