import { expect, it } from 'vitest'
import { parseLoomwellFailure, prefixedFailureMessage } from './failure'

const issues = { issues: [{ code: 'no_start' }] }
const invalid = [7, { loc: ['body'] }, { msg: 'Value error, Title is required ' }, { msg: 'x' }]

it.each([
  ['an empty body', 404, '', 'not_found', 'Loomwell request failed', undefined, true],
  [
    'the page of a gateway',
    502,
    '<html><h1>Bad gateway</h1></html>',
    'backend_error',
    'The deployment is not available just now (502). Try again in a moment.',
    undefined,
    false,
  ],
  [
    'the page of a proxy that wants another sign-in',
    401,
    '\n<!doctype html><title>Company sign-in</title>',
    'backend_error',
    'The deployment asks for a new sign-in (401).',
    { reason: 'stray_page' },
    false,
  ],
  ['a list', 400, [1], 'validation_failed', '[1]', undefined, true],
  ['a message', 403, { message: ' No ' }, 'unauthorized', 'No', undefined, false],
  [
    'a nested error',
    500,
    { message: ' ', error: { code: 'busy', message: 'Wait' } },
    'busy',
    'Wait',
    undefined,
    false,
  ],
  [
    'a detail record',
    409,
    { detail: { code: 'active_runs', message: 'Runs', runs: [1] } },
    'active_runs',
    'Runs',
    { code: 'active_runs', message: 'Runs', runs: [1] },
    false,
  ],
  [
    'details before detail',
    400,
    { detail: 'Bad', details: { a: 1 } },
    'validation_failed',
    'Bad',
    { a: 1 },
    false,
  ],
  [
    'a validation list',
    422,
    { detail: invalid },
    'validation_failed',
    'Title is required',
    invalid,
    false,
  ],
  [
    'a validation context',
    422,
    { detail: [{ ctx: { error: 'Too long' }, msg: 'm' }] },
    'validation_failed',
    'Too long',
    [{ ctx: { error: 'Too long' }, msg: 'm' }],
    false,
  ],
  [
    'workflow issues',
    422,
    { message: 'm', code: 'c', detail: issues },
    'validation_failed',
    'Fix the workflow issues before saving or activating.',
    issues,
    false,
  ],
  [
    'a taken space name',
    409,
    { detail: 'A Space named "Legal" exists' },
    'space_conflict',
    'A Space named "Legal" exists',
    'A Space named "Legal" exists',
    false,
  ],
  [
    'a taken space name with a code',
    409,
    { code: 'other', message: 'A Space named x' },
    'other',
    'A Space named x',
    undefined,
    false,
  ],
  [
    'a replay gap',
    409,
    { code: 'replay_resync_required', message: 'm', detail: 1 },
    'replay_resync_required',
    'm',
    { code: 'replay_resync_required', message: 'm', detail: 1 },
    false,
  ],
  ['a record without a message', 409, { code: 'odd' }, 'odd', '{"code":"odd"}', undefined, true],
])('reads %s', (_, status, body, code, message, detail, verbatim) => {
  const text = typeof body === 'string' ? body : JSON.stringify(body)
  expect(parseLoomwellFailure(status, text)).toEqual({ code, message, status, detail, verbatim })
})

it('puts the code before a message that the deployment worded', () => {
  const failure = { code: 'not_found', message: 'Gone', status: 404 }
  expect(prefixedFailureMessage({ ...failure, verbatim: false })).toBe('not_found: Gone')
  expect(prefixedFailureMessage({ ...failure, verbatim: true })).toBe('Gone')
})
