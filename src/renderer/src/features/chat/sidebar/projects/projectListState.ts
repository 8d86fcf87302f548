import { createContext, useContext, useEffect, useEffectEvent, useState } from 'react'
import { useStore } from 'zustand'
import { localValues } from '@renderer/kit/lib/storedValues'
import type { ChatProject } from '@renderer/services/loomwell/chats/chatProject'
import type { ConversationSummary } from '@renderer/services/loomwell/chats/conversationSummary'
import type { ChatProjectController, ChatThreadController } from '../../threads/chatSessionTypes'
import { type ProjectTarget, UNFILED } from '../../threads/chatThread'
import { activeChatId, activeThread } from '../../threads/selectors'
import { useConversations } from './useConversations'

export interface ProjectListProps {
  chat: ChatThreadController
  project: ChatProjectController
  /** Its chats move out first. */
  onDeleteChatProject(projectId: string): Promise<void>
  /** The window is at work for the person. */
  appBusy: boolean
}

export type OpenDialog =
  | { kind: 'delete-chat'; conversation: ConversationSummary }
  | { kind: 'delete-project'; project: ChatProject }
  | { kind: 'instructions'; project: ChatProject }

/** What the list shows, and the forms and dialogs that are open in it: one of each kind at most. */
export function useProjectListState(props: ProjectListProps) {
  const { chat, project } = props
  const projects = useStore(project.store)
  const isLoadingChats = useStore(chat.store, (state) => state.isLoadingChatHistory)
  const areChatsKnown = useStore(chat.store, (state) => state.isChatHistoryKnown)
  const chatKey = useStore(chat.store, (state) => activeThread(state).key)
  /** The chat on screen is being prepared for a local folder; no other begins meanwhile. */
  const isPreparing = useStore(chat.localFolderSetups, (setups) => setups.has(chatKey))
  const isLoading = isLoadingChats || projects.isLoadingChatProjects
  const [answeredRequestId, setAnsweredRequestId] = useState(projects.projectCreationRequestId)
  const [renamedProjectId, renameProject] = useState<string | null>(null)
  const [renamedConversationId, renameConversation] = useState<string | null>(null)
  const [dialog, openDialog] = useState<OpenDialog | null>(null)
  const [isPointedAt, pointAt] = useState(false)

  return {
    ...props,
    ...projects,
    ...useConversations(chat, isPointedAt),
    pointAt,
    ...useExpandedGroups(chat),
    activeChatId: useStore(chat.store, activeChatId),
    isLoading,
    areChatsKnown,
    /** Neither chats nor projects can begin for the moment. */
    cannotBegin: isLoading || isPreparing,
    isCreating: projects.projectCreationRequestId !== answeredRequestId,
    stopCreating: () => setAnsweredRequestId(projects.projectCreationRequestId),
    renamedProjectId,
    renameProject,
    renamedConversationId,
    renameConversation,
    dialog,
    openDialog,
  }
}

export const ProjectListContext = createContext<ReturnType<typeof useProjectListState> | null>(null)

export function useProjectList() {
  const list = useContext(ProjectListContext)
  if (!list) throw new Error('This belongs into the list of projects.')
  return list
}

const EXPANDED_GROUPS_KEY = 'loomwell.projectConversations.expandedGroups.v1'

/** Whoever has folded nothing yet sees the chats outside every project. */
const parseExpandedGroups = (stored: unknown = [UNFILED]): ReadonlySet<ProjectTarget> =>
  new Set(Array.isArray(stored) ? stored.filter((key) => typeof key === 'string') : [])

/** Which groups of conversations stand open. The window remembers it. */
function useExpandedGroups({ store }: ChatThreadController) {
  const [expanded, setExpanded] = useState(() =>
    parseExpandedGroups(localValues.readJson(EXPANDED_GROUPS_KEY)),
  )
  useEffect(() => localValues.writeJson(EXPANDED_GROUPS_KEY, [...expanded]), [expanded])

  const setGroupExpanded = (key: ProjectTarget, isExpanded: boolean) =>
    setExpanded((groups) => {
      const others = [...groups].filter((each) => each !== key)
      return new Set(isExpanded ? [...others, key] : others)
    })

  /** Whoever has just begun a chat sees where it is. */
  const unfoldFor = useEffectEvent((target: ProjectTarget) => setGroupExpanded(target, true))
  useEffect(
    () =>
      store.subscribe((state, before) => {
        const chat = activeThread(state)
        if (!chat.conversationId) return
        const earlier = activeThread(before)
        const hasBegun = earlier.key === chat.key && !earlier.conversationId
        if (hasBegun) unfoldFor(chat.projectTarget ?? UNFILED)
      }),
    [store],
  )
  return { expanded, setGroupExpanded }
}
