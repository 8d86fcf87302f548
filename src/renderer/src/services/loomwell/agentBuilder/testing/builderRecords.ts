/*
 * Makes a chat, an event and a history message whose defaults a test can override. The changes are
 * spread last, so they win over any default, including a member set to null.
 */
import type { JsonRecord } from '@shared/json/records'

/** Sound records of a builder chat, for tests to bend. */
export const CHAT = 'aaaaaaaa-0000-7000-8000-000000000000'
const JOB = 'bbbbbbbb-0000-7000-8000-000000000000'
const TIME = '2026-01-05T09:00:00Z'

export const chat = (changes: JsonRecord = {}): JsonRecord => ({
  chat_id: CHAT,
  owner_id: 'user-1',
  title: 'Invoice clerk',
  status: 'active',
  profile: 'agent_builder',
  created_at: TIME,
  updated_at: TIME,
  last_message_seq: 1,
  last_event_seq: 3,
  ...changes,
})

/**
 * The default job lets types that require one pass as well; a test for a missing job passes
 * `job_id: null` in `changes`.
 */
export const builderEvent = (
  seq: number,
  type = 'user_message',
  payload: JsonRecord = { message_id: CHAT, text: 'Add web search' },
  changes: JsonRecord = {},
): JsonRecord => ({
  v: 2,
  id: CHAT,
  chat_id: CHAT,
  job_id: JOB,
  seq,
  type,
  at: TIME,
  payload,
  ...changes,
})

export const historyMessage = (changes: JsonRecord = {}): JsonRecord => ({
  message_id: 'm1',
  chat_id: CHAT,
  sequence: 1,
  role: 'user',
  content: 'Add web search',
  created_at: TIME,
  ...changes,
})
