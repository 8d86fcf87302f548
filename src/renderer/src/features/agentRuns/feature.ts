import { lazyPage } from '@renderer/services/workspace/lazyPage'

export { type ChatRuns, runsOpenedAs } from './createChatRuns'
export { ChatRunsProvider, useChatRunsController } from './useChatRuns'

/** Beside a chat once somebody looks at one of its sub-agents. */
export const ChatRunsPanel = lazyPage(async () => (await import('./ChatRunsPanel')).ChatRunsPanel)
