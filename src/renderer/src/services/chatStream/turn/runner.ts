/*
 * Runs one turn as a promise: it wires sockets, timers, reads and live controls to the reducer and
 * carries out what each step asks for. Everything that happens comes in through dispatch, which
 * works off a queue one input at a time. The state is replaced before the effects of a step run,
 * so the parts that ask for it during an effect see the decided one. The first result settles the
 * promise and fires the ended signal.
 */
import { anySignal } from '@shared/async/anySignal'
import { uniqueId } from '@shared/ids/uniqueId'
import type { ChatConversation } from '../../loomwell/chatConversation'
import type { ChatStreamCallbacks } from '../callbacks'
import type { ChatStreamContext } from '../context'
import { notifyOfAnswer } from '../desktop'
import type { TurnCommand } from '../frames'
import { createPreambleHistoryLoader } from '../preambleHistory'
import { createLiveControls } from './controls'
import { createTurnLookups } from './lookups'
import { advanceTurn } from './reducer'
import { createTurnSocket } from './socket'
import {
  initialTurnState,
  isFinished,
  knownTurn,
  type ChatAttachOptions,
  type ChatTurnStreamState,
  type TurnInput,
} from './state'
import type { TurnEffect, TurnRunner } from './step'
import { createTurnTimers } from './timers'

export interface ChatTurnRun {
  /** Null when the stream attaches to a running turn. */
  command: TurnCommand | null
  /**
   * Null for a conversation that does not exist yet.
   */
  conversationId: string | null
  attach?: ChatAttachOptions
  callbacks: ChatStreamCallbacks
  /**
   * Aborting it rejects the run with an AbortError, as the end of the session does.
   */
  signal?: AbortSignal
}

/** The stream that a runner works for. */
interface LiveTurn {
  requestId: string
  /**
   * A function, because every step replaces the state object.
   */
  state(): ChatTurnStreamState
  dispatch(input: TurnInput): void
  /** Fires once the turn has its result. */
  ended: AbortSignal
}

type Settlement = Pick<TurnRunner, 'resolve' | 'reject'>

/** Follows one turn until its final conversation is in hand. */
export function runChatTurn(
  context: ChatStreamContext,
  run: ChatTurnRun,
): Promise<ChatConversation> {
  const setup = { requestId: uniqueId(), originalConversationId: run.conversationId }
  const ending = new AbortController()
  const { signal: ended } = ending
  const inputs: TurnInput[] = []
  let state = initialTurnState(run.conversationId, run.attach)

  return new Promise((resolve, reject) => {
    const live = { requestId: setup.requestId, state: () => state, dispatch, ended }
    const runner = createRunner(context, run, live, {
      resolve(conversation) {
        // Fires first, so that the abort listener is gone and the lookups have their signal before
        // the caller learns the result.
        ending.abort()
        resolve(conversation)
      },
      reject(error) {
        ending.abort()
        reject(error)
      },
    })

    function dispatch(input: TurnInput) {
      // What a callback sets off waits until the step that called it has been carried out.
      if (inputs.push(input) > 1) return
      for (let next = inputs[0]; next; next = inputs[0]) {
        const step = advanceTurn(state, next, setup, context.clock.monotonic())
        state = step.state
        for (const effect of step.effects) carryOut(effect)
        // The input leaves the queue only after its effects. Until then a nested dispatch finds
        // the queue occupied and just adds to it; removing the input earlier would let a second
        // step run in the middle of this one.
        inputs.shift()
      }
    }

    function carryOut(effect: TurnEffect) {
      try {
        effect(runner, run.callbacks)
      } catch (error) {
        // A listener that fails must not cost the rest of the turn.
        console.error('[loomwell:chat-stream]', error)
      }
    }

    const stopped = anySignal(context.session.signal, run.signal)
    const abort = () => dispatch({ type: 'aborted' })
    stopped.addEventListener('abort', abort, { signal: ended })
    // A signal that has already fired sends no event, so it is checked by hand; the turn is then
    // rejected without ever connecting.
    if (stopped.aborted) abort()
    else dispatch({ type: 'begun' })
  })
}

function createRunner(
  context: ChatStreamContext,
  { command, callbacks }: ChatTurnRun,
  { requestId, state, dispatch, ended }: LiveTurn,
  settlement: Settlement,
): TurnRunner {
  const controls = createLiveControls({
    context,
    // Reads the socket declared further down, so it may only be called once both exist. Commands
    // need a connection that is open, authenticated and acknowledged for this stream.
    liveSocket() {
      const { authenticated, streamAcknowledged } = state()
      return authenticated && streamAcknowledged ? socket.open() : null
    },
    isFinished: () => isFinished(state()),
  })
  const socket = createTurnSocket(context, dispatch, controls.answered)
  const loadPreambles = createPreambleHistoryLoader({
    ...context,
    signal: ended,
    // History may arrive late: it is dropped once the stream follows another turn or this one has
    // finished.
    isCurrent({ conversationId, turnId }) {
      const known = knownTurn(state())
      const followed = known?.conversationId === conversationId && known?.turnId === turnId
      return followed && !isFinished(state())
    },
    deliver: (items, meta) => callbacks.onPreambleHistory?.(items, meta),
  })
  return {
    ...createTurnTimers(context.clock, dispatch, (status) =>
      callbacks.onConnectionStatus?.(status),
    ),
    ...createTurnLookups(context, ended, dispatch),
    ...socket,
    ...settlement,
    // The id comes after the spread and so wins over one in the command; the acknowledgement is
    // matched by it. An attached stream has no command and sends nothing.
    sendTurnCommand() {
      if (command) socket.send({ ...command, request_id: requestId })
    },
    offerNotice(turn, conversationTitle) {
      // The listener is asked only after a success, at the moment the notice is due.
      const isWanted = turn.terminalStatus === 'succeeded' && callbacks.shouldNotifyOnSuccess?.()
      if (isWanted) notifyOfAnswer(context, turn, conversationTitle)
    },
    loadPreambles(meta) {
      if (callbacks.onPreambleHistory) void loadPreambles(meta)
    },
    publishControls: (turn) => callbacks.onControlReady?.(controls.of(turn)),
    endControls: controls.end,
  }
}
