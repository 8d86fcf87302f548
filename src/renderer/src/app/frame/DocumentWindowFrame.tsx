import { useStore } from 'zustand'
import { type DocumentReaderController, documentName } from '@renderer/features/documents'
import { DocumentReader } from '../coming/panels'
import { DesktopMainFrame } from './DesktopMainFrame'

/** A window that shows one document and nothing else. */
export function DocumentWindowFrame({ store }: Pick<DocumentReaderController, 'store'>) {
  const { documentReader } = useStore(store)
  return (
    <DesktopMainFrame>
      <title>{documentName(documentReader) || 'Loomwell'}</title>
      <div className="document-window">
        {documentReader.status !== 'closed' && <DocumentReader {...documentReader} />}
      </div>
    </DesktopMainFrame>
  )
}
