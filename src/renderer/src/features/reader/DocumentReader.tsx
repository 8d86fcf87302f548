import { ArrowLeft, File, FileText, Folder, Image } from 'lucide-react'
import {
  documentName,
  type DocumentReaderState,
  useDocumentReader,
} from '@renderer/features/documents'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { WaitingCard } from '@renderer/kit/pages/WaitingCard'
import { lazyPage } from '@renderer/services/lazyPage'
import './DocumentReader.css'

const NodeView = lazyPage(async () => (await import('./NodeView')).NodeView)

function ReaderIcon({ view, contentType }: Pick<DocumentReaderState, 'view' | 'contentType'>) {
  if (view === 'folder') return <Folder />
  if (view === 'asset') return contentType?.startsWith('image/') ? <Image /> : <File />
  return <FileText />
}

/** What is open beside the page, or alone in its window. */
export function DocumentReader(reader: DocumentReaderState) {
  const { goBackDocumentReader } = useDocumentReader()
  const name = documentName(reader)
  const canGoBack = (reader.history ?? []).length > 0
  return (
    <div className="reader">
      <header className="reader-head">
        {canGoBack ? (
          <IconButton
            variant="borderless"
            size="sm"
            aria-label="Back"
            title="Back"
            onClick={goBackDocumentReader}
          >
            <ArrowLeft />
          </IconButton>
        ) : (
          <ReaderIcon {...reader} />
        )}
        <h2 title={reader.path ?? undefined}>{name}</h2>
      </header>
      <div className="reader-body" key={reader.path}>
        <ReaderContent {...reader} />
      </div>
    </div>
  )
}

function ReaderContent(reader: DocumentReaderState) {
  if (reader.status === 'loading') return <WaitingCard />
  if (reader.status === 'error') {
    return (
      <p className="reader-notice" role="alert">
        {reader.error}
      </p>
    )
  }
  return <NodeView reader={reader} />
}
