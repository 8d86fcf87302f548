import { useRef, useState } from 'react'
import { DocumentComparison } from '@renderer/features/comparison'
import { isTangled, MarkdownMessage } from '@renderer/features/markdown'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { Button } from '@renderer/kit/controls/Button'
import { createHistoryClient } from '@renderer/services/loomwell/history/historyClient'
import type { DocumentVersion } from '@renderer/services/loomwell/history/versionRecords'
import type { LoomwellDocument } from '@renderer/services/loomwell/knowledge/documentClient'
import type { ReadContext } from '@renderer/services/loomwell/readContext'
import { failureMessage } from '@renderer/services/loomwell/transport'
import { useConnection } from '@renderer/services/session/connection'
import { useResource } from '@renderer/services/reading/useResource'
import { isHtmlDocument, looksLikeHtmlContent } from '../documentKinds'
import type { ImagePlace } from '../images/documentImages'
import { RawSourceView } from '../preview/RawSourceView'
import { TangledText } from '../source/TangledText'
import { StoredPage } from '../preview/StoredPage'

interface VersionPreviewProps {
  path: string
  seq: number
  /** All that are kept, oldest first. */
  versions: readonly number[]
  document?: LoomwellDocument
  context?: ReadContext
  canRestore: boolean
  onRestored(): void
}

/** What a document held before a change, beside what it held before that. */
export function VersionPreview(props: VersionPreviewProps) {
  const { path, seq, versions, document, context, canRestore } = props
  const connection = useConnection()
  const { data: version, error: failure } = useResource(
    connection &&
      (() => createHistoryClient(connection.transport).fetchDocumentVersion(path, seq, context)),
    { key: `${seq} ${path}`, isFixed: true },
  )
  const error = failure
    ? failureMessage(failure, 'Failed to load this version.')
    : version?.nodeId && document && version.nodeId !== document.id
      ? 'The document at this path has changed.'
      : ''
  const previous = versions.findLast((each) => each < seq)

  if (error || !version) {
    return (
      <>
        <div className="history-bar">
          <h3>Preview</h3>
        </div>
        {error ? (
          <ReadFailure isAlone text={error} />
        ) : (
          <p className="history-notice history-notice--late" role="status">
            Loading version…
          </p>
        )}
      </>
    )
  }
  const snapshot = (
    <SnapshotPreview
      version={version}
      isHtml={document && isHtmlDocument(document)}
      place={{ ...context, documentPath: path }}
    />
  )
  return (
    <>
      <div className="history-bar">
        <h3>
          {previous === undefined
            ? `Version ${seq} · Earliest saved content`
            : `Version ${previous} → Version ${seq}`}
        </h3>
        {canRestore && <RestoreButton {...props} />}
      </div>
      <p className="history-note">
        The Actor and time identify the write that displaced this saved content, not its original
        author or creation time.
      </p>
      {previous !== undefined && document ? (
        <DocumentComparison
          path={path}
          context={context}
          request={{
            node_id: document.id,
            scope: 'saved_states',
            from: { seq: previous },
            to: { seq },
          }}
          fallback={snapshot}
        />
      ) : (
        snapshot
      )}
    </>
  )
}

function RestoreButton({ path, seq, onRestored }: VersionPreviewProps) {
  const connection = useConnection()
  const button = useRef<HTMLButtonElement>(null)
  const [isRestoring, setIsRestoring] = useState(false)
  const [error, setError] = useState('')

  async function restore() {
    if (!connection) return
    setIsRestoring(true)
    setError('')
    try {
      const { restoreDocumentVersion } = createHistoryClient(connection.transport)
      const { content, revision } = await restoreDocumentVersion(path, seq)
      // Whoever shows the document takes it from here, and nobody who shows another one.
      connection.events.dispatchDocumentStored({ path, content, revision })
      // People may have gone on to something else.
      if (button.current) onRestored()
    } catch (failure) {
      setError(failureMessage(failure, 'Restore failed. Please try again.'))
    } finally {
      setIsRestoring(false)
    }
  }

  return (
    <>
      {error && (
        <span className="history-restore-error" role="alert">
          {error}
        </span>
      )}
      <Button ref={button} waiting={isRestoring} onClick={() => void restore()}>
        {isRestoring ? 'Restoring…' : 'Restore this version'}
      </Button>
    </>
  )
}

/** A saved version by itself. */
function SnapshotPreview({
  version,
  isHtml,
  place,
}: {
  version: DocumentVersion
  isHtml?: boolean
  place: ImagePlace
}) {
  const { contents, contentType, seq } = version
  const title = `Version ${seq}`
  if (contentType === 'yaml')
    return <RawSourceView contents={contents} label={`${title} YAML source`} />
  if (isHtml || looksLikeHtmlContent(contents)) {
    return <StoredPage html={contents} title={title} place={place} />
  }
  return isTangled(contents) ? <TangledText text={contents} /> : <MarkdownMessage text={contents} />
}
