import { isRecord, parseJson, textOf } from '@shared/json/records'
import { LoomwellProtocolError } from '@shared/loomwellProtocol'
import {
  failureMessage,
  formatLoomwellError,
  isUnreachable,
  LoomwellHttpError,
  SERVER_UNREACHABLE_MESSAGE,
} from '@renderer/services/loomwell/transport'

/** A failure that was worded for people where it was noticed. */
export class SignInError extends Error {
  override readonly name = 'SignInError'
}

const UNREACHABLE =
  /^failed to fetch$|networkerror|loomwell health check failed|error sending request for url/i

/** The server's own words in a text that holds them as JSON, as a whole or after some other words. */
function extractApiErrorDetail(rawMessage: string): string | null {
  const text = rawMessage.trim()
  const start = text.indexOf('{')
  return detailIn(text) ?? (start > 0 ? detailIn(text.slice(start)) : null)
}

function detailIn(text: string): string | null {
  const answer = parseJson(text)
  if (!isRecord(answer)) return null
  return textOf(answer.detail)?.trim() || textOf(answer.message)?.trim() || null
}

/** The line for a failed sign-in, registration or reset; `fallback` stands in for what is not for people. */
export function formatAuthUiError(caught: unknown, fallback: string): string {
  if (caught instanceof SignInError || caught instanceof LoomwellProtocolError) {
    return caught.message
  }
  // What ended in the browser, or never left this computer, is no error of the server.
  const isAnswer = caught instanceof LoomwellHttpError && caught.httpStatus > 0
  const raw = (isAnswer ? formatLoomwellError(caught) : failureMessage(caught, fallback)).trim()
  const clean = extractApiErrorDetail(raw) ?? raw
  if (UNREACHABLE.test(clean)) return SERVER_UNREACHABLE_MESSAGE
  if (/invalid email or password/i.test(clean)) return 'Invalid email or password.'
  return !clean || /^[{[]/.test(clean) ? fallback : clean
}

/**
 * The line for a failed registration. What the server says could tell strangers who has an account, so people read
 * `refusal` instead; but they need not look for a mistake of theirs while nothing answers.
 */
export function formatRegistrationError(caught: unknown, refusal: string): string {
  if (caught instanceof SignInError) return caught.message
  return isUnreachable(caught) ? SERVER_UNREACHABLE_MESSAGE : refusal
}

/** The line for an address where no deployment answered; what else answered there is never shown. */
export function formatDeploymentConnectionError(caught: unknown): string {
  const status = isRecord(caught) ? caught.status : undefined
  return typeof status === 'number' && status >= 100 && status <= 599
    ? `Server returned an error (${status}). Check the URL and try again.`
    : 'Server could not be found or reached. Check the URL and try again.'
}
