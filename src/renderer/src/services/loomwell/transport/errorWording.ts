import { isRecord, parseJson, recordOf, textOf } from '@shared/json/records'
import { isNetworkSignIn, wordStatus } from '@shared/loomwellProtocol'
import { isRefusal } from './errors'

const SERVER_ERROR_LABEL = 'Server Error'
export const SERVER_UNREACHABLE_MESSAGE = 'Server could not be reached'
const NETWORK_SIGN_IN_MESSAGE = `${SERVER_UNREACHABLE_MESSAGE}: a sign-in page of your network or a proxy answered instead`

/** What either process says when no deployment answered, or when its answer broke off. */
const UNREACHABLE =
  /^network error$|loomwell health check failed|error sending request for url|request timed out|no answer came in time|failed to fetch|fetch failed|networkerror|connection refused|econn(refused|reset|aborted)|enotfound|eai_again|etimedout|e(net|host)unreach|epipe|socket hang up|^load failed$/i

/** What the program's own parts say of a broken connection or an odd answer tells people nothing. */
const PLAIN_MESSAGES: readonly [RegExp, string][] = [
  [
    /^(chat (command|stream|websocket)|realtime|builder websocket|agent run websocket)\b.*\b(failed|timed out|closed|validation|did not match)\b/i,
    'The connection to Loomwell was lost.',
  ],
  [
    /^(loomwell returned malformed json|loomwell request failed: the answer is not json|malformed |invalid agent run |builder v2 replay|workflow run trace)/i,
    'The answer of the server could not be read.',
  ],
  [/^direct upload to object storage failed/i, 'The file could not be uploaded.'],
]
const plainMessage = (message: string) =>
  PLAIN_MESSAGES.find(([pattern]) => pattern.test(message))?.[1]

/** Whether no deployment answered: what was sent may be sent again under its key. */
export const isUnreachable = (failure: unknown): boolean =>
  isNetworkSignIn(failure) ||
  UNREACHABLE.test(textOf(isRecord(failure) ? failure.message : undefined) ?? '')

export const withServerErrorLabel = (detail: string): string => `${SERVER_ERROR_LABEL}: ${detail}`

/** The one line that people read about a failure, whatever was caught. */
export function formatLoomwellError(error: unknown): string {
  if (typeof error === 'string') return withServerErrorLabel(error)
  if (isNetworkSignIn(error)) return NETWORK_SIGN_IN_MESSAGE
  const { message, code } = recordOf(error)
  if (typeof message !== 'string' || !message) return SERVER_ERROR_LABEL
  if (UNREACHABLE.test(message)) return SERVER_UNREACHABLE_MESSAGE
  const wording = ownWords(error)
  const plain = plainMessage(wording)
  if (plain) return plain
  if (code === 'space_conflict') return wording || 'Space name is already in use.'
  if (code === 'validation_failed') return ['Validation error', wording].filter(Boolean).join(': ')
  return withServerErrorLabel(wording)
}

/**
 * What a failure says itself, for places that tell what has failed: beside a field, in a panel, after "could not
 * be saved". The fallback stands in for a failure that says nothing. Without one, only what the deployment
 * refuses speaks for itself, and people can correct it; the rest is labelled as by `formatLoomwellError`.
 */
export function failureMessage(failure: unknown, fallback?: string): string {
  if (isNetworkSignIn(failure)) return NETWORK_SIGN_IN_MESSAGE
  const wording = ownWords(failure)
  // Without an answer there are only the words of the browser, which help nobody.
  if (UNREACHABLE.test(wording)) return SERVER_UNREACHABLE_MESSAGE
  if (fallback !== undefined) return plainMessage(wording) ?? (wording || fallback)
  return (isRefusal(failure) && wording) || formatLoomwellError(failure)
}

/** For a message that more is said after. */
export const asSentence = (message: string): string => message.replace(/([^.!?…])$/, '$1.')

/** What older deployments answer to a request that they don't know. */
const STOCK_PHRASE = /^(not found|method not allowed|not implemented)$/i

/** The message without the code in front. Where the deployment says nothing to people, its status has to do. */
export function ownWords(failure: unknown): string {
  const { message, code, httpStatus } = isRecord(failure) ? failure : { message: failure }
  const text = textOf(message) ?? ''
  const prefix = code ? `${String(code)}: ` : ''
  const isPrefixed = text.toLowerCase().startsWith(prefix.toLowerCase())
  const wording = (isPrefixed ? text.slice(prefix.length) : text).trim()
  const isMute = STOCK_PHRASE.test(wording) || typeof parseJson(wording) === 'object'
  return isMute && typeof httpStatus === 'number' ? wordStatus(httpStatus) : wording
}
