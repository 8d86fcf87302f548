import { useMemo, useState } from 'react'
import { useStore } from 'zustand'
import { mayAdministrate, useAccess } from '@renderer/features/access'
import { useChatProjects, useChats, visibleChatConversations } from '@renderer/features/chat'
import { useAuth } from '@renderer/features/signIn'
import { useNavigate } from '@renderer/kit/router/Router'
import { createChatClient } from '@renderer/services/loomwell/chats/chatClient'
import type { ConversationSummary } from '@renderer/services/loomwell/chats/conversationSummary'
import { useConnection } from '@renderer/services/session/connection'
import { useInstanceRoster } from '@renderer/services/session/useInstanceRoster'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { useChatActions } from '@renderer/services/workspace/chatActions'
import { useResource } from '@renderer/services/reading/useResource'
import { useSettingsNavigation } from '@renderer/services/workspace/useSettingsNavigation'
import { toast } from '@renderer/kit/toasts/toastStore'
import { focusPage } from '../frame/focusPage'
import {
  buildCommandActions,
  type CommandAction,
  type CommandActionPorts,
} from './sources/commandActions'

export type CommandActionProps = Pick<
  CommandActionPorts,
  | 'pages'
  | 'pinnedApplications'
  | 'onOpenDashboard'
  | 'onAddDeployment'
  | 'blueprintsConnected'
  | 'onOpenBlueprints'
>

const MOST_CONVERSATIONS = 100
const NONE: readonly never[] = []

/** The sidebar has only loaded the newest chats: this reads more of each project, to be found by their titles. */
function useOlderConversations(): readonly ConversationSummary[] {
  const connection = useConnection()
  const { data } = useResource(
    connection &&
      (() =>
        createChatClient(connection.transport).listChatConversationPage({
          limit: MOST_CONVERSATIONS,
        })),
  )
  return data?.conversations ?? NONE
}

/** What can be done from here, with the chats, projects and deployments that there are now. */
export function useCommandActions(ports: CommandActionProps): readonly CommandAction[] {
  const chat = useChats()
  const project = useChatProjects()
  const { openConversation } = useChatActions()
  const { openSettings, openUserManagement } = useSettingsNavigation()
  const { accessProfile } = useAccess()
  const { currentUserRole } = useAuth()
  const navigate = useNavigate()
  const { instances, activeId, switch: switchDeployment } = useInstanceRoster()
  const chatProjects = useStore(project.store, (state) => state.chatProjects)
  const listed = useStore(chat.store, (state) => state.chatConversations)
  const older = useOlderConversations()
  const [now] = useState(Date.now)
  const recentConversations = useMemo(() => {
    const known = new Set(listed.map(({ id }) => id))
    const all = [...listed, ...older.filter(({ id }) => !known.has(id))]
    return visibleChatConversations(chat.store.getState().chatThreads, all, now)
  }, [chat, listed, older, now])
  return buildCommandActions({
    ...ports,
    onNavigate(path) {
      navigate(path)
      focusPage('taken')
    },
    openSettings(section) {
      openSettings(section)
      focusPage('taken')
    },
    openAdministration: mayAdministrate(accessProfile, currentUserRole)
      ? () => {
          openUserManagement()
          focusPage('taken')
        }
      : undefined,
    onOpenDashboard(applicationId) {
      ports.onOpenDashboard(applicationId)
      focusPage('taken')
    },
    onOpenChatConversation: openConversation,
    startNewChat: chat.startNewChat,
    chatProjects,
    selectChatProjectTarget: project.selectChatProjectTarget,
    recentConversations,
    instances,
    activeInstanceId: activeId,
    onSwitchDeployment: (id) =>
      void switchDeployment(id).catch((error: unknown) => toast.error(formatLoomwellError(error))),
  })
}
