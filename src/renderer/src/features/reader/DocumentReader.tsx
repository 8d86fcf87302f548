import { BookOpenText, FileText } from 'lucide-react'
import { documentName, type DocumentReaderState } from '@renderer/features/documents'
import { ComingPage } from '@renderer/kit/pages/ComingPage'

/** What is open beside the page, or alone in its window. */
export const DocumentReader = (reader: DocumentReaderState) => (
  <div className="coming-reader">
    <header>
      <FileText />
      <h2>{documentName(reader)}</h2>
    </header>
    <ComingPage
      icon={BookOpenText}
      title="Documents"
      promise="To read, edit and compare, beside the chat that works on them."
    />
  </div>
)
