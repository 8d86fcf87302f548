/*
 * Checks the two judgements on a failure: which sentence a raw text becomes, and whether a failure
 * concerns only a sub-agent. Both work through tables of inputs, and some inputs fit more than one
 * rule, which pins the order of the rules.
 */
import { expect, it } from 'vitest'
import * as wording from './chatFailure'
import { friendlyChatError, isRecoverableDelegationFailure } from './chatFailure'

// The `litellm.BadRequestError` row fits the context, provider and SDK patterns alike and has to
// get the first. `FileNotFoundError` has to pass through: no word boundary stands before its
// `NotFoundError`.
it.each([
  [undefined, wording.chatAiServerErrorMessage],
  [' \n ', wording.chatAiServerErrorMessage],
  ['litellm said\nTraceback (most recent call last):\n  File', wording.internalErrorMessage],
  ['(psycopg2.errors.UniqueViolation) duplicate key', wording.internalErrorMessage],
  ['Recovered stale running chat turn', wording.interruptedTurnErrorMessage],
  [
    'litellm.BadRequestError: this model has a maximum context length of 8192',
    wording.contextLengthErrorMessage,
  ],
  ['litellm fallback failed: idle timeout', wording.upstreamTimeoutMessage],
  ['{"error_type": "timeout_error"}', wording.upstreamTimeoutMessage],
  ['Provider Returned Error', wording.upstreamErrorMessage],
  ['Upstream is busy: rate limited', wording.upstreamErrorMessage],
  ['response.failed', wording.chatAiServerErrorMessage],
  ['Invalid API key', wording.providerUnavailableMessage],
  ['openai.RateLimitError', wording.upstreamErrorMessage],
  [' FileNotFoundError: notes.md ', 'FileNotFoundError: notes.md'],
])('words %j as %j', (raw, shown) => {
  expect(friendlyChatError(raw)).toBe(shown)
})

it('leaves a failure that is already worded as it is', () => {
  const texts = Object.values(wording).filter((member) => typeof member === 'string')
  // The count makes a newly exported message fail here until it is counted in, and shows that the
  // filter has not come out empty.
  expect(texts).toHaveLength(8)
  for (const text of texts) expect(friendlyChatError(text)).toBe(text)
})

// 'disk full' is recoverable but names no delegation tool, and 'launch_subagent started' names one
// but reports no failure, so both are false.
it.each([
  [{ recoverable: false, message: 'wait_for_subagent was rejected' }, true],
  [{ recoverable: true, tool: 'launch_subagent' }, true],
  [{ recoverable: true, message: 'disk full' }, false],
  ['launch_subagent started', false],
  ['{"recoverable": true, "tool": "launchAgentRun"}', true],
  [Object.assign(new Error('No room'), { code: 'subagent_wait' }), true],
  [
    Object.assign(new Error('No room'), { detail: { tool: 'launch_subagents', why: 'detached' } }),
    true,
  ],
  [new Error('The request failed'), false],
])('knows whether a turn outlives %j', (failure, recoverable) => {
  expect(isRecoverableDelegationFailure(failure)).toBe(recoverable)
})
