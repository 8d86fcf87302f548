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
export { REASONING_EFFORTS, admittedEffort } from './reasoningEfforts'
export { sceneForConversation } from './searchScenes'
export { findAnchorMessage, isPersistedServerMessageId, replacePendingMessage } from './transcript'
