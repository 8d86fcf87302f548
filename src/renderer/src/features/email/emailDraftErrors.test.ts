/*
 * Checks which wording a failure gets, depending on its status, its code and the fallback passed
 * in.
 */
import { expect, it } from 'vitest'
import { LoomwellHttpError } from '@renderer/services/loomwell/transport'
import { describeEmailDraftError } from './emailDraftErrors'

// The first two rows share a code and differ in status: 401 takes precedence over the conflict. A
// 500 without a code gets the fallback.
it.each([
  [
    new LoomwellHttpError('draft_revision_conflict: Changed', 'draft_revision_conflict', 401),
    'Email draft access expired. Sign in again, then reopen the composer.',
  ],
  [
    new LoomwellHttpError('draft_revision_conflict: Changed', 'draft_revision_conflict', 409),
    'This draft changed elsewhere. Reload the composer before continuing.',
  ],
  [new LoomwellHttpError('', undefined, 500), 'Failed to send email.'],
  [
    new TypeError('Failed to fetch'),
    'Loomwell could not reach the email draft service. Check your connection and try again.',
  ],
])('words %s for people', (failure, wording) => {
  expect(describeEmailDraftError(failure, 'Failed to send email.')).toBe(wording)
})
