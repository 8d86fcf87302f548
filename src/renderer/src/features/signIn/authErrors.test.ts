/*
 * Runs the three wording functions over tables of failures and expected lines, so a change to
 * their patterns or to the order of their checks shows up as a changed line.
 */
import { expect, it } from 'vitest'
import { LoomwellHttpError } from '@renderer/services/loomwell/transport'
import {
  formatAuthUiError,
  formatDeploymentConnectionError,
  formatRegistrationError,
  SignInError,
} from './authErrors'

// The second row finds its JSON from the first brace on and trims the detail. In the third, the
// detail itself starts with a bracket, so the fallback replaces it.
it.each([
  [new LoomwellHttpError('unauthorized: Invalid EMAIL or password'), 'Invalid email or password.'],
  [new LoomwellHttpError('Proxy says {"detail": " Try later "}'), 'Try later'],
  [new LoomwellHttpError('Refused {"detail": "[1, 2]"}'), 'the fallback'],
  [new TypeError('Failed to fetch'), 'Server could not be reached'],
  [new LoomwellHttpError('not_found: Gone', 'not_found', 404), 'Server Error: Gone'],
  [new LoomwellHttpError('backend_error: Timed out.', 'backend_error'), 'Timed out.'],
])('words %j as %j', (failure, line) => {
  expect(formatAuthUiError(failure, 'the fallback')).toBe(line)
})

// A status from 100 to 599 is named; without one, both kinds of failure read the same.
it.each([
  [new LoomwellHttpError('<html>', undefined, 502), 'Server returned an error (502).'],
  [new LoomwellHttpError('No answer'), 'Server could not be found or reached.'],
  [new TypeError('Failed to fetch'), 'Server could not be found or reached.'],
])('names the status, never the answer, of %j', (failure, line) => {
  expect(formatDeploymentConnectionError(failure)).toBe(`${line} Check the URL and try again.`)
})

// The 409 carries a name, which must not reach the screen.
it.each([
  [new LoomwellHttpError('conflict: Maria has an account', 'conflict', 409), 'the refusal'],
  [new TypeError('Failed to fetch'), 'Server could not be reached'],
  [new SignInError('Allow pop-ups'), 'Allow pop-ups'],
])('blames the details of a newcomer only when the server refused them: %j', (failure, line) => {
  expect(formatRegistrationError(failure, 'the refusal')).toBe(line)
})
