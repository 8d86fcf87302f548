/*
 * Turns one input and the current state of a turn into the next state and a list of effects,
 * without carrying anything out. A table picks the rule by the type of the input, and two smaller
 * tables split timers and reads further. The rules change a copy of the state and queue calls,
 * which the caller runs in order afterwards.
 */
import {
  closed,
  connect,
  handshakeDue,
  opened,
  reconnectDue,
  tokenReplaced,
  turnConfirmed,
} from './connection'
import { received } from './frames'
import {
  probeDue,
  resyncDue,
  resynced,
  scheduleChatResync,
  watchdogDue,
  watchdogRead,
} from './repair'
import { abortStream, rejectWithError, resolveWithConversation } from './settlement'
import {
  isFinished,
  type ChatTurnSetup,
  type ChatTurnStreamState,
  type TurnInput,
  type TurnInputType,
  type TurnReadPurpose,
  type TurnTimer,
} from './state'
import type { TurnEffect, TurnStep } from './step'

/**
 * A quiet turn is not read at once: its timer schedules a resync, which does nothing if one is
 * already pending or in flight.
 */
const TIMERS: Record<TurnTimer, (step: TurnStep) => void> = {
  handshake: handshakeDue,
  resync: resyncDue,
  watchdog: watchdogDue,
  quiet: scheduleChatResync,
  probe: probeDue,
}

const READS: Record<TurnReadPurpose, typeof resynced> = {
  resync: resynced,
  watchdog: watchdogRead,
  'giving-up': turnConfirmed,
}

const RULES: { [Type in TurnInputType]: (step: TurnStep, input: TurnInput<Type>) => void } = {
  begun: connect,
  opened: (step, { authenticationRequestId }) => opened(step, authenticationRequestId),
  received: (step, { event }) => received(step, event),
  closed: (step, { code }) => closed(step, code),
  due: (step, { timer }) => TIMERS[timer](step),
  'reconnect-due': reconnectDue,
  read: (step, { purpose, turnId, conversation }) => {
    // Once the turn settles, its last event decides.
    if (!isFinished(step.turn)) READS[purpose](step, turnId, conversation)
  },
  gone: (step, { error }) => {
    if (!isFinished(step.turn)) rejectWithError(step, error)
  },
  'token-replaced': tokenReplaced,
  // A finished turn is expected here, so only the settled check inside the settlement applies. The
  // notice is queued before the promise resolves.
  hydrated: (step, { turn, conversation }) => {
    step.call('offerNotice', turn, conversation.title)
    resolveWithConversation(step, conversation)
  },
  unreadable: (step, { turn, error }) => {
    step.call('offerNotice', turn)
    rejectWithError(step, error)
  },
  aborted: abortStream,
}

/**
 * The type parameter ties the input to its own rule; with a plain union TypeScript could not match
 * the two.
 */
function decide<Type extends TurnInputType>(step: TurnStep, input: TurnInput<Type>): void {
  RULES[input.type](step, input)
}

/** Decides what one input means for the turn: its next state, and what is to be done, in order. */
export function advanceTurn(
  state: ChatTurnStreamState,
  input: TurnInput,
  setup: ChatTurnSetup,
  now: number,
): { state: ChatTurnStreamState; effects: TurnEffect[] } {
  const effects: TurnEffect[] = []
  if (state.settled) return { state, effects }
  // The copy is shallow: rules must replace nested objects such as protocolState, not change them
  // in place.
  const turn = { ...state }
  const step: TurnStep = {
    turn,
    setup,
    now,
    call: (name, ...args) => void effects.push((runner) => runner[name](...args)),
    tell: (news) => void effects.push((_, callbacks) => news(callbacks)),
  }
  decide(step, input)
  return { state: turn, effects }
}
