/*
 * Estimates each person's token usage from the words in the assistant messages of their
 * conversations. Nothing is stored: every request counts again, so the figures follow the
 * conversations as they are now.
 */
import { z } from 'zod'
import { DAY, isoTime } from '../../clock.ts'
import type { Person } from '../../data/people.ts'
import type { Routes } from '../../http/routes.ts'
import type { World } from '../../world.ts'

/** What reading, thinking and answering cost for each word of an answer, roughly. */
const TOKENS_PER_WORD = { input_tokens: 60, output_tokens: 2 }

/**
 * The pattern lets through digits followed by `d` only, so the handler can read the number without
 * a further check.
 */
const report = z.strictObject({
  period: z
    .string()
    .regex(/^\d+d$/, 'Expected a number of days such as 30d')
    .optional(),
  user_id: z.string().optional(),
  sort_by: z.enum(['input_tokens', 'output_tokens', 'total_tokens', 'email']).optional(),
  sort_order: z.enum(['asc', 'desc']).optional(),
})

/** What each person's conversations used of the AI models. */
export function tokenUsageRoutes({ holding }: Routes, { clock, data }: World) {
  const managers = holding('view_usage')
  function usageOf({ id, email, full_name }: Person, since: string) {
    const words = data.chats.conversations
      .filter(({ user_id }) => user_id === id)
      .flatMap(({ messages }) => messages)
      .filter(({ created_at, role }) => role === 'assistant' && created_at >= since)
      .reduce((sum, { content }) => sum + content.split(/\s+/).length, 0)
    // An answer of 100 words counts as 6000 input and 200 output tokens, 6200 in total.
    const input_tokens = words * TOKENS_PER_WORD.input_tokens
    const output_tokens = words * TOKENS_PER_WORD.output_tokens
    const total_tokens = input_tokens + output_tokens
    return { user_id: id, email, full_name, input_tokens, output_tokens, total_tokens }
  }

  managers.get('/admin/token-usage', { query: report }, ({ query }) => {
    const { period = '30d', sort_by = 'total_tokens', sort_order = 'desc', user_id } = query
    // `parseInt` stops at the `d`, so `30d` reaches back 30 times 24 hours from this moment, not
    // to the start of a day.
    const since = isoTime(clock.now() - Number.parseInt(period, 10) * DAY)
    const direction = sort_order === 'asc' ? 1 : -1
    // Without a `user_id` each person is compared with their own id and stays in. An unknown id
    // gives an empty list, and people without any answers appear with zeros.
    const users = data.people
      .filter(({ id }) => (user_id ?? id) === id)
      .map((person) => usageOf(person, since))
      .sort((one, other) => (one[sort_by] > other[sort_by] ? direction : -direction))
    return { period, users }
  })
}
