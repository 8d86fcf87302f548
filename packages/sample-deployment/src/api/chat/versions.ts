/*
 * Compacts a conversation or forks it into a new one. Compaction is only a state change: it is
 * pending until a timer sets it back to idle and publishes the outcome as an event. A fork copies
 * the messages up to a checkpoint, together with the turns and work steps that belong to them,
 * under new ids. A fork of kind 'edit' replaces the checkpoint message with a new text and begins
 * a turn on it.
 */
import { z } from 'zod'
import { conflict, invalid, notFound } from '../../http/errors.ts'
import type { ChatMessage, Conversation } from '../../data/chats.ts'
import type { Routes } from '../../http/routes.ts'
import { newId } from '../../ids.ts'
import type { World } from '../../world.ts'
import { CONVERSATION } from './conversations.ts'

const COMPACTION_TIME = 1500

/** Every message, and the record of its turn, gets an id of its own. */
function copyTurns(source: Conversation, kept: ChatMessage[], copy: Conversation) {
  // Maps old message ids to new ones first, so that messages and turns of the copy agree on them.
  const ids = new Map(kept.map(({ id }) => [id, newId()]))
  // An id that was not kept has no entry and stays as it is.
  const newIdOf = (id: string) => ids.get(id) ?? id
  copy.messages = kept.map((message) => ({ ...message, id: newIdOf(message.id) }))
  for (const turn of source.presentations) {
    // A turn is copied only if its answer is among the kept messages. Unfinished turns and those
    // past the cut stay out.
    if (!turn.assistant_message_id || !ids.has(turn.assistant_message_id)) continue
    const presentation_id = newId()
    copy.presentations.push({
      ...turn,
      presentation_id,
      presentation_kind: 'copied',
      conversation_id: copy.id,
      user_message_id: newIdOf(turn.user_message_id),
      assistant_message_id: newIdOf(turn.assistant_message_id),
    })
    // Steps move to the new presentation_id, by which the copy's work is looked up; otherwise they
    // would belong to no turn there. Their work_sequence is unchanged.
    const steps = source.work.filter((step) => step.presentation_id === turn.presentation_id)
    copy.work.push(
      ...steps.map((step) => ({
        ...step,
        work_item_id: newId(),
        presentation_id,
        conversation_id: copy.id,
      })),
    )
  }
}

/** Shorter and other versions of a conversation. */
export function versionRoutes({ signedIn }: Routes, world: World) {
  const { clock, data, events, idempotent, turns } = world
  const { chats } = data

  signedIn.post(
    `${CONVERSATION}/compact`,
    { body: z.strictObject({ instructions: z.string().nullable() }) },
    ({ body, param, user }) => {
      const conversation = chats.conversation(param('conversationId'), user)
      // One compaction at a time: until the timer below has run, a second request is refused.
      if (conversation.compaction_state !== 'idle') throw conflict('This chat is being compacted')
      conversation.compaction_state = 'pending'
      clock.after(COMPACTION_TIME, () => {
        conversation.compaction_state = 'idle'
        // Counted when the timer fires, so messages added in the meantime matter. Two messages
        // give false, three give true.
        const changed = conversation.messages.length > 2
        // Instructions with a word that starts with 'fail', in any case, make the compaction
        // report a failure; null counts as empty text.
        const state = /\bfail/i.test(body.instructions ?? '') ? 'failed' : 'completed'
        const audience = { to: [user.id], conversationId: conversation.id }
        events.publish('chat', 'compaction_status', { state, changed }, audience)
      })
      return { id: conversation.id, compaction_state: conversation.compaction_state }
    },
  )

  const fork = z.strictObject({
    fork_kind: z.enum(['checkpoint', 'edit']),
    checkpoint_message_id: z.string(),
    edited_message: z.string().optional(),
    idempotency_key: z.string().min(1),
  })
  signedIn.post(`${CONVERSATION}/forks`, { body: fork }, ({ body, param, user }) => {
    const source = chats.conversation(param('conversationId'), user)
    const { checkpoint_message_id, edited_message, fork_kind, idempotency_key } = body
    const checkpoint = source.messages.findIndex(({ id }) => id === checkpoint_message_id)
    if (checkpoint < 0) throw notFound('No such message')
    // Both sides must agree: an edit without a new message is refused, and so is a checkpoint with
    // one.
    if ((fork_kind === 'edit') !== (edited_message !== undefined)) {
      throw invalid('edited_message', 'Only an edit carries a new message')
    }
    return idempotent.once(`${source.id} fork`, idempotency_key, body, () => {
      // With the checkpoint at index 2, a checkpoint fork keeps messages 0 to 2. An edit keeps 0
      // and 1, and the new text takes the third place.
      const kept = source.messages.slice(0, fork_kind === 'edit' ? checkpoint : checkpoint + 1)
      const copy = chats.start(
        {
          title: source.title,
          project_id: source.project_id,
          approve_mode: source.approve_mode,
          company_wide_search: source.company_wide_search,
          parent_conversation_id: source.id,
          fork_kind,
        },
        user,
      )
      // Must run before chats.say, because it replaces copy.messages as a whole and would drop the
      // new question.
      copyTurns(source, kept, copy)
      if (edited_message !== undefined) {
        // The edited message keeps the attachments of the one it replaces; only its text is new.
        const attachments = source.messages[checkpoint]?.attachments
        const question = { role: 'user' as const, content: edited_message, attachments }
        turns.begin(copy, user, chats.say(copy, question))
      }
      return { conversation_id: copy.id }
    })
  })
}
