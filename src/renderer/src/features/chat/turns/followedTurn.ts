import type { Session } from '@shared/session'
import type { Clock } from '@shared/time/clock'
import type { NextFrame } from '@renderer/kit/lib/nextFrame'
import {
  appendSteeringWork,
  createLiveTurn,
  type LiveAnswer,
  type LiveTurn,
  replaceMessage,
} from '@renderer/features/transcript'
import type {
  ChatControlFunctions,
  ChatStreamCallbacks,
  ChatStreamEventMeta,
  ChatStreams,
} from '@renderer/services/chatStream'
import type { TurnPort } from './turnPort'
import type { StartPorts, TurnStart } from './turnStarts'

export interface TurnHost extends StartPorts {
  clock: Clock
  session: Pick<Session, 'signal'>
  chatStreams: StartPorts['chatStreams'] &
    Pick<ChatStreams, 'cancelChatTurn' | 'sendChatStreamCommand'>
  nextFrame: NextFrame
  port: TurnPort
}

/** One stream, from its first word to the stored answer. */
export interface FollowedTurn {
  readonly start: TurnStart
  readonly live: LiveTurn
  /** Fires when another turn takes the place of this one. */
  readonly replaced: AbortSignal
  /** Ends the stream. A stop that was asked for goes out before, even when the turn is replaced. */
  readonly socket: AbortController
  conversationId: string | null
  /** Null until the deployment has taken the turn up. */
  turnId: string | null
  controls: ChatControlFunctions | null
  /** The last event has come; only the stored answer is missing. */
  isOver: boolean
  /** A stop waits until the turn has a name, is on its way, or has been agreed to. */
  stop: 'asked' | 'sent' | 'agreed' | null
}

interface TurnEvents {
  /** The turn can be named, or controlled in a better way than before. */
  onReachable(turn: FollowedTurn): void
  onConnection(isConnected: boolean): void
}

/** Places the turn in the transcript, and tells what its stream is to tell. */
export function beginTurn(
  host: TurnHost,
  start: TurnStart,
  replaced: AbortSignal,
  events: TurnEvents,
): { turn: FollowedTurn; callbacks: ChatStreamCallbacks } {
  const { port } = host
  const live = createLiveTurn(start.initial, { ...host, isCurrent, show })
  const turn: FollowedTurn = {
    start,
    live,
    replaced,
    socket: new AbortController(),
    conversationId: start.conversationId,
    turnId: start.initial.turnId,
    controls: null,
    isOver: false,
    stop: null,
  }

  const isOfTurn = (meta?: ChatStreamEventMeta): boolean =>
    isSame(meta?.conversationId, turn.conversationId) && isSame(meta?.turnId, turn.turnId)

  function isCurrent(meta?: ChatStreamEventMeta): boolean {
    return !replaced.aborted && isOfTurn(meta)
  }

  /** Whoever has stopped a turn doesn't see it go on. */
  function show(answer: LiveAnswer) {
    const isStopped = turn.stop === 'asked' || turn.stop === 'agreed'
    if (!isStopped || answer.state === 'stopped')
      port.show({ messages: replaceMessage(port.messages(), answer.id, answer) })
  }

  function accept({ conversationId, turnId }: ChatStreamEventMeta) {
    turn.conversationId ??= conversationId
    turn.turnId ??= turnId
    if (!turnId) return
    const { question } = start
    if (replaced.aborted) {
      if (question) port.takenLate?.(question)
      return
    }
    live.change((now) => (now.turnId === turnId ? now : { ...now, turnId }))
    if (question) {
      const accepted = { ...question, isAccepted: true }
      port.show({ messages: replaceMessage(port.messages(), question.id, accepted) })
    }
  }

  const callbacks: ChatStreamCallbacks = {
    ...live.callbacks,
    onAck(meta) {
      if (!isOfTurn(meta)) return
      accept(meta)
      start.onAccepted?.(meta)
      if (!replaced.aborted) port.listener?.onAck?.(meta)
      events.onReachable(turn)
    },
    onControlReady(controls) {
      turn.controls = controls
      if (!replaced.aborted && !turn.stop) port.show({ canSteer: true })
      events.onReachable(turn)
    },
    onConnectionStatus(connectionStatus) {
      if (replaced.aborted || turn.stop) return
      port.show({ connectionStatus })
      live.callbacks.onConnectionStatus(connectionStatus)
      if (connectionStatus) events.onConnection(connectionStatus.state === 'connected')
    },
    onActivity(activity, meta) {
      live.callbacks.onActivity(activity, meta)
      if (isCurrent(meta)) port.listener?.onActivity?.(activity, meta)
    },
    onTitle(conversation, meta) {
      if (isCurrent(meta)) port.listener?.onTitle?.(conversation, meta)
    },
    onTerminal() {
      turn.isOver = true
    },
    shouldNotifyOnSuccess: () =>
      isCurrent() && !turn.stop && (port.listener?.shouldNotifyOnSuccess?.() ?? false),
  }

  const change = {
    status: 'streaming',
    canSteer: false,
    connectionStatus: null,
    error: start.error ?? null,
  } as const
  const answer = live.answer()
  if (typeof start.begin === 'function')
    port.show({ ...change, messages: start.begin(port.messages(), answer) })
  else port.renew(start.begin, answer, change)
  return { turn, callbacks }
}

/** Shows a message that the turn has taken as a part of its work. */
export const showSteering = ({ live }: Pick<FollowedTurn, 'live'>, text: string): void =>
  live.change((now) => ({
    ...now,
    work: appendSteeringWork(now.work, text, now.round.number),
  }))

/** Whatever an event does not name may be of any turn. */
const isSame = (named: string | null | undefined, known: string | null): boolean =>
  !named || !known || named === known
