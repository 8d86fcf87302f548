import {
  BookOpen,
  Folder,
  LayoutDashboard,
  MessageCircle,
  MessageSquarePlus,
  Plus,
  Server,
  ShieldCheck,
  type LucideIcon,
} from 'lucide-react'
import type { NewChatOptions } from '@renderer/features/chat'
import { SETTINGS_SECTIONS } from '@renderer/features/settings'
import type { WorkspacePage } from '@renderer/services/workspace/workspacePage'

/** Something that the command palette can do. */
export interface CommandAction {
  id: string
  label: string
  subtitle: string
  icon: LucideIcon
  /** Further words by which people find it. */
  keywords?: string
  perform(): void
  /** The label is whatever people have written, often a whole sentence. */
  isTitle?: boolean
  /** Listed before anything is typed. */
  showWhenEmpty?: boolean
  /** Asks for a second Enter, in these words. */
  armedLabel?: string
}

export interface CommandActionPorts {
  /** Those that this person has. */
  pages: readonly WorkspacePage[]
  onNavigate(path: string): void
  openSettings(section: string): void
  /** Absent for whoever may not. */
  openAdministration?(): void
  startNewChat(options?: NewChatOptions): void
  chatProjects: readonly { id: string; name: string }[]
  selectChatProjectTarget(projectId: string): void
  /** The newest first. */
  recentConversations: readonly { id: string; title: string }[]
  onOpenChatConversation(id: string): void
  pinnedApplications: readonly { id: string; title: string }[]
  onOpenDashboard(applicationId: string): void
  instances: readonly { id: string; displayName: string; baseUrl: string }[]
  activeInstanceId: string | null
  onSwitchDeployment(instanceId: string): void
  /** Absent on a web page, which belongs to its deployment. */
  onAddDeployment?(): void
  blueprintsConnected: boolean
  onOpenBlueprints(): void
}

const SWITCH_CONFIRMATION = 'Press Enter again to switch — this swaps your whole session'

/** Everything that can be done from here, in the order in which equally good matches are listed. */
export const buildCommandActions = (ports: CommandActionPorts): CommandAction[] => [
  ...blueprintActions(ports),
  ...pageActions(ports),
  ...chatActions(ports),
  ...settingsActions(ports),
  ...administrationActions(ports),
  ...dashboardActions(ports),
  ...deploymentActions(ports),
]

const blueprintActions = ({
  blueprintsConnected,
  onOpenBlueprints,
}: CommandActionPorts): CommandAction[] =>
  blueprintsConnected
    ? [
        {
          id: 'blueprints:open',
          label: 'Open Blueprint library',
          subtitle: 'Browse and install Blueprints',
          icon: BookOpen,
          keywords: 'blueprints catalogue templates install skills',
          perform: onOpenBlueprints,
          showWhenEmpty: true,
        },
      ]
    : []

const pageActions = ({ pages, onNavigate }: CommandActionPorts): CommandAction[] =>
  pages.flatMap(({ path, icon, command, ...page }) =>
    command
      ? {
          id: `nav:/${path}`,
          label: command.label ?? page.label,
          subtitle: 'Navigation',
          icon,
          keywords: command.keywords,
          perform: () => onNavigate(`/${path}`),
          showWhenEmpty: !command.isOnlyFound,
        }
      : [],
  )

const chatActions = ({
  startNewChat,
  chatProjects,
  selectChatProjectTarget,
  recentConversations,
  onOpenChatConversation,
}: CommandActionPorts): CommandAction[] => [
  {
    id: 'chat:new',
    label: 'New chat',
    subtitle: 'Start a conversation',
    icon: MessageSquarePlus,
    perform: () => startNewChat(),
    showWhenEmpty: true,
  },
  ...chatProjects.map(({ id, name }) => ({
    id: `project:new-chat:${id}`,
    label: name,
    subtitle: 'Project',
    icon: Folder,
    keywords: `project new chat ${name}`,
    perform() {
      selectChatProjectTarget(id)
      startNewChat({ retargetPendingThread: true })
    },
  })),
  ...recentConversations.map(({ id, title }) => ({
    id: `conversation:open:${id}`,
    label: title || 'Untitled conversation',
    subtitle: 'Recent conversation',
    icon: MessageCircle,
    isTitle: true,
    perform: () => onOpenChatConversation(id),
  })),
]

const settingsActions = ({ openSettings }: CommandActionPorts): CommandAction[] =>
  SETTINGS_SECTIONS.map(({ id, label, icon, keywords = '', isOnlyFound }) => ({
    id: `settings:${id}`,
    label: `Settings · ${label}`,
    subtitle: 'Open settings',
    icon,
    keywords: `settings ${label} preferences ${keywords}`,
    perform: () => openSettings(id),
    showWhenEmpty: !isOnlyFound,
  }))

const administrationActions = ({ openAdministration }: CommandActionPorts): CommandAction[] =>
  openAdministration
    ? [
        {
          id: 'administration:open',
          label: 'Admin',
          subtitle: 'Open administration',
          icon: ShieldCheck,
          keywords: 'administration users invitations roles spaces providers',
          perform: openAdministration,
        },
      ]
    : []

const dashboardActions = ({
  pinnedApplications,
  onOpenDashboard,
}: CommandActionPorts): CommandAction[] =>
  pinnedApplications.map(({ id, title }) => ({
    id: `dashboard:${id}`,
    label: title,
    subtitle: 'Dashboard',
    icon: LayoutDashboard,
    keywords: `dashboard ${title}`,
    perform: () => onOpenDashboard(id),
  }))

function deploymentActions({
  instances,
  activeInstanceId,
  onSwitchDeployment,
  onAddDeployment,
}: CommandActionPorts): CommandAction[] {
  const actions: CommandAction[] = instances
    .filter(({ id }) => id !== activeInstanceId)
    .map(({ id, displayName, baseUrl }) => ({
      id: `deployment:switch:${id}`,
      label: `Switch to ${displayName}`,
      subtitle: baseUrl,
      icon: Server,
      keywords: `deployment switch ${displayName} ${baseUrl}`,
      perform: () => onSwitchDeployment(id),
      armedLabel: SWITCH_CONFIRMATION,
    }))
  if (onAddDeployment) {
    actions.push({
      id: 'deployment:add',
      label: 'Add deployment',
      subtitle: 'Connect another Loomwell server',
      icon: Plus,
      keywords: 'deployment add connect server instance',
      perform: onAddDeployment,
      showWhenEmpty: true,
    })
  }
  return actions
}
