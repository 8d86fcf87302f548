import { latest } from '@shared/async/latest'
import { sleep } from '@shared/time/clock'
import {
  chatReplyLoadErrorMessage,
  formatChatUiError,
  isRecoverableDelegationFailure,
} from '@renderer/services/chatStream/chatFailure'
import { answerText, latestQuestion, type LiveAnswer } from '@renderer/features/transcript'
import { isTerminalHydrationError, type ChatStreamEventMeta } from '@renderer/services/chatStream'
import { runsTurn } from '@renderer/services/chatStream/conversation'
import type { ChatConversation } from '@renderer/services/loomwell/chatConversation'
import { deliverSteer, type SteeringMessage } from './deliverSteer'
import { beginTurn, showSteering, type FollowedTurn, type TurnHost } from './followedTurn'
import { laterMs, readUntil, soonMs } from './readUntil'
import { createTurnStop } from './stopTurn'
import { attachedTurn, type TurnStart } from './turnStarts'

export interface TurnFollower {
  /** Follows a turn, and every other that the conversation runs by then, until nothing runs any more. */
  follow(start: TurnStart): Promise<void>
  /** Shows a conversation that was read, and follows what it runs. */
  receive(conversation: ChatConversation): void
  /** Reads the conversation again, and shows it. */
  refresh(): Promise<void>
  /** Hands a message to the running turn. Fails where the turn does not take it. */
  steer(message: SteeringMessage): Promise<ChatStreamEventMeta>
  stop(): Promise<void>
  /** Resolves once the deployment has heard of a stop that was asked for. */
  stopSent(signal: AbortSignal): Promise<void>
  /** Ends the stream for somebody who shows something else. */
  drop(): void
  /** The turn whose end is awaited. */
  current(): Readonly<FollowedTurn> | null
  /** Rises when a turn begins or ends: a conversation that was asked for before may lack what it brought. */
  changes(): number
}

/** Without a conversation the deployment has none any more. */
type TurnEnd = { conversation: ChatConversation | null } | { failure: unknown }

/** The stored answer may lag behind the end of its turn, but not for ever. */
const READS_FOR_NAMED_ANSWER = 6
/** Some ten minutes. */
const READS_FOR_COPY = 40
export const NOT_STEERABLE = 'The running response is not ready for steering.'
const UNREAD_NOTE = 'Waiting for the rest of this answer...'
const GONE = 'This chat no longer exists.'
export const UNSENT = 'This message was not sent.'
const NO_CONTROLS = { canSteer: false, connectionStatus: null } as const

/** Follows one turn at a time, whoever began it, until its stored answer is in the transcript. */
export function createTurnFollower(host: TurnHost, stopReason = 'user_requested'): TurnFollower {
  const { clock, port, session } = host
  const following = latest()
  const stops = createTurnStop(
    host,
    stopReason,
    // The window may show another deployment by now.
    (turn) => turn === current && !session.signal.aborted,
  )
  let current: FollowedTurn | null = null
  let changes = 0

  async function follow(start: TurnStart) {
    const replaced = following(session.signal)
    changes += 1
    let failures = 0
    try {
      for (let next: TurnStart | null = start; next; failures += 1)
        next = await run(next, replaced, failures)
    } catch (failure) {
      if (!replaced.aborted) throw failure
      return
    }
    current = null
    changes += 1
    port.ended()
  }

  /** Returns what is to be followed next. */
  async function run(
    start: TurnStart,
    replaced: AbortSignal,
    failures: number,
  ): Promise<TurnStart | null> {
    const end = await followToEnd(start, replaced)
    replaced.throwIfAborted()
    const { turn } = end
    if ('conversation' in end)
      return end.conversation ? finish(turn, end.conversation) : endWithoutConversation(turn)
    if (turn.turnId || turn.stop) {
      const next = await lookForAnswer(turn, end.failure, failures)
      if (turn.turnId) start.onAccepted?.(turn)
      else start.onRejected?.(end.failure)
      return next
    }
    return lookAfterRefusal(turn, end.failure)
  }

  function followToEnd(start: TurnStart, replaced: AbortSignal) {
    const away = latest()
    let isAway = false
    return new Promise<TurnEnd & { turn: FollowedTurn }>((resolve) => {
      const { turn, callbacks } = beginTurn(host, start, replaced, {
        onReachable: stops.sendPending,
        onConnection(isConnected) {
          if (isConnected) away.abort()
          else if (!isAway && turn.turnId) void lookWhileAway(turn.turnId)
          isAway = !isConnected
        },
      })
      current = turn
      replaced.addEventListener('abort', () => {
        if (turn.stop !== 'asked') turn.socket.abort()
      })
      start.stream(callbacks, turn.socket.signal).then(
        (conversation) => resolve({ turn, conversation }),
        (failure: unknown) => resolve({ turn, failure }),
      )

      /** The conversation tells the end of a turn even where no stream gets through. */
      async function lookWhileAway(turnId: string) {
        const isOver = (conversation: ChatConversation) => !runsTurn(conversation, turnId)
        const conversation = await readUntil(host, laterMs, isOver, away(replaced)).catch(
          () => undefined, // The stream was quicker, or another turn takes the place.
        )
        if (conversation === undefined) return
        resolve({ turn, conversation })
        turn.socket.abort()
      }
    }).finally(away.abort)
  }

  function finish(turn: FollowedTurn, conversation: ChatConversation, failure?: unknown): null {
    const error = failure ? untoldFailure(turn, conversation, failure) : null
    const status = turn.stop ? 'stopped' : error ? 'failed' : 'done'
    const answer = turn.live.answer()
    if (answer.state === 'unstored') {
      port.renew(conversation, answer, { ...NO_CONTROLS, status: 'done', error: null })
      void awaitCopy(turn, failure)
    } else port.renew(conversation, null, { ...NO_CONTROLS, status, error })
    if (turn.stop && !turn.turnId) showUnsent(turn)
    return null
  }

  /** Until the copy is there, the answer stays as it was streamed. */
  async function awaitCopy(turn: FollowedTurn, failure: unknown) {
    const isWanted = (conversation: ChatConversation, attempt: number) =>
      !hasOnlyStream(turn, conversation, failure) || attempt >= READS_FOR_COPY
    const conversation = await readUntil(host, laterMs, isWanted, turn.replaced).catch(
      () => null, // Another turn brings it.
    )
    if (conversation && !current) receive(conversation)
  }

  /** The deployment knows how the turn went on, and is asked until it says. */
  async function lookForAnswer(
    turn: FollowedTurn,
    failure: unknown,
    failures: number,
  ): Promise<TurnStart | null> {
    const named = isTerminalHydrationError(failure) ? failure.assistantMessageId : null
    if (!turn.stop) {
      port.show(NO_CONTROLS)
      // What a turn waits for holds without its stream, and people can still answer it.
      if (turn.isOver || turn.live.answer().state !== 'waiting')
        turn.live.change((now) => ({ ...now, ending: { state: 'unread', note: UNREAD_NOTE } }))
    }
    const conversation = await readUntil(
      host,
      (attempt) => (turn.stop ? soonMs(attempt) : laterMs(attempt + failures)),
      (conversation, attempt) => {
        const { active_turn, messages } = conversation
        turn.conversationId ??= conversation.id
        if (turn.stop && active_turn) return !isStopping(turn, active_turn.turn_id)
        const isStored = !named || Boolean(active_turn) || messages.some(({ id }) => id === named)
        return (
          isStored ||
          hasOnlyStream(turn, conversation, failure) ||
          attempt >= READS_FOR_NAMED_ANSWER
        )
      },
      turn.replaced,
    )
    if (!conversation) return endWithoutConversation(turn)
    if (!turn.stop && hasOnlyStream(turn, conversation, failure))
      turn.live.change((now) => ({ ...now, ending: { state: 'unstored', atMs: clock.now() } }))
    return attachTo(conversation) ?? finish(turn, conversation, failure)
  }

  function endWithoutConversation(turn: FollowedTurn): null {
    if (turn.conversationId) {
      if (!turn.stop) showFailure(turn, GONE)
      port.gone?.()
    } else showUnsent(turn)
    return null
  }

  /** The question was stopped before it had arrived. */
  function showUnsent({ live, start: { onLost, question } }: FollowedTurn) {
    const shown = port.messages()
    if (!question || !shown.some(({ id }) => id === question.id)) return
    const reason: LiveAnswer = { ...live.answer(), state: 'failed', statusNote: UNSENT }
    const messages = shown
      .filter(({ id }) => id !== reason.id)
      .flatMap((message) => (message.id === question.id ? [message, reason] : message))
    port.show({ ...NO_CONTROLS, status: 'stopped', error: null, messages })
    onLost?.(question, false)
  }

  /** The question stays with the reason, unless the deployment has it after all. */
  async function lookAfterRefusal(turn: FollowedTurn, failure: unknown): Promise<TurnStart | null> {
    const { start } = turn
    const retry = start.retry?.(failure)
    if (!retry) showRefusal(turn, failure)
    const { question } = start
    current = retry ? turn : null
    const conversation =
      turn.conversationId && (await readUntil(host, soonMs, () => true, turn.replaced))
    if (!conversation) {
      if (turn.conversationId) showFailure(turn, GONE)
      if (question) start.onLost?.(question, false)
      start.onRejected?.(failure)
      if (turn.conversationId) port.gone?.()
      return null
    }
    port.renew(conversation, null, {})
    const running = attachTo(conversation)
    const next = running ?? retry?.(port.messages())
    if (retry && !next) showRefusal(turn, failure)
    if (question && port.messages().some(({ id }) => id === question.id)) {
      start.onLost?.(question, running !== null)
      if (!running) start.onRejected?.(failure)
    } else if (question) {
      const { turnId = null } = running?.initial ?? latestQuestion(port.messages()) ?? {}
      start.onAccepted?.({ turnId })
      port.show({ status: 'done', error: null })
    }
    // Whoever edits meanwhile is told why it was refused, and sees the turn that runs instead.
    if (running && start.undo) return { ...running, error: formatChatUiError(failure) }
    return next ?? null
  }

  /** A turn that had no name when it was stopped is the one that the conversation runs. */
  function isStopping(turn: FollowedTurn, runningId: string): boolean {
    turn.turnId ??= runningId
    stops.sendPending(turn)
    return turn.turnId === runningId
  }

  const showRefusal = (turn: FollowedTurn, failure: unknown) =>
    showFailure(turn, isRecoverableDelegationFailure(failure) ? null : formatChatUiError(failure))

  function showFailure({ live, start }: FollowedTurn, error: string | null) {
    // The answer that was to be replaced is there as before.
    if (start.undo) {
      const messages = start.undo(port.messages())
      return port.show({ ...NO_CONTROLS, status: 'done', error, messages })
    }
    port.show({ ...NO_CONTROLS, status: 'failed', error })
    const note = error ?? undefined
    live.change((now) => ({ ...now, ending: { state: 'failed', note, atMs: clock.now() } }))
  }

  const attachTo = (conversation: ChatConversation): TurnStart | null =>
    conversation.active_turn
      ? attachedTurn(host, conversation, conversation.active_turn, port.messages())
      : null

  function drop() {
    following.abort()
    current = null
  }

  function receive(conversation: ChatConversation) {
    const running = conversation.active_turn
    const isFollowed = current && (!current.turnId || current.turnId === running?.turn_id)
    if (current && isFollowed) return port.renew(conversation, current.live.answer(), {})
    const start = attachTo(conversation)
    if (start) return void follow(start)
    // The end of a turn that is followed comes by itself.
    if (!current) port.renew(conversation, null, {})
  }

  return {
    follow,
    drop,
    current: () => current,
    changes: () => changes,
    async steer(message) {
      const turn = current
      const { controls, conversationId, turnId } = turn ?? {}
      if (!turn || !controls || !conversationId || !turnId) throw new Error(NOT_STEERABLE)
      const { attachments, key, text } = message
      const meta = await deliverSteer(host, { conversationId, turnId }, message, () =>
        controls.steerTurn(text, [...attachments], key),
      )
      if (meta.disposition !== 'turn') showSteering(turn, text)
      return meta
    },
    async stop() {
      if (current) await stops.stop(current)
    },
    async stopSent(signal) {
      while (current?.stop === 'asked' || current?.stop === 'sent') await sleep(clock, 50, signal)
    },
    receive,
    async refresh() {
      let before
      let conversation
      do {
        before = changes
        conversation = await readUntil(host, soonMs, () => true, session.signal)
      } while (before !== changes)
      if (conversation) receive(conversation)
    },
  }
}

/** Whether the whole answer was streamed, and the deployment does not show its own copy yet. */
const hasOnlyStream = (
  { live, turnId }: FollowedTurn,
  { messages }: ChatConversation,
  failure: unknown,
): boolean =>
  isTerminalHydrationError(failure) &&
  failure.terminalStatus === 'succeeded' &&
  !messages.some(
    ({ id, role, turn_id }) =>
      id === failure.assistantMessageId || (role === 'assistant' && turn_id === turnId),
  ) &&
  answerText(live.answer()).trim() !== ''

/** Why a question has no answer, where the deployment has stored neither an answer nor a reason. */
function untoldFailure(
  { stop, turnId }: FollowedTurn,
  { messages, turn_presentations: turns }: ChatConversation,
  failure: unknown,
): string | null {
  const isUnanswered = messages.findLast(({ role }) => role !== 'system')?.role === 'user'
  const isStopped = turns?.some((turn) => turn.chat_turn_id === turnId && turn.status === 'stopped')
  if (stop || isStopped || !isUnanswered || isRecoverableDelegationFailure(failure)) return null
  if (!isTerminalHydrationError(failure)) return formatChatUiError(failure)
  return failure.terminalStatus === 'cancelled' ? null : chatReplyLoadErrorMessage
}
