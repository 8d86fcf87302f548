/*
 * Pins how a status and a raw body become one failure: its code, message, detail and whether the
 * message is the raw answer. The tables cover JSON from the deployment first, then pages and plain
 * text that something on the way sent instead. The last test covers the prefixed message built
 * from such a failure.
 */
import { expect, it } from 'vitest'
import { parseLoomwellFailure, prefixedFailureMessage } from './failure'

const issues = { issues: [{ code: 'no_start' }] }
const STRAY_PAGE = { reason: 'stray_page' }
/**
 * The number and the entry without a message are skipped, the third loses its 'Value error, '
 * prefix and outer blank, and 'x' is never reached.
 */
const invalid = [7, { loc: ['body'] }, { msg: 'Value error, Title is required ' }, { msg: 'x' }]

// Columns after the label are status, body, code, message, detail and verbatim. The rows also fix
// precedence: workflow issues override the body's own code and message, a given code beats the one
// guessed from a space's name, and a replay gap keeps the whole body as its detail.
it.each([
  ['an empty body', 404, '', 'not_found', 'Loomwell request failed', undefined, true],
  [
    'the page of a gateway',
    502,
    '<html><h1>Bad gateway</h1></html>',
    'backend_error',
    'The deployment is not available just now (502). Try again in a moment.',
    STRAY_PAGE,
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
  // Text is passed raw, so the gateway's page stays unparsable as JSON; other bodies are
  // serialised first.
  const text = typeof body === 'string' ? body : JSON.stringify(body)
  // `toEqual` ignores undefined members, so a row with undefined detail also fits a failure
  // without that member.
  expect(parseLoomwellFailure(status, text)).toEqual({ code, message, status, detail, verbatim })
})

it('takes the page of a proxy that wants people to sign in for no answer of the deployment', () => {
  const page = '\n<!doctype html><title>Company sign-in</title>'
  for (const status of [401, 403, 407]) {
    // Status 0 says that the request never reached the deployment. 403 is also among the gateway
    // refusals, so the sign-in check has to win over the change to 503.
    const unheard = { code: 'backend_error', status: 0, detail: STRAY_PAGE }
    expect(parseLoomwellFailure(status, page)).toMatchObject(unheard)
  }
})

// None of these bodies is JSON, so the parser starts again with status 503, which is in neither
// special list and so ends there.
it.each([
  [403, 'Forbidden'],
  [404, '404 page not found\n'],
  [404, '<h1>404 Not Found</h1>'],
  [405, '<h1>405 Not Allowed</h1>'],
  [501, '<h1>501 Not Implemented</h1>'],
])(
  'takes nothing for forbidden, gone or missing because a gateway answers %d for now',
  (status, text) => {
    expect(parseLoomwellFailure(status, text)).toMatchObject({ code: 'backend_error', status: 503 })
  },
)

it('puts the code before a message that the deployment worded', () => {
  const failure = { code: 'not_found', message: 'Gone', status: 404 }
  expect(prefixedFailureMessage({ ...failure, verbatim: false })).toBe('not_found: Gone')
  // A verbatim message is the raw answer, so no code is put before it.
  expect(prefixedFailureMessage({ ...failure, verbatim: true })).toBe('Gone')
})
