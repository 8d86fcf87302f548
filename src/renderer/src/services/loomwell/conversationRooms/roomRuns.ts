/*
 * Merges the runs that several listeners follow into one subscription and spreads the arriving
 * frames back to them. `join` lowers the shared cursors to what the newcomer knows, `request`
 * turns them into a subscription and starts a new agreement, and `onEvent` checks each frame
 * against that agreement before `deliver` moves the cursors and tells the listeners. When the
 * room's ack announces no runs, a legacy stream feeds the same `deliver`, so both ways continue
 * from the same cursors.
 */
import { uniqueId } from '@shared/ids/uniqueId'
import type { JsonRecord } from '@shared/json/records'
import type { AgentRunFrame } from '../agentRuns/frames'
import { openLegacyAgentRunStream } from '../agentRuns/legacyStream'
import {
  advanceAgentRunCursor,
  startCursors,
  subscriptionsOf,
  type AgentRunStreamHandle,
  type AgentRunStreamOptions,
  type RunCursors,
} from '../agentRuns/stream'
import {
  assertSubscribable,
  serializeSubscribe,
  type AgentRunSubscribe,
} from '../agentRuns/subscribe'
import { recoveryFrame } from '../agentRuns/subscriptionFrames'
import type { StreamContext } from '../streamContext'
import { announcesRuns, isAgreed, unwrapRunFrame, type RoomAgreement } from './roomAgreement'
import { tell } from './tell'

const FRAME_FAILURE = 'Agent Run event frame failed validation.'

export type RunListener = Omit<AgentRunStreamOptions, 'mode' | 'conversationId'>

/** The `agent_runs` channel of a room, with the union of the runs that its listeners follow. */
export interface RoomRuns {
  readonly listeners: ReadonlySet<RunListener>
  getCursors(): RunCursors
  /** Returns a function that removes the listener, and returns whether it was still there. */
  join(listener: RunListener): () => boolean
  /** The subscription for a new connection; null while nobody follows runs. */
  request(): AgentRunSubscribe | null
  onAck(frame: JsonRecord): void
  onEvent(frame: JsonRecord): void
  /** Lets those whom a message may have concerned start over. */
  recover(message: unknown): void
  /** The stream that carries the runs where the room does not. */
  legacy(): AgentRunStreamHandle | null
  openLegacy(): void
  closeLegacy(): void
}

export function createRoomRuns(conversationId: string, context: StreamContext): RoomRuns {
  const listeners = new Set<RunListener>()
  let cursors: RunCursors = new Map()
  let statusCursor = 0
  let agreement: RoomAgreement | null = null
  let legacy: AgentRunStreamHandle | null = null

  function join(options: RunListener) {
    const runIds = options.subscriptions.map(({ runId }) => runId)
    assertSubscribable(runIds)
    // The runs of all listeners together must be subscribable as well. Both checks come before any
    // change, so a refused join leaves the cursors and listeners as they were.
    assertSubscribable([...new Set([...cursors.keys(), ...runIds])])

    // Whoever knows least decides where the room resumes: the others drop what they know already.
    const known = [...startCursors(options.subscriptions)].map(
      ([runId, seq]) => [runId, Math.min(seq, cursors.get(runId) ?? seq)] as const,
    )
    // If the room is at 12 for a run and the newcomer at 5, the run goes back to 5; a run new to
    // the room starts at the newcomer's own number.
    cursors = new Map([...cursors, ...known])
    const statusSeq = options.afterStatusSeq ?? statusCursor
    // The first listener sets the status cursor outright, even upwards, because nobody else is
    // left who could miss something.
    statusCursor = listeners.size === 0 ? statusSeq : Math.min(statusSeq, statusCursor)
    // The copy gives each join an identity of its own: the same options joined twice are two
    // entries in the set, and each leaves by itself.
    const listener = { ...options }
    listeners.add(listener)

    return () => {
      const wasThere = listeners.delete(listener)
      const followed = [...listeners].flatMap(({ subscriptions }) => subscriptions)
      const followedIds = new Set(followed.map(({ runId }) => runId))
      // A run keeps its cursor as long as another listener still follows it.
      cursors = new Map([...cursors].filter(([runId]) => followedIds.has(runId)))
      return wasThere
    }
  }

  function request() {
    // The answer decides which socket carries the runs. Two at once would replay past each other.
    closeLegacy()
    if (listeners.size === 0) {
      agreement = null
      return null
    }
    const subscribe = serializeSubscribe({
      request_id: uniqueId(),
      mode: 'conversation',
      conversation_id: conversationId,
      after_status_seq: statusCursor,
      subscriptions: subscriptionsOf(cursors),
    })
    // Every request starts from nothing agreed, so until an ack arrives `isAgreed` refuses run
    // frames other than errors that answer this request.
    agreement = { request: subscribe, carriesRuns: false, ack: null }
    return subscribe
  }

  function onEvent(outer: JsonRecord) {
    if (!agreement) return
    const frame = unwrapRunFrame(outer)
    // A frame that does not fit is never delivered as it came; listeners get a recovery frame made
    // from its payload instead.
    if (!frame || !isAgreed(frame, agreement)) return recover(outer.payload)
    if (frame.type === 'agent_run_subscribe_ack') {
      // A subscribe ack is proof enough that the room carries runs, even if the socket's own ack
      // did not say so and a legacy stream was opened.
      agreement = { ...agreement, carriesRuns: true, ack: frame }
      closeLegacy()
    }
    deliver(frame)
  }

  function deliver(frame: AgentRunFrame) {
    // Moved before the listeners are told, so one that asks for the cursors meanwhile finds this
    // frame counted.
    cursors = advanceAgentRunCursor(cursors, frame)
    // Only the direct successor counts: at 4, status 5 moves the cursor, while 7 is delivered but
    // leaves it at 4, so the next request still asks from there.
    if (frame.type === 'agent_run_conversation_status' && frame.status_seq === statusCursor + 1) {
      statusCursor = frame.status_seq
    }
    const runId = 'run_id' in frame ? frame.run_id : null
    tell(listeners, (listener) => {
      const follows = listener.subscriptions.some((subscription) => subscription.runId === runId)
      // A frame that names no run concerns everyone.
      if (runId === null || follows) listener.onFrame(frame)
    })
  }

  const recover = (message: unknown) =>
    deliver(
      recoveryFrame(
        message,
        { subscriptions: subscriptionsOf(cursors), conversation_id: conversationId },
        FRAME_FAILURE,
      ),
    )

  function openLegacy() {
    closeLegacy()
    // Listeners may follow a conversation without any runs; then there is nothing for a legacy
    // stream to carry.
    if (cursors.size === 0) return
    legacy = openLegacyAgentRunStream(
      {
        mode: 'chat',
        conversationId,
        subscriptions: [...cursors].map(([runId, afterSeq]) => ({ runId, afterSeq })),
        afterStatusSeq: statusCursor,
        onFrame: deliver,
        onError: (error) => tell(listeners, (listener) => listener.onError?.(error)),
      },
      context,
    )
  }

  function closeLegacy() {
    legacy?.close()
    legacy = null
  }

  return {
    listeners,
    getCursors: () => cursors,
    join,
    request,
    onAck(frame) {
      if (!agreement) return
      agreement = { ...agreement, carriesRuns: announcesRuns(frame) }
      // The legacy stream starts from the present cursors, which are the ones just sent in the
      // request unless frames or joins have moved them since.
      if (!agreement.carriesRuns) openLegacy()
    },
    onEvent,
    recover,
    legacy: () => legacy,
    openLegacy,
    closeLegacy,
  }
}
