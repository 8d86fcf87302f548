/*
 * Decides what becomes of a command on the chat stream: it starts a turn, joins or steers one,
 * cancels it or only subscribes. Commands that bring a message go through `admitTurn`, the two
 * that control a turn through `control`. All but cancelling and subscribing run under an
 * idempotency key. Mishaps that a message asks for are played at fixed points, and it matters
 * whether such a point lies before or after the turn has begun.
 */
import { isoTime, SECOND } from '../../clock.ts'
import type { Person } from '../../data/people.ts'
import { ApiError, conflict, notFound } from '../../http/errors.ts'
import { newId } from '../../ids.ts'
import type { World } from '../../world.ts'
import type { ClientFrame, FrameType } from './frames.ts'
import { attachmentsOf } from '../../data/uploads.ts'
import { placeMessage, startConversation, type TurnFrame } from './messages.ts'
import type { Mishaps } from './mishaps.ts'

export type Command = ClientFrame<Exclude<FrameType, 'authenticate'>>
type ControlFrame = ClientFrame<'steer_turn' | 'cancel_turn'>

/** What an acknowledgement says besides the request that it answers. */
export interface Admission {
  conversation_id: string
  turn_id: string
  disposition?: 'turn' | 'steer'
  accepted_at?: string
  command_id?: string
}

export interface Admitted {
  admission: Admission
  /** The number after which the sender hears the turn's events; null for a command that only controls it. */
  after: number | null
}

/** Decides over every command that reaches the chat stream; null is an answer that gets lost. */
export function createAdmissions(world: World, mishaps: Mishaps) {
  const { clock, data, idempotent, turns } = world
  const { chats } = data

  function begin(frame: TurnFrame, user: Person): Admission {
    const conversation =
      frame.type === 'start_turn'
        ? startConversation(frame, user, data)
        : chats.conversation(frame.conversation_id, user)
    const running = conversation.active_turn?.turn_id
    // A submission for the calendar may join a turn under way, where any other message is refused.
    const joins = running !== undefined && 'calendar_submission' in frame
    if (running && !joins) {
      throw conflict('The agent still works on the last message', { code: 'turn_running' })
    }
    // Placed only after the conflict is ruled out, so a refused message leaves nothing in the
    // conversation.
    const message = placeMessage(frame, conversation, user, data)
    if (joins) turns.steer(running, message.content)
    return {
      conversation_id: conversation.id,
      turn_id: joins ? running : turns.begin(conversation, user, message).id,
      disposition: joins ? 'steer' : 'turn',
      accepted_at: isoTime(clock.now()),
      command_id: message.id,
    }
  }

  async function admitTurn(frame: TurnFrame, user: Person): Promise<Admitted | null> {
    // The key and the request id are taken off; what is left is the request itself, handed on
    // beside its key.
    const { idempotency_key: key, request_id: _, ...request } = frame
    const message = 'message' in frame ? frame.message : ''
    // Comes before anything is begun, so this error leaves neither a message nor a turn.
    if (mishaps.strikes('unavailable', message, key)) {
      throw new ApiError(503, 'The agent is busy for a moment.', { code: 'hollin_unavailable' })
    }
    const admission = await idempotent.once(`chat of ${user.id}`, key, request, () =>
      begin(frame, user),
    )
    // By now the turn has been admitted. The sender gets an error although the agent is at work,
    // and so the outcome is called unknown.
    if (mishaps.strikes('doubt', message, key)) {
      const code = 'command_outcome_unknown'
      throw new ApiError(504, 'Nobody knows whether it arrived.', { code })
    }
    // Here too the turn goes on; only its acknowledgement is missing.
    if (mishaps.strikes('silence', message, key)) return null
    if (mishaps.strikes('hesitate', message, key)) {
      // Holds back the acknowledgement for 3 seconds, or 15 if the message also says “slow”.
      const wait = /\bslow/i.test(message) ? 15 * SECOND : 3 * SECOND
      await new Promise<void>((due) => void clock.after(wait, due))
    }
    // The sender hears the turn from its first event on, or from 0 if the turn is not found.
    return { admission, after: turns.turn(admission.turn_id)?.startsAfter ?? 0 }
  }

  function control(frame: ControlFrame, user: Person): Admission {
    const { conversation_id, turn_id } = frame
    const turn = { conversation_id, turn_id }
    // Only the turn now active can be controlled. A command that names an earlier one gets a
    // conflict, even if another turn is running.
    if (chats.conversation(conversation_id, user).active_turn?.turn_id !== turn_id) {
      throw conflict('This turn has ended already', { code: 'turn_not_running' })
    }
    const { prompt = '' } = turns.turn(turn_id) ?? {}
    if (frame.type === 'cancel_turn') {
      // The turn is refused its stop and keeps running.
      if (mishaps.isAsked('stubborn', prompt)) throw conflict('This turn cannot be stopped now')
      turns.stop(turn_id)
      return turn
    }
    // The sender is told at once that the turn has ended, and it is concluded a second later
    // without having heard the message.
    if (mishaps.isAsked('deaf', prompt)) {
      clock.after(SECOND, () => turns.conclude(turn_id))
      throw conflict('This turn has ended already', { code: 'turn_not_running' })
    }
    // The result is not used. The call stands before the steering, so if it throws, the turn has
    // not heard the message.
    attachmentsOf(frame.attachments, user, data)
    turns.steer(turn_id, frame.message)
    const accepted_at = isoTime(clock.now())
    return { ...turn, disposition: 'steer', accepted_at, command_id: newId() }
  }

  return async (frame: Command, user: Person): Promise<Admitted | null> => {
    if (frame.type === 'cancel_turn') return { admission: control(frame, user), after: null }
    if (frame.type === 'steer_turn') {
      const { idempotency_key: key, request_id: _, ...request } = frame
      // Apart from the scope for turns, so the same key may be used once in each.
      const scope = `steering of ${user.id}`
      const admission = await idempotent.once(scope, key, request, () => control(frame, user))
      return { admission, after: null }
    }
    if (frame.type !== 'subscribe_conversation') return admitTurn(frame, user)
    const { after_conversation_seq: after, conversation_id } = frame
    const { active_turn, presentations } = chats.conversation(conversation_id, user)
    // Without a running turn the last one presented is named, and a conversation that has neither
    // is answered with not found.
    const turn_id = active_turn?.turn_id ?? presentations.at(-1)?.chat_turn_id
    if (!turn_id) throw notFound('Nothing has been asked here yet')
    // Whoever does not know the numbering yet starts with the turn that runs.
    const start = after || (active_turn?.resume_from_seq ?? 0)
    // A position of 0 is replaced by that of the running turn: if it resumes from 40, the client
    // starts after 40. With no turn running it stays 0, and any other position is kept.
    return { admission: { conversation_id, turn_id }, after: start }
  }
}
