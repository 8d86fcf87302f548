import type { ChatConversation } from '../../loomwell/chatConversation'
import type { ChatStreamEvent } from '../events'
import type { TerminalTurn } from '../hydration'
import { initialChatTurnProtocolState, type ChatTurnProtocolState } from '../protocolState'

/** Everything that decides how one turn stream goes on. Sockets and timers live with its runner. */
export interface ChatTurnStreamState {
  protocolState: ChatTurnProtocolState
  /** The last error event of the turn: what a lost connection then means. */
  streamError: string | null

  /** The current connection is open. */
  connected: boolean
  authenticationRequestId: string | null
  authenticated: boolean
  /** This connection was made at once, with a new token in place of a refused one. */
  triesNewToken: boolean
  /** The turn command or subscription was acknowledged on the current connection. */
  streamAcknowledged: boolean
  /** Whether the server recovers interrupted turns itself; null until it has said so. */
  serverRecoversTurns: boolean | null

  /** Reconnections since the last acknowledgement, and when the first of them was needed. */
  reconnectAttempt: number
  reconnectFailingSince: number | null
  reconnectPending: boolean
  /** The last look at the conversation before giving up. */
  confirmingTurn: boolean
  /** What to say when it stays unknown whether the message was sent. */
  admissionOutcomeUnknown: string | null

  resyncPending: boolean
  resyncInFlight: boolean
  resyncAttempt: number
  /** How far the server's record of the turn was at the last look. */
  lastServerLifecycle: string | null

  /** When the last replay was asked for that is not acknowledged yet. */
  replayRequestedAt: number | null
  /** Replays since the numbering last moved on. */
  fruitlessReplays: number
  /** The server owes an answer to a request on the open connection. */
  awaitingReply: boolean

  /** A terminal event came: the final conversation is all that is missing. */
  terminalSettlementStarted: boolean
  /** The result has been delivered. */
  settled: boolean
}

export interface ChatTurnSetup {
  /** Names the turn command and all subscriptions of this stream. */
  requestId: string
  /** The conversation that the turn was started in; null for a new one. */
  originalConversationId: string | null
}

export interface ChatAttachOptions {
  activeTurnId: string
  /** The number just before the turn's first event. */
  resumeFromSeq: number
}

export function initialTurnState(
  conversationId: string | null,
  attach?: ChatAttachOptions,
): ChatTurnStreamState {
  const protocolState = initialChatTurnProtocolState(conversationId)
  return {
    protocolState: attach
      ? {
          ...protocolState,
          activeTurnId: attach.activeTurnId,
          lastConversationSeq: attach.resumeFromSeq,
        }
      : protocolState,
    streamError: null,
    connected: false,
    authenticationRequestId: null,
    authenticated: false,
    triesNewToken: false,
    streamAcknowledged: false,
    serverRecoversTurns: null,
    reconnectAttempt: 0,
    reconnectFailingSince: null,
    reconnectPending: false,
    confirmingTurn: false,
    admissionOutcomeUnknown: null,
    resyncPending: false,
    resyncInFlight: false,
    resyncAttempt: 0,
    lastServerLifecycle: null,
    replayRequestedAt: null,
    fruitlessReplays: 0,
    awaitingReply: false,
    terminalSettlementStarted: false,
    settled: false,
  }
}

export const isFinished = (turn: ChatTurnStreamState): boolean =>
  turn.terminalSettlementStarted || turn.settled

export interface KnownTurn {
  conversationId: string
  turnId: string
}

/** The turn once the server has named it. */
export function knownTurn({ protocolState }: ChatTurnStreamState): KnownTurn | null {
  const { currentConversationId: conversationId, activeTurnId: turnId } = protocolState
  return conversationId && turnId ? { conversationId, turnId } : null
}

export type TurnTimer = 'handshake' | 'resync' | 'watchdog' | 'quiet' | 'probe'

/** Why the conversation is read while the turn runs. */
export type TurnReadPurpose = 'resync' | 'watchdog' | 'giving-up'

interface TurnInputs {
  begun: unknown
  opened: { authenticationRequestId: string }
  /** Null for a message that is no event of the turn. */
  received: { event: ChatStreamEvent | null }
  closed: { code: number }
  due: { timer: TurnTimer }
  'reconnect-due': unknown
  /** Without a conversation the read failed. */
  read: { purpose: TurnReadPurpose; turnId: string; conversation: ChatConversation | null }
  /** The deployment has no such conversation any more, so no event of the turn will come. */
  gone: { error: Error }
  /** What became of a refused token; the message is the server's. */
  'token-replaced': { replaced: boolean; message: string }
  hydrated: { turn: TerminalTurn; conversation: ChatConversation }
  unreadable: { turn: TerminalTurn; error: Error }
  aborted: unknown
}

export type TurnInputType = keyof TurnInputs

/** What happens to a turn stream from outside. */
export type TurnInput<Type extends TurnInputType = TurnInputType> = {
  [T in Type]: { type: T } & TurnInputs[T]
}[Type]
