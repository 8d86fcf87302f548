/*
 * Lays out the page and, beside it, at most one panel: sub-agents, the email composer or the
 * document reader. The caller settles which one through `layout`, and widths and resizing come in
 * as callbacks, so the only state kept here is the set of file tabs. That set reaches the tab
 * strip as a prop and everything below through a context, which holds null wherever there are no
 * tabs. While settings are shown the tree is hidden and inert but stays mounted, so that the page
 * and the panel keep their state.
 */
import { PanelRightClose } from 'lucide-react'
import {
  type KeyboardEvent,
  type PointerEvent,
  type ReactNode,
  useEffect,
  useMemo,
  useRef,
} from 'react'
import { useStore } from 'zustand'
import { classNames } from '@renderer/kit/controls/classNames'
import { PanelTool } from '@renderer/kit/controls/PanelTool'
import { recoverFocus } from '@renderer/kit/controls/recoverFocus'
import { ResizeHandle } from '@renderer/kit/controls/ResizeHandle'
import { useFocusReturn } from '@renderer/kit/controls/useFocusReturn'
import { painted } from '@renderer/kit/lib/nextFrame'
import { ChatRunsPanel } from '@renderer/features/agentRuns/feature'
import { composerField } from '@renderer/features/chat'
import { type DocumentReaderState, SidebarApplicationIcon } from '@renderer/features/documents'
import { type EmailComposer, EmailComposerPanel } from '@renderer/features/email/feature'
import { DocumentReader, PinnedApplicationView } from '@renderer/features/reader'
import { createWorkflowFileTabs, WorkflowFileTabsContext } from '@renderer/features/workflowGraph'
import { useLocation, useNavigate } from '@renderer/kit/router/Router'
import { useConnection } from '@renderer/services/session/connection'
import { useIsMainWindow } from '@renderer/services/session/windowBootstrap'
import type { ShellLayout } from './shellLayout'
import './PageWithPanel.css'
import { WorkspaceTabs } from './WorkspaceTabs'

interface PageWithPanelProps {
  /**
   * Has to come from `shellLayout`, which sees to it that a pinned application or a labelled page
   * gets no sub-agent or email panel.
   */
  layout: ShellLayout
  /** Settings lie over it: it stays as it is, out of sight and reach. */
  isHidden: boolean
  reader: DocumentReaderState
  /**
   * Null means there is nothing to compose: the email panel is then not drawn, even if the layout
   * gives it the slot.
   */
  emailComposer: EmailComposer | null
  onCollapseReader(): void
  onResizeStart(event: PointerEvent<HTMLElement>): void
  onResizeByKey(event: KeyboardEvent): void
  /** The routed page. */
  children: ReactNode
}

/**
 * Keyed by each slot except 'none', which is ruled out before the lookup. A new slot in the layout
 * needs a label here too, or the lookup no longer type-checks.
 */
const RESIZE_LABELS = {
  'chat-run': 'Resize Sub-agent panel',
  email: 'Resize email composer',
  document: 'Resize document reader',
} as const

/**
 * Any view other than 'folder' and 'asset' counts as a document.
 */
const readerLabel = ({ view }: DocumentReaderState) =>
  view === 'folder' ? 'Folder explorer' : view === 'asset' ? 'File preview' : 'Document reader'

/** The page and the panel beside it. */
export function PageWithPanel({
  layout: { application, pageLabel, rightSlot },
  isHidden,
  reader,
  emailComposer,
  onCollapseReader,
  onResizeStart,
  onResizeByKey,
  children,
}: PageWithPanelProps) {
  const navigate = useNavigate()
  const fileTabs = useFileTabs()
  // True only for the chat workspace in the main window. An address such as /dashboard/another
  // whose application is not pinned has neither an application nor a label, so it counts as the
  // chat workspace as well.
  const hasTabs = useIsMainWindow() && !application && !pageLabel
  // The keys below are deliberate: the handle is mounted anew when another slot takes over, and
  // the email panel when the composer belongs to another conversation, so nothing is carried from
  // one to the next.
  return (
    <WorkflowFileTabsContext value={hasTabs ? fileTabs : null}>
      <div className="workspace" hidden={isHidden} inert={isHidden}>
        <section
          className={classNames('workspace-panel', pageLabel ? 'page-panel' : 'chat-panel')}
          aria-label={application?.title ?? pageLabel ?? 'Chat workspace'}
        >
          {application ? (
            <PinnedApplicationView
              application={application}
              icon={<SidebarApplicationIcon icon={application.icon} />}
              onClose={() => navigate('/chat')}
            />
          ) : hasTabs ? (
            <WorkspaceTabs tabs={fileTabs} label="Chat">
              {children}
            </WorkspaceTabs>
          ) : (
            children
          )}
        </section>
        {rightSlot !== 'none' && (
          <ResizeHandle
            key={rightSlot}
            label={RESIZE_LABELS[rightSlot]}
            className="workspace-resizer"
            onResizeStart={onResizeStart}
            onResizeByKey={onResizeByKey}
          />
        )}
        {rightSlot === 'chat-run' && (
          <aside className="workspace-panel side-panel" aria-label="Chat sub-agents">
            <ChatRunsPanel />
          </aside>
        )}
        {rightSlot === 'email' && emailComposer && (
          <EmailPanel key={emailComposer.conversationId} composer={emailComposer} />
        )}
        {rightSlot === 'document' && <ReaderPanel reader={reader} onCollapse={onCollapseReader} />}
      </div>
    </WorkflowFileTabsContext>
  )
}

/** Tabs stay for as long as the session lasts, and another page is seen at once. */
function useFileTabs() {
  // Serves only as the identity of the session: a different connection object gives an empty set
  // of tabs, and the same one keeps the set across renders.
  const connection = useConnection()
  const { key } = useLocation()
  // oxlint-disable-next-line react/exhaustive-deps -- Another session has files of its own.
  const tabs = useMemo(() => createWorkflowFileTabs(), [connection])
  // Selecting null shows the page itself. The files stay in their tabs; only the selection is
  // dropped when the location key changes.
  useEffect(() => tabs.select(null), [tabs, key])
  return tabs
}

interface ReaderPanelProps {
  reader: DocumentReaderState
  onCollapse(): void
}

function ReaderPanel({ reader, onCollapse }: ReaderPanelProps) {
  const panel = useRef<HTMLElement>(null)
  useFocusReturn(composerField)
  // Runs once per mount, so opening a further document in the same panel does not repeat it.
  useEffect(() => {
    // In a narrow window it covers what it was opened with, and the focus is gone once that is drawn.
    void painted().then(() => recoverFocus(panel.current))
  }, [])
  const { openedAs } = reader
  // Runs on mount and whenever `openedAs` changes. The focus moves only if it is inside a message
  // of the chat panel; somebody typing in the composer keeps it. The panel can take it because of
  // its tabIndex of -1, which leaves it out of the tab order.
  useEffect(() => {
    // Whoever follows a link of an answer goes on in what it opens.
    if (document.activeElement?.closest('.chat-panel .message-content')) panel.current?.focus()
  }, [openedAs])
  return (
    <aside
      ref={panel}
      className="workspace-panel side-panel"
      aria-label={readerLabel(reader)}
      tabIndex={-1}
    >
      <DocumentReader {...reader} />
      <div className="chat-tools" role="group" aria-label="Chat tools">
        <PanelTool label="Collapse document reader" tooltip="Collapse" onClick={onCollapse}>
          <PanelRightClose />
        </PanelTool>
      </div>
    </aside>
  )
}

function EmailPanel({ composer }: { composer: EmailComposer }) {
  // Picks one field of the composer's store, so other changes in that store do not redraw this
  // wrapper.
  const isOffered = useStore(composer.store, (state) => state.isOffered)
  return (
    <aside
      className={classNames('workspace-panel', 'side-panel', isOffered && 'side-panel--offered')}
      aria-label="Email composer"
    >
      <EmailComposerPanel composer={composer} findPage={composerField} />
    </aside>
  )
}
