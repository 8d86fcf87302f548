import { isRecord, parseJson, recordOf } from '../json/records'
import { optionalNonEmptyString } from './args'
import type { KnownErrorCode, LoomwellErrorCode } from './errors'
import { detailOfStrayPage } from './strayPage'

/** What a deployment's error answer says. */
export interface LoomwellFailure {
  code: LoomwellErrorCode
  /** Never empty. */
  message: string
  /** 0 when something on the way has kept the request from the deployment. */
  status: number
  detail?: unknown
  /** The message is the raw answer rather than a message that the deployment worded. */
  verbatim: boolean
  /** How long the deployment asks to be left alone, where it says so. */
  retryAfterMs?: number
}

const CODE_OF_STATUS: Record<number, KnownErrorCode> = {
  400: 'validation_failed',
  401: 'unauthorized',
  403: 'unauthorized',
  404: 'not_found',
  409: 'stale_revision',
  422: 'validation_failed',
}

/** What a deployment answers that lacks something as a whole. Of one record of many, 404 says only that it is gone. */
export const NOT_OFFERED = [404, 405, 501]

/** A web page with one of these wants people to sign in to their network first. */
const NETWORK_SIGN_IN = [401, 403, 407, 511]

/**
 * What a gateway answers while it finds no deployment, for instance because that is being updated, or lets nobody in
 * from this network. Deployments refuse in JSON, so nothing is gone or forbidden.
 */
const GATEWAY_REFUSALS = [403, ...NOT_OFFERED]

const UNAVAILABLE = 'The deployment is not available just now. Try again in a moment.'
const STATUS_WORDING: Record<number, string | undefined> = {
  401: 'The deployment asks for a new sign-in.',
  403: 'You have no access to this.',
  404: 'The deployment does not have this.',
  405: 'The deployment does not offer this yet.',
  413: 'This is larger than the deployment accepts.',
  429: 'The deployment gets too many requests. Try again in a moment.',
  501: 'The deployment does not offer this yet.',
  502: UNAVAILABLE,
  503: UNAVAILABLE,
  504: UNAVAILABLE,
}
const SPACE_CONFLICT = /^A Space (named|storage path) /

export function parseLoomwellFailure(status: number, text: string): LoomwellFailure {
  const raw = text.trim()
  const body = parseJson(raw)
  const statusCode = CODE_OF_STATUS[status] ?? 'backend_error'
  if (raw && body === undefined) {
    const detail = detailOfStrayPage(raw)
    const isNetworkSignIn = detail && NETWORK_SIGN_IN.includes(status)
    if (!isNetworkSignIn && GATEWAY_REFUSALS.includes(status))
      return parseLoomwellFailure(503, text)
    return {
      code: 'backend_error',
      message: wordStatus(status),
      status: isNetworkSignIn ? 0 : status,
      detail,
      verbatim: false,
    }
  }
  if (!isRecord(body)) {
    return { code: statusCode, message: raw || 'Loomwell request failed', status, verbatim: true }
  }
  const error = recordOf(body.error)
  const detail = recordOf(body.detail)
  if (statusCode === 'validation_failed' && Array.isArray(detail.issues)) {
    const message = 'Fix the workflow issues before saving or activating.'
    return { code: statusCode, message, status, detail, verbatim: false }
  }
  const message =
    wording(body.message) ??
    wording(error.message) ??
    wording(detail.message) ??
    wording(body.detail) ??
    messageFromFastApiValidationDetail(body.detail)
  const isSpaceConflict = status === 409 && SPACE_CONFLICT.test(message ?? '')
  const code =
    wording(body.code) ??
    wording(error.code) ??
    wording(detail.code) ??
    (isSpaceConflict ? 'space_conflict' : statusCode)
  return {
    code,
    message: message ?? raw,
    status,
    detail: code === 'replay_resync_required' ? body : (body.details ?? body.detail),
    verbatim: message === undefined,
  }
}

/** For answers without a message for people, such as the pages of gateways and proxies. */
export function wordStatus(status: number): string {
  const message =
    STATUS_WORDING[status] ??
    (status >= 500
      ? 'The deployment could not answer. Try again in a moment.'
      : 'The deployment refused the request.')
  return message.replace('.', ` (${status}).`)
}

/** The first message in a list of refused request members. */
function messageFromFastApiValidationDetail(detail: unknown): string | undefined {
  if (!Array.isArray(detail)) return undefined
  for (const entry of detail) {
    if (!isRecord(entry)) continue
    const reason = isRecord(entry.ctx) ? wording(entry.ctx.error) : undefined
    const message = reason ?? wording(wording(entry.msg)?.replace(/^Value error,\s*/i, ''))
    if (message) return message
  }
  return undefined
}

/** The message with its code in front, unless it is the raw answer. */
export const prefixedFailureMessage = ({ code, message, verbatim }: LoomwellFailure): string =>
  !verbatim && code && message ? `${code}: ${message}` : message

const wording = (value: unknown) => optionalNonEmptyString(value)?.trim()
