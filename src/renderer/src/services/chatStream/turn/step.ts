import type { JsonRecord } from '@shared/json/records'
import type { ChatConversation } from '../../loomwell/chatConversation'
import type { ChatStreamCallbacks } from '../callbacks'
import type { ChatStreamEventMeta } from '../events'
import type { TerminalTurn } from '../hydration'
import type {
  ChatTurnSetup,
  ChatTurnStreamState,
  KnownTurn,
  TurnReadPurpose,
  TurnTimer,
} from './state'

/** What a step asks of its runner, with the arguments. */
interface TurnCalls {
  connect: []
  /** Closes the current connection, whose later messages are no longer heard. */
  disconnect: [code: number, reason: string]
  authenticate: [requestId: string]
  /** Asks for another token than the one that the server refused in these words. */
  replaceToken: [message: string]
  sendTurnCommand: []
  send: [frame: JsonRecord]
  /** Starts a timer anew. */
  wait: [timer: TurnTimer, ms: number]
  stopWaiting: [...timers: TurnTimer[]]
  waitToReconnect: [ms: number]
  stopReconnecting: []
  read: [purpose: TurnReadPurpose, turn: KnownTurn]
  hydrate: [turn: TerminalTurn]
  /** Tells the desktop that an answer is there, if somebody may want to know. */
  offerNotice: [turn: TerminalTurn, conversationTitle?: string]
  loadPreambles: [meta: ChatStreamEventMeta]
  publishControls: [turn: KnownTurn]
  /** Ends commands that this connection will not acknowledge; steering may still reach the turn elsewhere. */
  endControls: [message: string, resendSteers: boolean]
  resolve: [conversation: ChatConversation]
  reject: [error: Error]
}

export type TurnRunner = {
  [Name in keyof TurnCalls]: (...args: TurnCalls[Name]) => void
}

/** Something that a step wants done; carried out in order once the step is decided. */
export type TurnEffect = (runner: TurnRunner, callbacks: ChatStreamCallbacks) => void

/** One step: its rules change `turn`, a copy of their own, and note what is to be done afterwards. */
export interface TurnStep {
  readonly turn: ChatTurnStreamState
  readonly setup: ChatTurnSetup
  /** Milliseconds that only grow. */
  readonly now: number
  call<Name extends keyof TurnCalls>(name: Name, ...args: TurnCalls[Name]): void
  tell(news: (callbacks: ChatStreamCallbacks) => void): void
}
