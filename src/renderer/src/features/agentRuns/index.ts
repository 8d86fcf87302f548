export { AgentRunAnswer } from './AgentRunAnswer'
export { backgroundToolActivity } from './subagentWork'
export { useChatRuns } from './useChatRuns'
export { useRunHistory } from './useRunHistory'
