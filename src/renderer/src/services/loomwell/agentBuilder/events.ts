import { isUuid } from '@shared/ids/uuid'
import {
  byMember,
  exactly,
  flag,
  listOf,
  nullable,
  oneOf,
  text,
  textOfLength,
  where,
  wholeNumber,
  type Check,
  type Checked,
} from '@shared/json/checks'
import { utf8Length } from '@shared/text/utf8'
import { safeChange } from './draftChanges'

export const BUILDER_TOOL_OPERATIONS = [
  'list_agents',
  'read_agent',
  'update_agent',
  'validate_agent',
  'discard_agent',
  'list_model_catalogue',
  'list_capability_catalogue',
  'list_mcp_catalogue',
  'list_space_catalogue',
] as const

const MAX_CHUNK = 4096

export const isDateTime = (value: unknown): value is string =>
  text(value) && !Number.isNaN(Date.parse(value))

const longText = textOfLength(0, 16_000)
const longFilledText = textOfLength(1, 16_000)
const notBlank = (max = 16_000) => where(textOfLength(1, max), (value) => value.trim() !== '')
const draftVersion = wholeNumber(1, 1_000_000)

const event = <const Type extends string, Job, Payload>(
  type: Type,
  job_id: Check<Job>,
  payload: Check<Payload>,
) =>
  exactly({
    v: oneOf([2]),
    id: isUuid,
    chat_id: isUuid,
    job_id,
    seq: wholeNumber(0, 10_000_000),
    type: oneOf([type]),
    at: isDateTime,
    payload,
  })

const anyJob = nullable(isUuid)

const types = {
  user_message: event('user_message', anyJob, exactly({ message_id: isUuid, text: longText })),
  job_status: event(
    'job_status',
    anyJob,
    exactly({
      status: oneOf(['queued', 'running', 'stop_requested', 'stopped', 'succeeded', 'failed']),
      invocation: oneOf(['user', 'repair']),
      parent_job_id: nullable(isUuid),
      terminal_at: nullable(isDateTime),
    }),
  ),
  assistant_chunk: event(
    'assistant_chunk',
    isUuid,
    exactly({
      segment_id: longFilledText,
      index: wholeNumber(0, 100_000),
      text: where(textOfLength(1, MAX_CHUNK), (chunk) => utf8Length(chunk) <= MAX_CHUNK),
    }),
  ),
  assistant_segment: event(
    'assistant_segment',
    isUuid,
    exactly({
      segment_id: longFilledText,
      kind: oneOf(['preamble', 'final']),
      state: oneOf(['completed']),
    }),
  ),
  tool_activity: event(
    'tool_activity',
    isUuid,
    exactly({
      call_id: longFilledText,
      operation: oneOf(BUILDER_TOOL_OPERATIONS),
      state: oneOf(['started', 'completed', 'failed']),
      subject: nullable(longFilledText),
      code: nullable(longFilledText),
      summary: nullable(longText),
      resolves: flag,
    }),
  ),
  draft_diff: event(
    'draft_diff',
    anyJob,
    exactly({
      change_set_id: isUuid,
      selector: notBlank(),
      draft_version: draftVersion,
      operation: oneOf(['create', 'edit', 'discard']),
      changes: listOf(safeChange, 64),
    }),
  ),
  validation: event(
    'validation',
    anyJob,
    exactly({
      selector: notBlank(),
      draft_version: draftVersion,
      valid: flag,
      errors: listOf(exactly({ code: notBlank(), message: notBlank(2000) }), 32),
    }),
  ),
  commit_activity: event(
    'commit_activity',
    anyJob,
    exactly({
      commit_id: isUuid,
      selector: notBlank(),
      draft_version: draftVersion,
      state: oneOf(['requested', 'running', 'blocked', 'succeeded', 'failed']),
      code: nullable(longFilledText),
      revision_id: nullable(isUuid),
      group_id: nullable(isUuid),
    }),
  ),
  repair_status: event(
    'repair_status',
    anyJob,
    exactly({
      commit_id: isUuid,
      state: oneOf([
        'queued',
        'running',
        'delayed',
        'not_enqueued',
        'succeeded',
        'failed',
        'stopped',
      ]),
      job_id: isUuid,
      reason: nullable(longText),
    }),
  ),
  chat_status: event(
    'chat_status',
    anyJob,
    exactly({ status: oneOf(['active', 'archived']), reason: nullable(longText) }),
  ),
  error: event(
    'error',
    anyJob,
    exactly({ code: notBlank(128), message: notBlank(2000), retryable: flag }),
  ),
}

/** One numbered step of a builder chat. */
export const isBuilderEvent = byMember('type', types)
export type BuilderV2Event = Checked<typeof isBuilderEvent>

export const parseBuilderV2Event = (value: unknown): BuilderV2Event | null =>
  isBuilderEvent(value) ? value : null
