/*
 * Lays out the workspace around the current page: sidebar, top bar, the page with at most one
 * panel beside it, and settings over it. The controllers for sub-agents, email and the inbox are
 * created here, and providers share them with the tree below. Each possible panel reports how it
 * was opened, shellLayout picks one from these reports and the path, and the markup follows that
 * choice through class names and CSS variables. A chat window uses the same frame without sidebar,
 * title and top bar.
 */
import { type ReactNode, useContext, useEffect, useRef } from 'react'
import { useStore } from 'zustand'
import {
  type ChatRuns,
  ChatRunsProvider,
  runsOpenedAs,
  useChatRunsController,
} from '@renderer/features/agentRuns/feature'
import { activeConversationId, useChats } from '@renderer/features/chat'
import { useDocumentReader } from '@renderer/features/documents'
import { useEmailComposerController } from '@renderer/features/email/feature'
import { InboxUnreadProvider, useInboxUnreadController } from '@renderer/features/inbox'
import { classNames } from '@renderer/kit/controls/classNames'
import { useFocusReturn } from '@renderer/kit/controls/useFocusReturn'
import { useResizablePanel } from '@renderer/kit/controls/useResizablePanel'
import { ListResizeContext } from '@renderer/kit/pages/ListEdge'
import { Redirect, usePageLocation } from '@renderer/kit/router/Router'
import { EmailComposerContext } from '@renderer/services/workspace/emailComposer'
import { useConnection } from '@renderer/services/session/connection'
import { usePlatform } from '@renderer/services/session/platform'
import { ChatWindowContext } from '@renderer/services/session/windowBootstrap'
import { PAGE_UNCOVERED } from '@renderer/services/reading/useResource'
import { pageAt } from '../pages'
import { PageAt } from '../routes'
import { Sidebar, type SidebarProps } from '../sidebar/Sidebar'
import { isChatListShown } from '../sidebar/sidebarPage'
import { DesktopMainFrame } from './DesktopMainFrame'
import './LoggedInAppShell.css'
import { chatSidebarWidth, documentReaderWidth } from './panelWidths'
import { shellLayout } from './shellLayout'
import { PageWithPanel } from './PageWithPanel'
import { useFocusInPage, useHistoryKeys } from './usePageKeys'
import { WindowTitle } from './WindowTitle'
import { WindowTopBar } from './WindowTopBar'

/**
 * Only what the screen above decides. The active application and the resize handlers are added by
 * the shell itself.
 */
type SidebarOfPerson = Pick<
  SidebarProps,
  | 'pages'
  | 'themeMode'
  | 'onToggleTheme'
  | 'blueprintsConnected'
  | 'onOpenBlueprints'
  | 'sidebarApplications'
  | 'onOpenSidebarApplication'
  | 'onRemoveSidebarApplication'
  | 'onDeleteChatProject'
>

interface LoggedInAppShellProps extends SidebarOfPerson {
  /** Personal settings or administration, over the page that stays behind them. */
  settingsPage: ReactNode
  onOpenSearch(): void
}

/** The frame of the workspace: the ways around at its edge, the page, and one panel beside that. */
export function LoggedInAppShell({
  settingsPage,
  onOpenSearch,
  ...sidebar
}: LoggedInAppShellProps) {
  // Both resizable panels get this one element, the section that contains them.
  const section = useRef<HTMLElement>(null)
  const documentReader = useDocumentReader()
  const inboxUnread = useInboxUnreadController()
  const isChatWindow = useContext(ChatWindowContext) !== null
  const reader = useStore(documentReader.store, (state) => state.documentReader)
  const sidebarPanel = useResizablePanel(chatSidebarWidth, section)
  const rightPanel = useResizablePanel(documentReaderWidth, section)

  const hasSettings = settingsPage !== null
  // The event is sent by the cleanup, so it fires when settings close and not when they open. It
  // also fires if the shell goes away while settings are open. Without settings there is no
  // cleanup and no event.
  useEffect(() => {
    const tellPage = () => void document.dispatchEvent(new Event(PAGE_UNCOVERED))
    return hasSettings ? tellPage : undefined
  }, [hasSettings])
  const location = usePageLocation()
  // A chat window counts as being at '/', whatever its own location says, so it gets the layout of
  // the chat.
  const path = isChatWindow ? '/' : location.pathname
  const chats = useChats()
  const chatRuns = useShownChatRuns(path)
  const email = useEmailComposerController(useConnection(), {
    conversationId: useStore(chats.store, activeConversationId),
    openConversation: chats.openChatConversation,
  })
  // Several panels can be open at once, but there is a single right slot. The values tell
  // shellLayout how each was opened, and it returns the one to show.
  const layout = shellLayout(path, sidebar.sidebarApplications, {
    'chat-run': useStore(chatRuns.store, runsOpenedAs),
    email: email.openedAs,
    document: reader.openedAs,
  })
  const { dashboardId, application, pageLabel } = layout
  // Settings hide the panel without closing it: its state stays in the controllers, and it is back
  // once they close.
  const hasRightPanel = layout.rightSlot !== 'none' && !hasSettings
  // The wide sidebar is for the chat list alone. A labelled page, a pinned application and
  // settings get the narrow rail, through --active-sidebar-width below.
  const hasChatList = !pageLabel && !application && !hasSettings
  const { bridge } = usePlatform()
  useHistoryKeys(bridge !== undefined && !isChatWindow)
  // Any overlay counts as '/settings' here, so the value changes both when one opens over a page
  // and when it closes again.
  useFocusInPage(hasSettings ? '/settings' : path)

  // A dashboard whose id matches no pinned application leads to the chat, for example after it was
  // unpinned, but not while settings lie over it. The route class takes the first segment of the
  // path, so '/inbox/7' would give 'inbox-route'. Under settings the page is only hidden and not
  // removed, so it keeps its state.
  return (
    <InboxUnreadProvider value={inboxUnread}>
      <ChatRunsProvider value={chatRuns}>
        <EmailComposerContext value={email.openForConversation}>
          <ListResizeContext value={sidebarPanel}>
            <DesktopMainFrame>
              {dashboardId !== null && !application && !hasSettings && <Redirect to="/chat" />}
              {!isChatWindow && <WindowTitle path={path} application={application} />}
              {!isChatWindow && <WindowTopBar onOpenSearch={onOpenSearch} />}
              <section
                ref={section}
                aria-label={isChatWindow ? 'Chat window' : 'Loomwell intelligence hub'}
                className={classNames(
                  'app-window',
                  hasSettings && 'app-window--settings',
                  isChatWindow && 'app-window--chat-popout',
                  hasChatList && isChatListShown(location) && 'app-window--chat-list',
                  pageLabel && `${path.split('/')[1]}-route`,
                  hasRightPanel && 'document-reader-open',
                  sidebarPanel.isResizing && 'sidebar-resizing',
                  rightPanel.isResizing && 'document-reader-resizing',
                )}
                style={{
                  '--chat-sidebar-width': `${sidebarPanel.width}px`,
                  '--active-sidebar-width': hasChatList
                    ? 'var(--chat-sidebar-width)'
                    : 'var(--sidebar-rail-width)',
                  '--document-reader-width': `${rightPanel.width}px`,
                }}
              >
                {!isChatWindow && (
                  <Sidebar
                    {...sidebar}
                    activeSidebarApplicationId={hasSettings ? null : dashboardId}
                    onSidebarResizeStart={sidebarPanel.startResize}
                    onSidebarResizeByKey={sidebarPanel.resizeByKey}
                  />
                )}
                <PageWithPanel
                  layout={layout}
                  isHidden={hasSettings}
                  reader={reader}
                  emailComposer={email.composer}
                  onCollapseReader={documentReader.resetDocumentReader}
                  onResizeStart={rightPanel.startResize}
                  onResizeByKey={rightPanel.resizeByKey}
                >
                  <PageAt />
                </PageWithPanel>
                {hasSettings && <SettingsPanel>{settingsPage}</SettingsPanel>}
              </section>
            </DesktopMainFrame>
          </ListResizeContext>
        </EmailComposerContext>
      </ChatRunsProvider>
    </InboxUnreadProvider>
  )
}

/** Lies over the page. The control that closes it takes the focus along, so it goes back to where it was. */
function SettingsPanel({ children }: { children: ReactNode }) {
  // This component exists only while settings are shown, which ties the hook to their opening and
  // closing.
  useFocusReturn()
  return <div className="workspace-panel">{children}</div>
}

/** The sub-agents of the chat at this address. Other pages have none. */
function useShownChatRuns(path: string): ChatRuns {
  const conversationId = useStore(useChats().store, activeConversationId)
  // A page without a panel entry counts as chat. The store can still hold an active conversation
  // on other pages, so they pass null instead of it. The hook itself runs on each render, as React
  // requires.
  const isChat = pageAt(path).panel === undefined
  return useChatRunsController(useConnection(), isChat ? conversationId : null)
}
