import {
  anything,
  exactly,
  having,
  integer,
  isTime,
  oneOf,
  text,
  type Checked,
} from '@shared/json/checks'

/** A chat in which the builder reads and edits agent drafts. Further members pass through. */
export const isBuilderChat = having({
  chat_id: text,
  owner_id: text,
  title: text,
  status: text,
  profile: oneOf(['agent_builder']),
  created_at: text,
  updated_at: text,
  last_message_seq: integer,
  last_event_seq: integer,
})
export type BuilderChat = Checked<typeof isBuilderChat>

const isStoredMessage = exactly(
  {
    message_id: text,
    chat_id: text,
    sequence: integer,
    role: oneOf(['user', 'builder', 'tool']),
    content: text,
    created_at: isTime,
  },
  { tool_name: anything, tool_data: anything },
)

export type BuilderHistoryMessage = Checked<typeof isStoredMessage> & {
  tool_name: null
  tool_data: null
}

/** What a tool said stays on the deployment: a message keeps its place, its tool data goes. */
export const sanitizeLegacyMessage = (value: unknown): BuilderHistoryMessage | null =>
  isStoredMessage(value) ? { ...value, tool_name: null, tool_data: null } : null
