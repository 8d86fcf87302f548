import { useEffect, useMemo, useState } from 'react'
import { useStore } from 'zustand'
import { useStarted } from '@renderer/kit/lib/useStarted'
import type { LoomwellDocument } from '@renderer/services/loomwell/knowledge/documentClient'
import { isInSight } from '@renderer/services/loomwell/workspaceEvents'
import { type Connection, useConnection } from '@renderer/services/session/connection'
import { DocumentConflicts } from '../conflicts/DocumentConflicts'
import { frameTitle } from '../frames/framedPage'
import { PageFrame } from '../frames/PageFrame'
import type { ImagePlace } from '../images/documentImages'
import { StoredPage } from '../preview/StoredPage'
import { pageText } from '../saving/documentFormat'
import { useSaveSession } from '../saving/saveSessions'
import { AccessStatus } from '../toolbar/AccessStatus'
import { DocumentError } from '../toolbar/DocumentError'
import { LeftOverNotice } from '../toolbar/LeftOverNotice'
import { ReadOnlyStatus } from '../toolbar/ReadOnlyStatus'
import { SaveButton } from '../toolbar/SaveButton'
import { SaveIndicator } from '../toolbar/SaveIndicator'
import captureScript from './capture.js?raw'
import { createLivePage } from './createLivePage'
import { isChange, isEditMessage, isPasteMessage } from './frameMessages'
import { SyncButton } from './liveButtons'
import './HtmlDocumentView.css'
import { PageToolbar } from './PageToolbar'
import { useLiveSync } from './useLiveSync'
import { usePastedImages } from './usePastedImages'

interface HtmlDocumentViewProps {
  document: LoomwellDocument
  place: ImagePlace
  /** Absent until it is known; then people may already begin. */
  permissionLevel?: string
  /** Where the tools stand; without it they head the page. */
  toolbarHost?: HTMLElement | null
  /** It is on the rail, and its host lets people change its icon. */
  isPinned?: boolean
}

/** An HTML document. People edit the part of it that is marked for that, each change where they see it. */
export function HtmlDocumentView(props: HtmlDocumentViewProps) {
  const connection = useConnection()
  const { document, place } = props
  if (connection && document.accessSource !== 'company_wide') {
    return <LivePageView key={document.id} {...props} connection={connection} />
  }
  return (
    <div className="html-document">
      {connection && (
        <PageToolbar
          connection={connection}
          document={document}
          host={props.toolbarHost}
          isPinned={props.isPinned}
          status={<ReadOnlyStatus isKept={false} explanation={READ_ONLY} />}
        />
      )}
      <StoredPage html={document.content} title={frameTitle(document)} place={place} />
    </div>
  )
}

const READ_ONLY = "Read-only — you can interact, but changes won't be saved"

const NOTHING_TO_EDIT =
  'Could not locate the editable region — save aborted. Try refreshing the document.'

function LivePageView({
  connection,
  document,
  place,
  permissionLevel,
  toolbarHost,
  isPinned = false,
}: HtmlDocumentViewProps & { connection: Connection }) {
  const session = useSaveSession(connection, document, pageText)
  const { access, resolve, isDirty } = useStore(session.store)
  const [error, setError] = useState('')
  const page = useStarted(
    useMemo(() => createLivePage(session, () => setError(NOTHING_TO_EDIT)), [session]),
  )
  const { loaded } = useStore(page.store)
  const sync = useLiveSync(connection, document, session)
  const images = usePastedImages({ connection, document, page, onError: setError })

  const canEdit = permissionLevel !== 'read_only'
  useEffect(() => {
    session.setCanEdit(canEdit)
    page.setCanEdit(canEdit)
  }, [session, page, canEdit])
  useEffect(() => page.setLive(sync.isLive), [page, sync.isLive])

  const isCapturable = loaded.html.includes('data-sync-root')
  const canAuthor = permissionLevel === undefined || permissionLevel === 'full_control'
  return (
    <div className="html-document" onPaste={canEdit ? images.paste : undefined}>
      <PageToolbar
        connection={connection}
        document={document}
        host={toolbarHost}
        isPinned={isPinned}
        status={
          canEdit ? (
            <SaveIndicator session={session} isUploading={images.areUploading} />
          ) : (
            <ReadOnlyStatus isKept={isDirty} explanation={READ_ONLY} />
          )
        }
      >
        {canEdit && (
          <>
            <SyncButton
              isLive={sync.isLive}
              isCapturable={isCapturable}
              canAuthor={canAuthor}
              onToggle={sync.toggle}
            />
            <SaveButton
              session={session}
              refusal={isCapturable ? undefined : 'Save requires a data-sync-root region'}
            />
          </>
        )}
      </PageToolbar>
      {canEdit && <LeftOverNotice session={session} />}
      {canEdit && <DocumentConflicts session={session} isPage />}
      <DocumentError text={error} onDismiss={() => setError('')} />
      <DocumentError text={sync.error} onDismiss={sync.dismissError} />
      {!isInSight(access) && <AccessStatus access={access} />}
      <div
        className="html-document-page"
        hidden={!isInSight(access)}
        inert={canEdit && resolve !== null}
      >
        <PageFrame
          newest={loaded}
          title={frameTitle(document)}
          place={place}
          script={captureScript}
          isChange={isChange}
          onMessage={(from, data, reply) => {
            if (isEditMessage(data)) from.receive(data, reply)
            else if (canEdit && isPasteMessage(data)) images.take(data)
          }}
        />
      </div>
    </div>
  )
}
