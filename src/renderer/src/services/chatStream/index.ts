export type * from './activity'
export type * from './callbacks'
export { createChatStreams, watchChatStream, type ChatStreams } from './chatStreams'
export { isSteerMissedTurn, SteerMissedTurnError } from './commands'
export {
  createChatStreamReads,
  getCompanyWideSearchCapabilities,
  type CompanyWideSearchCapabilities,
} from './deploymentReads'
export type * from './events'
export type * from './frames'
export { isTerminalHydrationError, TerminalHydrationError } from './hydration'
export type * from './protocolState'
export type { ChatStreamReads, TurnWorkHistoryPage } from './reads'
export { ChatTransportError } from './transportFailure'
export type { ChatStreamContext } from './context'
export type { ChatTurnRequest } from './turnCommand'
