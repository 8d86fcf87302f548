import { useMemo, useState } from 'react'
import { useStore } from 'zustand'
import {
  type ChatProjectController,
  type ChatThreadController,
  visibleChatConversations,
} from '@renderer/features/chat'
import { useInstanceRoster } from '@renderer/services/session/useInstanceRoster'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import { toast } from '@renderer/kit/toasts/toastStore'
import {
  buildCommandActions,
  type CommandAction,
  type CommandActionPorts,
} from './sources/commandActions'

export interface CommandActionProps extends Pick<
  CommandActionPorts,
  | 'onNavigate'
  | 'openSettings'
  | 'onOpenChatConversation'
  | 'pinnedApplications'
  | 'onOpenDashboard'
  | 'onAddDeployment'
  | 'blueprintsConnected'
  | 'onOpenBlueprints'
> {
  chat: ChatThreadController
  project: ChatProjectController
}

/** What can be done from here, with the chats, projects and deployments that there are now. */
export function useCommandActions({
  chat,
  project,
  ...ports
}: CommandActionProps): readonly CommandAction[] {
  const { instances, activeId, switch: switchDeployment } = useInstanceRoster()
  const chatProjects = useStore(project.store, (state) => state.chatProjects)
  const listed = useStore(chat.store, (state) => state.chatConversations)
  const [now] = useState(Date.now)
  const recentConversations = useMemo(
    () => visibleChatConversations(chat.store.getState().chatThreads, listed, now),
    [chat, listed, now],
  )
  return buildCommandActions({
    ...ports,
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
