/*
 * Decides which values count as events of a builder chat, and gives the rest a reduced form that
 * keeps their number. One check per event type is built from a common envelope, and the `type`
 * member picks the check to run. parseBuilderV2Event answers null when that check fails.
 * readBuilderEvent takes a value already known to have a chat and a number, and falls back to an
 * "unknown" event, so that callers who count numbers see no gap.
 */
import { isUuid } from '@shared/ids/uuid'
import {
  byMember,
  flag,
  having,
  isTime,
  listOf,
  nullable,
  oneOf,
  textOfLength,
  where,
  wholeNumber,
  type Check,
  type Checked,
} from '@shared/json/checks'
import { utf8Length } from '@shared/text/utf8'
import { safeChange } from './draftChanges'

/**
 * Bounds both the characters and the UTF-8 bytes of a chunk; the byte count is the stricter one as
 * soon as a character lies outside ASCII.
 */
const MAX_CHUNK = 4096
/**
 * Shared by the full check and by isNumberedEvent. A higher number therefore fails both, and
 * cannot even become an "unknown" event.
 */
const MAX_SEQ = 10_000_000

const longText = textOfLength(0, 16_000)
const longFilledText = textOfLength(1, 16_000)
/**
 * The length alone would admit a single space; trimming it leaves nothing, so it is refused.
 */
const notBlank = (max = 16_000) => where(textOfLength(1, max), (value) => value.trim() !== '')
const draftVersion = wholeNumber(1, 1_000_000)

/**
 * Builds the check for one type. `job_id` is a parameter because streamed output and tool activity
 * must name their job, while the other types may carry null. Members beyond these are tolerated.
 */
const event = <const Type extends string, Job, Payload>(
  type: Type,
  job_id: Check<Job>,
  payload: Check<Payload>,
) =>
  having({
    v: oneOf([2]),
    id: isUuid,
    chat_id: isUuid,
    job_id,
    seq: wholeNumber(0, MAX_SEQ),
    type: oneOf([type]),
    at: isTime,
    payload,
  })

const anyJob = nullable(isUuid)

/**
 * Newer deployments may say more than this, and use other words. What is only shown is taken as it comes.
 */
const types = {
  user_message: event('user_message', anyJob, having({ message_id: isUuid, text: longText })),
  job_status: event(
    'job_status',
    anyJob,
    having({
      /** The job goes on while it is "queued", "running" or "stop_requested". */
      status: longFilledText,
      invocation: longFilledText,
      parent_job_id: nullable(isUuid),
      terminal_at: nullable(isTime),
    }),
  ),
  assistant_chunk: event(
    'assistant_chunk',
    isUuid,
    having({
      segment_id: longFilledText,
      index: wholeNumber(0, 100_000),
      text: where(textOfLength(1, MAX_CHUNK), (chunk) => utf8Length(chunk) <= MAX_CHUNK),
    }),
  ),
  assistant_segment: event(
    'assistant_segment',
    isUuid,
    having({
      segment_id: longFilledText,
      kind: longFilledText,
      state: longFilledText,
    }),
  ),
  tool_activity: event(
    'tool_activity',
    isUuid,
    having({
      call_id: longFilledText,
      operation: longFilledText,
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
    having({
      change_set_id: isUuid,
      selector: notBlank(),
      draft_version: draftVersion,
      operation: longFilledText,
      changes: listOf(safeChange, 64),
    }),
  ),
  validation: event(
    'validation',
    anyJob,
    having({
      selector: notBlank(),
      draft_version: draftVersion,
      valid: flag,
      errors: listOf(having({ code: notBlank(), message: notBlank(2000) }), 32),
    }),
  ),
  commit_activity: event(
    'commit_activity',
    anyJob,
    having({
      commit_id: isUuid,
      selector: notBlank(),
      draft_version: draftVersion,
      state: longFilledText,
      code: nullable(longFilledText),
      revision_id: nullable(isUuid),
      group_id: nullable(isUuid),
    }),
  ),
  repair_status: event(
    'repair_status',
    anyJob,
    having({
      commit_id: isUuid,
      state: longFilledText,
      job_id: isUuid,
      reason: nullable(longText),
    }),
  ),
  chat_status: event(
    'chat_status',
    anyJob,
    having({ status: oneOf(['active', 'archived']), reason: nullable(longText) }),
  ),
  error: event(
    'error',
    anyJob,
    having({ code: notBlank(128), message: notBlank(2000), retryable: flag }),
  ),
}

/**
 * The keys of `types` must equal the `type` given to `event`, since the key found by that member
 * selects the check.
 */
const isKnownEvent = byMember('type', types)

export const isNumberedEvent = having({ chat_id: isUuid, seq: wholeNumber(0, MAX_SEQ) })

/** What only newer versions of this program understand. Its number counts all the same. */
interface UnknownEvent extends Checked<typeof isNumberedEvent> {
  type: 'unknown'
}

/** One numbered step of a builder chat. */
export type BuilderV2Event = Checked<typeof isKnownEvent> | UnknownEvent

/** Null for what this program does not know. */
export const parseBuilderV2Event = (value: unknown): Checked<typeof isKnownEvent> | null =>
  isKnownEvent(value) ? value : null

/**
 * A known type with an unsound payload ends up here as well: a chunk numbered 7 with empty text
 * becomes an "unknown" event numbered 7.
 */
export const readBuilderEvent = (value: Checked<typeof isNumberedEvent>): BuilderV2Event =>
  parseBuilderV2Event(value) ?? { type: 'unknown', chat_id: value.chat_id, seq: value.seq }
