/*
 * Defines what a sound event of an agent run is and what a sound page of them is. One check per
 * kind is built from a common envelope, and the `kind` member selects it. A page must first have
 * the right shape, and then its numbers must agree with its events. Timestamps are brought into
 * canonical form only after both checks have passed.
 */
import { isOperationId } from '@shared/ids/operationId'
import { isRfc4122Uuid } from '@shared/ids/uuid'
import {
  byMember,
  exactly,
  filledText,
  flag,
  listOf,
  nullable,
  oneOf,
  where,
  wholeNumber,
  type Check,
  type Checked,
} from '@shared/json/checks'
import { utf8Length } from '@shared/text/utf8'
import { artifactHandle, resultArtifact, runStatus } from './runRecords'
import { canonicalizeTimestamps, isTimestamp } from './timestamps'

const RUN_APPROVAL_STATES = ['pending', 'allowed', 'denied', 'superseded', 'expired'] as const

const RUN_ERROR_CODES = [
  'provider_error',
  'validation_error',
  'authorization_error',
  'approval_denied',
  'cancelled',
  'timed_out',
  'internal_error',
  'external_uncertain',
] as const

/**
 * Counted in UTF-8 bytes, so a text of 40,000 "é" is too long at 80,000 bytes.
 */
const MAX_REASONING_BYTES = 65_536
const SEARCH_TOOLS: ReadonlySet<string> = new Set(['web_search', 'searchDocuments'])

/** What an agent does. Searches alone may say how far they are, and then name their operation. */
const activityData = where(
  exactly(
    { tool: filledText, group: nullable(filledText) },
    {
      artifact: nullable(artifactHandle),
      state: oneOf(['running', 'succeeded', 'failed']),
      operation_id: isOperationId,
    },
  ),
  ({ tool, state, operation_id }) =>
    (state === undefined) === (operation_id === undefined) &&
    (state === undefined || SEARCH_TOOLS.has(tool)),
)

/**
 * Unlike the builder events, these refuse any member beyond the ones listed.
 */
const event = <const Kind extends string, Data>(kind: Kind, data: Check<Data>) =>
  exactly({
    id: isRfc4122Uuid,
    run_id: isRfc4122Uuid,
    event_seq: wholeNumber(1),
    kind: oneOf([kind]),
    data,
    created_at: isTimestamp,
  })

/**
 * The keys must equal the kinds given to `event`, because byMember finds the check by that key. An
 * attempt_reset starts at 2, since the first attempt has nothing before it to reset.
 */
const kinds = {
  status: event('status', exactly({ status: runStatus })),
  activity: event('activity', activityData),
  artifact: event('artifact', exactly({ artifact: artifactHandle })),
  output_delta: event('output_delta', exactly({ delta: filledText, output_seq: wholeNumber(1) })),
  approval: event(
    'approval',
    exactly({
      approval_id: isRfc4122Uuid,
      tool_call_id: filledText,
      action_hash: filledText,
      policy_generation: wholeNumber(),
      state: oneOf(RUN_APPROVAL_STATES),
      message: filledText,
    }),
  ),
  steering: event('steering', exactly({ message: filledText })),
  result: event(
    'result',
    exactly({ final_response: filledText }, { artifacts: listOf(resultArtifact) }),
  ),
  error: event(
    'error',
    exactly({ code: oneOf(RUN_ERROR_CODES), message: filledText, retryable: flag }),
  ),
  reasoning_summary: event(
    'reasoning_summary',
    exactly({
      text: where(filledText, (text) => utf8Length(text) <= MAX_REASONING_BYTES),
      attempt: wholeNumber(1),
    }),
  ),
  attempt_reset: event(
    'attempt_reset',
    exactly({ attempt: wholeNumber(2), reason: oneOf(['steering', 'provider_recovery']) }),
  ),
}

/** One event of a run. The events of a run are numbered 1, 2, 3 … without gaps. */
export const isAgentRunEvent = byMember('kind', kinds)
export type AgentRunEvent = Checked<typeof isAgentRunEvent>

/**
 * Serves as the ceiling of the page check and as the limit the client asks for by default, so the
 * two move together.
 */
export const MAX_PAGE_EVENTS = 1000

/**
 * Checks the shape alone; isEventPage compares the numbers with one another.
 */
const page = exactly({
  run_id: isRfc4122Uuid,
  after_seq: wholeNumber(),
  high_water: wholeNumber(),
  items: listOf(isAgentRunEvent, MAX_PAGE_EVENTS),
  next_after_seq: wholeNumber(),
  has_more: flag,
})
export type AgentRunEventPage = Checked<typeof page>

/** The events after `after_seq`, in order; the last page alone reaches `high_water`. */
const isEventPage = where(page, ({ items, ...rest }) => {
  // With after_seq 3, four items and high_water 10, `last` is 7: the items must be numbered 4 to
  // 7, next_after_seq must be 7 and has_more true. With high_water 7 the same page would be the
  // last one, and has_more false. An empty page is sound only if high_water equals after_seq, so a
  // reader is never told to go on from a page that brought nothing.
  const last = rest.after_seq + items.length
  return (
    last <= rest.high_water &&
    (items.length > 0 || rest.high_water === rest.after_seq) &&
    items.every(
      (item, index) => item.run_id === rest.run_id && item.event_seq === rest.after_seq + index + 1,
    ) &&
    rest.next_after_seq === last &&
    rest.has_more === last < rest.high_water
  )
})

export const parseWireRestPage = (value: unknown): AgentRunEventPage | null =>
  isEventPage(value) ? canonicalizeTimestamps(value) : null
