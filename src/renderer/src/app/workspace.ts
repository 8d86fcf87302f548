import type { LoomwellBridge } from '@shared/bridge'
import type { Session } from '@shared/session'
import { createStore } from 'zustand/vanilla'
import {
  type AttachmentQueue,
  type ChatProjectController,
  type ChatProjectSnapshot,
  type ChatSessionSnapshot,
  type ChatThreadController,
  type ReasoningEffortController,
  activeConversationId,
  createAttachmentQueue,
  createChatProjectController,
  createChatThreadController,
  createReasoningEffort,
  followCompletionClicks,
} from '@renderer/features/chat'
import {
  type DocumentReaderController,
  type DocumentReaderSnapshot,
  createDocumentReader,
} from '@renderer/features/documents'
import { createDrafts, type Drafts } from '@renderer/services/drafts/createDrafts'
import type { FileBridge } from '@renderer/services/loomwell/uploads/desktopFiles'
import type { WorkspacePorts } from '@renderer/services/workspace/workspacePorts'
import {
  createWorkspaceStatus,
  type WorkspaceStatus,
} from '@renderer/services/workspace/workspaceStatus'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { forgetScroll } from '@renderer/kit/pages/keepScroll'
import type { Connection } from '@renderer/services/session/connection'
import { sessionScopeKey } from '@renderer/services/session/scopeKeys'

/** What the program does for chats. */
type ChatBridge = Pick<LoomwellBridge, 'localBridge' | 'app'>

/** What a window keeps of a person on a deployment while it shows another. */
interface DeploymentSnapshot {
  chat: ChatSessionSnapshot
  project: ChatProjectSnapshot
  reader: DocumentReaderSnapshot
}

export interface WorkspaceWindow extends Pick<WorkspacePorts, 'navigate'> {
  connect(session: Session): Connection
  /** Absent where no further window can be opened. */
  openDocumentWindow?(path: string): void
  /** Shows an address in the person's browser; absent on the web. */
  openExternal?(url: string): Promise<void>
  /** Absent on the web. */
  bridge?: FileBridge & ChatBridge
  /** Without them each window has its own. */
  drafts?: Drafts
  status?: WorkspaceStatus
  /** A window with a single chat or document lists no others. */
  hasLists: boolean
}

/** The controllers of a window, which stay while its person moves between deployments. */
export interface Workspace {
  /** Null while nobody is signed in. */
  readonly connection: ReadableStore<Connection | null>
  status: WorkspaceStatus
  drafts: Drafts
  chat: ChatThreadController
  project: ChatProjectController
  documentReader: DocumentReaderController
  reasoning: ReasoningEffortController
  attachments: AttachmentQueue
  /**
   * Shows what this person had open on this deployment, and puts away what was on screen. Null empties
   * the workspace; what was there comes back when the same person signs in again.
   */
  enter(session: Session | null): void
}

export function createWorkspace({
  connect,
  hasLists,
  drafts = createDrafts(),
  status = createWorkspaceStatus(),
  ...ports
}: WorkspaceWindow): Workspace {
  const connection = createStore<Connection | null>()(() => null)
  const snapshots = new Map<string, DeploymentSnapshot>()
  const shared = { ...ports, status, drafts, connection: connection.getState }

  const documentReader: DocumentReaderController = createDocumentReader({
    ...shared,
    activeChatKey: () => chat.store.getState().activeChatKey,
  })
  const { resetDocumentReader } = documentReader
  const project = createChatProjectController({ ...shared, resetDocumentReader })
  const reasoning = createReasoningEffort(shared)
  const chat = createChatThreadController({ ...shared, project, documentReader, reasoning })
  const attachments = createAttachmentQueue(shared)
  const openClicked = followCompletionClicks({ ...shared, ...chat })

  const askForEfforts = () =>
    void reasoning.followConversation(activeConversationId(chat.store.getState()))
  chat.store.subscribe(askForEfforts)

  const capture = (): DeploymentSnapshot => ({
    chat: chat.snapshotChatSession(),
    project: project.snapshotChatProjects(),
    reader: documentReader.snapshotDocumentReaders(),
  })

  function restore(snapshot?: DeploymentSnapshot) {
    chat.restoreChatSession(snapshot?.chat ?? null)
    project.restoreChatProjects(snapshot?.project ?? null)
    documentReader.restoreDocumentReaders(snapshot?.reader ?? null)
  }

  return {
    connection,
    status,
    drafts,
    chat,
    project,
    documentReader,
    reasoning,
    attachments,
    enter(session) {
      const left = connection.getState()?.session
      if (!session) chat.rejectReplies()
      chat.leaveCalendarConversation()
      if (left) snapshots.set(sessionScopeKey(left), capture())
      forgetScroll()
      connection.setState(session && connect(session), true)
      status.clearError()
      drafts.enter(session)
      restore(session ? snapshots.get(sessionScopeKey(session)) : undefined)
      askForEfforts()
      openClicked()
      if (!session || !hasLists) return
      void project.refreshChatProjects()
      void chat.refreshChatConversations()
    },
  }
}
