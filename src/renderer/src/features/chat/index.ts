export {
  type AttachmentQueue,
  createAttachmentQueue,
} from './composer/attachments/createAttachmentQueue'
export { ChatComposer } from './composer/ChatComposer'
export { OriginCard } from './page/OriginCard'
export { QuickActions } from './outputs/QuickActions'
export { WorkflowResultOriginCard } from './outputs/WorkflowResultOriginCard'
export { composerField } from './composer/composerField'
export { ApproveModePicker } from './composer/controls/ApproveModePicker'
export type { ComposerApproval } from './composer/composerTypes'
export { EmbeddedChat } from './page/EmbeddedChat'
export { SideChat } from './sideChat/LazySideChat'
export { ReasoningEffortSelector } from './composer/reasoning/ReasoningEffortSelector'
export { type ReasoningEffortController, createReasoningEffort } from './reasoningEffort'
export { ProjectList } from './sidebar/projects/ProjectList'
export type {
  ChatProjectController,
  ChatProjectSnapshot,
  ChatSessionSnapshot,
  ChatThreadController,
  NewChatOptions,
} from './threads/chatSessionTypes'
export { CALENDAR_REUSE_MS } from './threads/calendarThread'
export type { CalendarInput, NotificationFollowUpResult } from './threads/specialActionTypes'
export { followCompletionClicks } from './threads/completionClicks'
export { visibleChatConversations } from './threads/conversationRows'
export { createChatProjectController } from './threads/createChatProjectController'
export { createChatThreadController } from './threads/createChatThreadController'
export { activeChatTitle, activeConversationId, activeThread } from './threads/selectors'
export { thinkingVisibility, toggleThinking } from './thinkingVisibility'
export {
  AttachmentQueueProvider,
  ChatProjectsProvider,
  ChatsProvider,
  ReasoningEffortProvider,
  useChatProjects,
  useChats,
  useReasoningEffort,
} from './useChats'
