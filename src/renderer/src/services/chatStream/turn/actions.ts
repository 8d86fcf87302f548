/*
 * Carries out what a protocol step decided: each action becomes callbacks to whoever shows the
 * turn, changes to the turn's own fields, or calls for further work. The frame handler stores the
 * new protocol state first and then passes the actions here one at a time, so the code below reads
 * the advanced state. Actions that end the turn go on to settlement, while an acknowledgement
 * marks the connection as usable.
 */
import type { ChatStreamAction, ChatStreamActionKind } from '../protocolState'
import { reconnected, reportHealthyTransport } from './connection'
import { watchProgress } from './repair'
import { beginTerminalSettlement, rejectWithError, resolveWithConversation } from './settlement'
import type { TurnStep } from './step'

type Carry<Kind extends ChatStreamActionKind> = (
  step: TurnStep,
  action: ChatStreamAction<Kind>,
) => void

/**
 * The mapped type demands an entry for every action kind, so a new kind does not compile until it
 * is handled here.
 */
const CARRY: { [Kind in ChatStreamActionKind]: Carry<Kind> } = {
  connected: reconnected,
  ack: acknowledged,
  'emit-delta': ({ tell }, { delta, meta }) => tell((to) => to.onDelta?.(delta, meta)),
  'emit-thinking-delta': ({ tell }, { delta, meta }) =>
    tell((to) => to.onThinkingDelta?.(delta, meta)),
  'emit-warning': ({ tell }, { warning, meta }) => tell((to) => to.onWarning?.(warning, meta)),
  'emit-approval-requested': ({ tell }, { proposalId, meta }) =>
    tell((to) => to.onApprovalRequested?.(proposalId, meta)),
  'emit-activity': ({ tell }, { activity, meta }) => tell((to) => to.onActivity?.(activity, meta)),
  'emit-attempt-reset': ({ call, tell }, { message, meta, attempt }) => {
    tell((to) => to.onAttemptReset?.(message, meta, attempt))
    call('loadPreambles', meta)
  },
  'emit-waiting': ({ tell }, { meta, reason }) => tell((to) => to.onWaiting?.(meta, reason)),
  // The turn goes on; the error counts only if the connection is then lost.
  'emit-error': ({ turn, tell }, { message, meta }) => {
    // Progress clears this field before the actions run, so an event that brings both progress and
    // an error keeps its message.
    turn.streamError = message
    tell((to) => to.onError?.(message, meta))
  },
  'emit-title': ({ tell }, { conversation, meta }) =>
    tell((to) => to.onTitle?.(conversation, meta)),
  'resolve-with': (step, { conversation }) => {
    if (!beginTerminalSettlement(step)) return
    step.tell((to) => to.onTerminal?.('conversation', null, null))
    resolveWithConversation(step, conversation)
  },
  'resolve-by-fetch': fetchFinalConversation,
  reject: (step, { message }) => rejectWithError(step, new Error(message)),
  'stream-error': (step, { message }) => rejectWithError(step, new Error(message)),
  // Replays are asked for where the event is still at hand.
  'request-replay': () => {},
  drop: () => {},
}

/**
 * The type parameter ties the action to the handler of its own kind; with a plain union the lookup
 * would not type-check.
 */
export function carryOut<Kind extends ChatStreamActionKind>(
  step: TurnStep,
  action: ChatStreamAction<Kind>,
): void {
  CARRY[action.kind](step, action)
}

function acknowledged(step: TurnStep, { meta }: ChatStreamAction<'ack'>): void {
  const { turn, call, tell } = step
  // Must be set before reportHealthyTransport, which otherwise returns early, leaving the
  // handshake wait running and the connected status unreported.
  turn.streamAcknowledged = true
  turn.replayRequestedAt = null
  tell((to) => to.onAck?.(meta))
  reportHealthyTransport(step)
  const { conversationId, turnId } = meta
  if (conversationId && turnId) call('publishControls', { conversationId, turnId })
  watchProgress(step)
}

function fetchFinalConversation(
  step: TurnStep,
  { terminalStatus, assistantMessageId }: ChatStreamAction<'resolve-by-fetch'>,
): void {
  const { currentConversationId: conversationId, activeTurnId: turnId } = step.turn.protocolState
  // The id is tested first, so that without a conversation to read no settlement is begun.
  if (!conversationId || !beginTerminalSettlement(step)) return
  step.tell((to) => to.onTerminal?.('fetch', terminalStatus, assistantMessageId))
  step.call('hydrate', { conversationId, turnId, terminalStatus, assistantMessageId })
}
