/*
 * Pages through the recorded work steps of a turn, stores a rating on a message and answers which
 * reasoning efforts are on offer. Whenever a conversation is named, it is looked up for the
 * calling user first. The effort route accepts a change only for the turn that is active right
 * now.
 */
import { z } from 'zod'
import { conflict, invalid, notFound } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import { positiveNumber, wholeNumber } from '../../http/schemas.ts'
import type { World } from '../../world.ts'
import { CONVERSATION } from './conversations.ts'

const EFFORTS = ['none', 'low', 'medium', 'high', 'xhigh'] as const

/** What is kept of finished turns, and what people think of them. */
export function turnRoutes({ signedIn }: Routes, { data, settings }: World) {
  const { chats } = data

  const workQuery = z.strictObject({ limit: positiveNumber, cursor: wholeNumber.optional() })
  signedIn.get(
    `${CONVERSATION}/presentations/:presentationId/work`,
    { query: workQuery },
    ({ param, query, user }) => {
      const conversation = chats.conversation(param('conversationId'), user)
      const presentation_id = param('presentationId')
      // Tells an unknown turn from one without any steps: the first is not found, the second gets
      // an empty page with a high_water of 0.
      if (!conversation.presentations.some((each) => each.presentation_id === presentation_id)) {
        throw notFound('No such turn')
      }
      const work = conversation.work.filter((item) => item.presentation_id === presentation_id)
      // The cursor is the last work_sequence already delivered. Steps 1 to 5 with cursor 2 and
      // limit 2 give items 3 and 4, has_more true, next_cursor '4' and high_water 5. This needs
      // the steps to be stored in rising sequence.
      const { cursor: after = 0 } = query
      const rest = work.filter(({ work_sequence }) => work_sequence > after)
      const items = rest.slice(0, query.limit)
      const has_more = rest.length > items.length
      return {
        presentation_id,
        items,
        high_water: work.at(-1)?.work_sequence ?? 0,
        has_more,
        next_cursor: has_more ? String(items.at(-1)?.work_sequence) : null,
      }
    },
  )

  signedIn.put(
    `${CONVERSATION}/messages/:messageId/feedback`,
    { body: z.strictObject({ rating: z.enum(['up', 'down']).nullable() }) },
    ({ body, param, user }) => {
      const { messages } = chats.conversation(param('conversationId'), user)
      const message = messages.find(({ id }) => id === param('messageId'))
      if (!message) throw notFound('No such message')
      // Changes the stored message in place; null takes an earlier rating back.
      message.feedback = body.rating
      return { rating: body.rating }
    },
  )

  const effort = z.strictObject({ reasoning_effort: z.enum(EFFORTS) })
  signedIn.patch(
    `${CONVERSATION}/turns/:turnId/reasoning`,
    { body: effort },
    ({ body, param, user }) => {
      const { active_turn } = chats.conversation(param('conversationId'), user)
      // With no active turn the left side is undefined, so this also covers a conversation at
      // rest.
      if (active_turn?.turn_id !== param('turnId')) throw conflict('This turn has ended already')
      // The schema knows every effort there is, while a deployment may offer fewer of them.
      if (!settings.reasoningEfforts.includes(body.reasoning_effort)) {
        throw invalid('reasoning_effort', 'This deployment does not offer it')
      }
      return { turn_id: active_turn.turn_id, ...body }
    },
  )
  signedIn.get(
    '/chat-reasoning-capabilities',
    { query: z.strictObject({ conversation_id: z.string().optional() }) },
    ({ query, user }) => {
      // Looked up only for its check on the caller; the answer is the same for every conversation.
      if (query.conversation_id) chats.conversation(query.conversation_id, user)
      return { allowed_efforts: settings.reasoningEfforts }
    },
  )
}
