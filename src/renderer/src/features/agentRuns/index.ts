export { type ChatRuns, type ChatRunsState, isRunShown } from './createChatRuns'
export { backgroundToolActivity } from './subagentWork'
export { ChatRunsProvider, useChatRuns, useChatRunsController } from './useChatRuns'
