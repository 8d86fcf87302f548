export type { ChatMessage } from './chatMessage'
export type { ComposerAttachment } from './composerAttachment'
export { conversationMessagesForUi } from './conversationMessages'
export { projectActiveTurnWait } from './liveTurn/approvalWait'
export {
  type LiveTurnCallbacks,
  type LiveTurnHost,
  buildLiveTurnCallbacks,
} from './liveTurn/buildLiveTurnCallbacks'
export { finishLiveTurn, hasAnswerText } from './liveTurn/finishLiveTurn'
export { initialLiveTurnMessage } from './liveTurn/liveTurnState'
export { ChatAttachmentList } from './messages/AttachmentList'
export { type ForkOrigin, useForkOrigin } from './messages/forkOrigin'
export { ForkOriginMarker } from './messages/ForkOriginMarker'
export { MessageActionBar } from './messages/MessageActionBar'
export { UserMessage } from './messages/UserMessage'
export { workflowPromptContext } from './messages/workflowPrompt'
export { REASONING_EFFORTS, admittedEffort } from './reasoningEfforts'
export { sceneForConversation } from './searchScenes'
export { findAnchorMessage, isPersistedServerMessageId, replacePendingMessage } from './transcript'
