/*
 * Shows one pinned document as a page with a header, its tools, its history and a chat at the
 * side. The outer component waits for a connection, the next one creates the live document and
 * starts it, and the innermost one draws from the state in its store. That state decides the body:
 * a waiting card at first, then either the document or an alert with the error. Chat and history
 * are never shown together, so opening one puts the other away. Changes of name and icon go to the
 * pin and not to the document.
 */
import { MessageSquare, MessageSquareOff } from 'lucide-react'
import { type ReactNode, useMemo, useRef, useState } from 'react'
import { useStore } from 'zustand'
import {
  DocumentHistoryPanel,
  documentName,
  EntityPreview,
  PinApplicationIconPicker,
  pinnedApplicationsOf,
  type PinnedApplication,
  useDocumentReader,
  useNodeTools,
} from '@renderer/features/documents'
import { PanelHeader } from '@renderer/kit/controls/PanelHeader'
import { PanelTool } from '@renderer/kit/controls/PanelTool'
import { useStarted } from '@renderer/kit/lib/useStarted'
import { WaitingCard } from '@renderer/kit/pages/WaitingCard'
import { toast } from '@renderer/kit/toasts/toastStore'
import type { LoomwellDocument } from '@renderer/services/loomwell/knowledge/documentClient'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { type Connection, useConnection } from '@renderer/services/session/connection'
import { ApplicationTitle } from './ApplicationTitle'
import { createPinnedDocument, type PinnedDocument } from './createPinnedDocument'
import './DocumentReader.css'
import { NodeActions } from './NodeActions'
import { SideChatDock } from './SideChatDock'
import { applicationChatWidth, useSideChatOpen } from './sideChatPanel'

export interface PinnedApplicationViewProps {
  application: PinnedApplication
  icon: ReactNode
  onClose(): void
}

/** A document that the person keeps on the rail, as a page of its own. */
export function PinnedApplicationView(props: PinnedApplicationViewProps) {
  // Nothing is drawn without a connection. The key mounts a different pin afresh; otherwise the id
  // kept in state below would still be that of the pin before.
  const connection = useConnection()
  return (
    connection && (
      <ConnectedApplication key={props.application.id} {...props} connection={connection} />
    )
  )
}

type ConnectedProps = PinnedApplicationViewProps & { connection: Connection }

function ConnectedApplication({ connection, ...props }: ConnectedProps) {
  const { application } = props
  const { id, path } = application
  // The id under which it was found is written to the pin, which is no reason to read it again.
  const [documentId] = useState(application.documentId)
  // One live document serves as long as the connection and the pin's path stay the same; a new one
  // starts with an empty store. When the document is found by its path under another id, the
  // callback writes that id to the pin.
  const pinned = useMemo(
    () =>
      createPinnedDocument(connection, { path, documentId }, (found) =>
        pinnedApplicationsOf(connection).healDocumentId(id, found),
      ),
    [connection, id, path, documentId],
  )
  // Creating the pinned document reads nothing. The first read and the subscriptions to changes
  // begin with its start.
  useStarted(pinned)
  const { document, error } = useStore(pinned.store)
  return <ApplicationPage {...props} {...{ connection, pinned, document, error }} />
}

/**
 * At most one of document and error is set, because each outcome of a read replaces the whole
 * state. With neither, the first read is still under way.
 */
interface ApplicationPageProps extends ConnectedProps {
  pinned: PinnedDocument
  document?: LoomwellDocument
  error?: string
}

function ApplicationPage({
  connection,
  application,
  icon,
  pinned,
  document,
  error,
  onClose,
}: ApplicationPageProps) {
  const reader = useDocumentReader()
  const { title } = application
  // The document's own path wins over the one in the pin, which may be out of date after a move.
  const path = document?.path ?? application.path
  // Null until the document has arrived, which keeps the actions and the content off the page. The
  // memo gives the hooks and the preview the same object until the document itself changes.
  const node = useMemo(
    () => (document ? { kind: 'document' as const, document } : null),
    [document],
  )
  /** As everybody calls it; the pin has a name of the person's own. */
  const documentTitle = documentName({ document, path: null, title })
  const tools = useNodeTools(node, { title: documentTitle })
  // While the document loads, both arguments are the pin's path. For a moved document the first
  // then becomes the new path, and the choice is read again under it. Writing under both paths
  // keeps the answer the same before and after loading.
  const [isChatOpen, setChatOpen] = useSideChatOpen(path, application.path)
  const chatButton = useRef<HTMLButtonElement>(null)
  const [isPicking, setIsPicking] = useState(false)
  // The stored choice alone is not enough: the chat also needs a loaded document and a closed
  // history.
  const showsChat = document !== undefined && isChatOpen && !tools.isHistoryOpen
  const chatLabel = showsChat ? 'Hide chat' : 'Chat about this app'

  async function changeIcon(picked: string) {
    setIsPicking(false)
    // The pin is written again as a whole, with only the icon changed. Its id is taken out so that
    // a null can be passed on as undefined.
    const { documentId, ...pin } = application
    try {
      const changed = { ...pin, documentId: documentId ?? undefined, icon: picked }
      await pinnedApplicationsOf(connection).pinApplication(changed)
    } catch (failure) {
      // The picker is already closed by now, so a toast has to carry the failure.
      toast.error(formatLoomwellError(failure))
    }
  }

  return (
    <div className="reader">
      {isPicking && (
        <PinApplicationIconPicker
          current={application.icon}
          onPick={(picked) => void changeIcon(picked)}
          onClose={() => setIsPicking(false)}
          returnFocusRef={tools.moreOptionsRef}
        />
      )}
      <PanelHeader
        className="reader-head"
        start={icon}
        close={{ label: 'Close pinned application', onClick: onClose }}
      >
        <ApplicationTitle
          key={application.id}
          title={title}
          onRename={(next) =>
            pinnedApplicationsOf(connection).renameApplication(application.id, next)
          }
        />
        <div className="reader-about">
          <div
            ref={tools.setToolbarHost}
            className="reader-editing"
            role="group"
            aria-label="HTML document controls"
          />
        </div>
        {node && (
          <div className="reader-actions">
            <NodeActions
              tools={tools}
              label="App actions"
              onChangeIcon={() => setIsPicking(true)}
              onOpenHistory={() => {
                // This also stores the chat as closed, so it does not come back by itself when the
                // history is closed.
                setChatOpen(false)
                tools.openHistory()
              }}
            >
              <PanelTool
                ref={chatButton}
                label={chatLabel}
                aria-expanded={showsChat}
                onClick={() => {
                  // With the history open, showsChat is false even if the chat is stored as open.
                  // One click therefore closes the history and sets the chat to open, rather than
                  // switching the stored value off.
                  if (tools.isHistoryOpen) tools.closeHistory()
                  setChatOpen(!showsChat)
                }}
              >
                {showsChat ? <MessageSquareOff /> : <MessageSquare />}
              </PanelTool>
            </NodeActions>
          </div>
        )}
      </PanelHeader>
      {!node && !error && <WaitingCard>Loading…</WaitingCard>}
      {error && (
        <p className="reader-failure" role="alert">
          {error}
        </p>
      )}
      {node && (
        <SideChatDock
          width={applicationChatWidth}
          chat={
            showsChat && {
              path,
              title: documentTitle,
              reader,
              onTurnSettled: pinned.refresh,
              onClose() {
                setChatOpen(false)
                // The focus may be inside the chat that is about to go, so it moves to the button
                // that brings the chat back.
                chatButton.current?.focus()
              },
            }
          }
        >
          <div className="reader-content">
            {tools.isHistoryOpen && <DocumentHistoryPanel {...tools.historyProps} />}
            {/* What people have begun in the application is still there after a look at its history. */}
            <div className="reader-application" hidden={tools.isHistoryOpen}>
              <EntityPreview
                node={node}
                {...tools.previewProps}
                isPinned
                onOpenDocument={(to, event) => void reader.openLoomwellPath(to, { event })}
                onOpenWikiTarget={(target, basePath, event) =>
                  void reader.openWikiTarget(target, { basePath, event })
                }
              />
            </div>
          </div>
        </SideChatDock>
      )}
    </div>
  )
}
