/*
 * Fills a document window with the reader, which renders only while a document is open; the window
 * title is that document's name, or 'Loomwell' when the name is empty.
 */
import { useStore } from 'zustand'
import { documentName, useDocumentReader } from '@renderer/features/documents'
import { DocumentReader } from '@renderer/features/reader'
import { DesktopMainFrame } from './DesktopMainFrame'

/** A window that shows one document and nothing else. */
export function DocumentWindowFrame() {
  const { documentReader } = useStore(useDocumentReader().store)
  return (
    <DesktopMainFrame>
      <title>{documentName(documentReader) || 'Loomwell'}</title>
      <div className="document-window">
        {documentReader.status !== 'closed' && <DocumentReader {...documentReader} isWindow />}
      </div>
    </DesktopMainFrame>
  )
}
