/*
 * Shows the open node in the reader, with its tools placed in the head through portals and, where
 * there is room, a chat beside it. The node, its tools and the path of the chat all follow from
 * the reader's state. History and chat exclude each other: opening the history closes the chat,
 * and asking for the chat closes the history. When a turn of the chat has settled, the open path
 * is refreshed, so that the reader can show what has changed.
 */
import { MessageSquare, MessageSquareOff } from 'lucide-react'
import { useCallback, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { formatLoomwellPathForDisplay } from '@shared/knowledge/pathRoots'
import {
  ClassificationControl,
  DocumentHistoryPanel,
  documentName,
  type DocumentReaderState,
  EntityPreview,
  isSlideDocument,
  previewNodeOf,
  saysReadOnly,
  useDocumentReader,
  useNodeTools,
  viewerToolsLabel,
} from '@renderer/features/documents'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { Tooltip } from '@renderer/kit/controls/Tooltip'
import { NodeActions } from './NodeActions'
import { SideChatDock } from './SideChatDock'
import { readerChatWidth, useSideChatOpen } from './sideChatPanel'

interface OpenNodeProps {
  reader: DocumentReaderState
  /** The places in the head for what is said of the node, and for what can be done with it. */
  about: HTMLElement | null
  /**
   * Both places are null until the head has mounted, and nothing is drawn into them before that.
   */
  actions: HTMLElement | null
  /** It has a window to itself: there is room for all of it in the head, and for a chat. */
  isWide: boolean
}

/** Whatever the reader has open, with its tools; links inside lead on within the reader. */
export function OpenNode({ reader, about, actions, isWide }: OpenNodeProps) {
  const controller = useDocumentReader()
  const { openLoomwellPath, openWikiTarget, refreshOpenDocumentPath } = controller
  const node = previewNodeOf(reader)
  const { companyWide, citationConversationId, accessSource, document, path } = reader
  const scope = { companyWide, citationConversationId }
  const title = documentName(reader)
  const tools = useNodeTools(node, { ...scope, accessSource, title })
  // The document's own path goes first; a node without a document has only the path of the reader.
  const nodePath = document?.path ?? path
  // Also the key of the content below: another node mounts it anew, while a document that moves
  // under the same id keeps it. Without a document the path is the identity, so a new path counts
  // as another node.
  const nodeId = document?.id ?? path
  // A chat goes on where it began, also when its agent moves the document.
  const [opened, setOpened] = useState({ nodeId, path: nodePath })
  // Setting state while rendering makes React render again at once, and the comparison ends that
  // after one round. If a document with the same id moves from "a/x.md" to "b/x.md", `nodePath`
  // follows, but the chat stays with "a/x.md".
  if (opened.nodeId !== nodeId) setOpened({ nodeId, path: nodePath })
  const chatPath = opened.path
  const [isChatOpen, setChatOpen] = useSideChatOpen(chatPath)
  const chatButton = useRef<HTMLButtonElement>(null)
  // Refreshes the path the reader has now, not the one where the chat began. The callback stays
  // the same until that path changes.
  const onTurnSettled = useCallback(() => {
    if (path) refreshOpenDocumentPath(path)
  }, [path, refreshOpenDocumentPath])
  // Only here, below all the hooks, may the component leave early.
  if (!node || !nodePath || !chatPath) return null

  // Slides and company-wide documents have no chat, nor has a node without a document or a reader
  // in the narrow panel.
  const hasChat =
    isWide &&
    document !== undefined &&
    !isSlideDocument(document) &&
    document.accessSource !== 'company_wide'
  // An open history hides the chat even if the chat is still marked as open.
  const showsChat = hasChat && isChatOpen && !tools.isHistoryOpen
  const chatLabel = showsChat ? 'Hide chat' : 'Chat about this document'

  // While the history is open `showsChat` is false, so one click closes the history and opens the
  // chat.
  function toggleChat() {
    if (tools.isHistoryOpen) tools.closeHistory()
    setChatOpen(!showsChat)
  }

  // A Space lies in no folder.
  const place = (nodePath.includes('/') || tools.classification) && (
    <div className="reader-place">
      <NodePath path={nodePath} />
      {tools.classification && (
        <ClassificationControl
          projection={tools.classification}
          saysReadOnly={
            document !== undefined &&
            saysReadOnly(document) &&
            tools.previewProps.permissionLevel === 'read_only'
          }
          onUpdated={tools.reloadClassification}
        />
      )}
    </div>
  )
  // The panel is wider beside a history, which has no room for it above itself.
  const hasPlaceInHead = isWide || tools.isHistoryOpen
  const options = { ...scope, isFollowed: true }
  return (
    <>
      {about &&
        createPortal(
          <>
            {hasPlaceInHead && place}
            {document && (
              <div
                ref={tools.setToolbarHost}
                className="reader-editing"
                role="group"
                aria-label={viewerToolsLabel(document)}
              />
            )}
          </>,
          about,
        )}
      {actions &&
        createPortal(
          <NodeActions
            tools={tools}
            isWide={isWide}
            onOpenHistory={() => {
              // The chat is closed for good, not just hidden, so it does not return when the
              // history closes.
              setChatOpen(false)
              tools.openHistory()
            }}
          >
            {hasChat && (
              <Tooltip text={chatLabel}>
                <IconButton
                  ref={chatButton}
                  variant="borderless"
                  size="sm"
                  aria-label={chatLabel}
                  aria-expanded={showsChat}
                  onClick={toggleChat}
                >
                  {showsChat ? <MessageSquareOff /> : <MessageSquare />}
                </IconButton>
              </Tooltip>
            )}
          </NodeActions>,
          actions,
        )}
      <SideChatDock
        width={readerChatWidth}
        chat={
          showsChat && {
            path: chatPath,
            title,
            reader: controller,
            onTurnSettled,
            onClose() {
              setChatOpen(false)
              // The focus would be lost with the closed chat. The button is still there, as
              // `hasChat` does not depend on the chat being open.
              chatButton.current?.focus()
            },
          }
        }
      >
        <div className="reader-content" key={nodeId}>
          {!hasPlaceInHead && place}
          {tools.isHistoryOpen ? (
            <DocumentHistoryPanel {...tools.historyProps} />
          ) : (
            <EntityPreview
              node={node}
              {...tools.previewProps}
              isExpanded={isWide}
              onOpenDocument={(to, event) => void openLoomwellPath(to, { ...options, event })}
              onOpenAsset={(to, hint) => void openLoomwellPath(to, { ...options, hint })}
              onOpenWikiTarget={(target, basePath, event) =>
                void openWikiTarget(target, { ...options, basePath, event })
              }
            />
          )}
        </div>
      </SideChatDock>
    </>
  )
}

/** Shows the folder, as the name stands before it. */
function NodePath({ path }: { path: string }) {
  const shown = formatLoomwellPathForDisplay(path)
  // For "Plans/2024/a.md" the folder "Plans/2024" is visible and "/a.md" is only read out. Without
  // a slash `lastIndexOf` gives -1, which `slice` would take as all but the last letter; 0 leaves
  // the visible part empty instead.
  const end = Math.max(0, shown.lastIndexOf('/'))
  return (
    <span className="reader-path" title={shown}>
      {shown.slice(0, end)}
      <span className="visually-hidden">{shown.slice(end)}</span>
    </span>
  )
}
