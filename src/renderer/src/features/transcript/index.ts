export type { LiveActivity } from './activities/liveActivity'
export { searchActivityFromPayload } from './activities/parseStreamedActivity'
export type { FileChange } from './activities/fileChange'
export type {
  ConnectorConnectionRequest,
  DocumentVersionRestoreRequest,
  ScheduleChange,
} from './activities/turnOutcomes'
export type {
  ChatMessage,
  ImageResult,
  LiveAnswer,
  SearchScene,
  SentMessage,
  StoredMessage,
} from './chatMessage'
export type { ComposerAttachment } from './composerAttachment'
export { conversationMessagesForUi } from './conversationMessages'
export { type LiveTurn, createLiveTurn } from './liveTurn/createLiveTurn'
export { type LiveTurnState, type TurnEnding, createLiveTurnState } from './liveTurn/liveTurnState'
export { appendSteeringWork } from './liveTurn/liveWork'
export { AWAY_NOTE, waitOfStatus } from './liveTurn/waits'
export { ChatAttachmentList } from './messages/AttachmentList'
export { type ForkOrigin, readForkOrigin } from './messages/forkOrigin'
export { ForkOriginMarker } from './messages/ForkOriginMarker'
export { MessageActionBar } from './messages/MessageActionBar'
export { UserMessage } from './messages/UserMessage'
export {
  type NotificationStatus,
  NotificationSentCardDeck,
} from './messages/results/NotificationCards'
export { workflowPromptContext } from './messages/workflowPrompt'
export { renewTranscript } from './renewTranscript'
export { RestoreUnavailableError } from './restoreUnavailableError'
export { sceneForConversation, sceneForPrompt, titleForScene } from './searchScenes'
export {
  type Transcript,
  answerText,
  hasTurnFailed,
  hasWork,
  latestAnswer,
  latestQuestion,
  messageText,
  replaceMessage,
  spokenStatus,
  turnWait,
} from './transcript'
export type { TurnLifecycle, TurnWorkHistory, TurnWorkItem } from './turnWork/records'
export { ActivityIcon } from './workViews/ActivityIcon'
export { ActivityList } from './workViews/ActivityList'
export { isActivityImage } from './workViews/activityImages'
export { AgentMessage } from './workViews/AgentMessage'
export { ChatHistoryLoading } from './workViews/ChatHistoryLoading'
export { LiveStatus } from './workViews/LiveStatus'
export { SpokenAnswer } from './workViews/SpokenAnswer'
export { SteerQueuedMessage } from './workViews/SteeringMessages'
export { FileChangeDetails } from './messages/results/FileChangeDetails'
export { SystemRule, systemRuleLabel } from './workViews/SystemRule'
export { WorkTime } from './workViews/WorkDisclosure'
export { TurnWorkChain } from './workViews/TurnWorkChain'
export { WorkRounds } from './workViews/WorkRounds'
export { useFollowEnd } from './workViews/useFollowEnd'
