import { isRecord, textOf } from '@shared/json/records'
import { isRefusal } from './errors'

const SERVER_ERROR_LABEL = 'Server Error'
export const SERVER_UNREACHABLE_MESSAGE = 'Server could not be reached'

/** What either process says when no deployment answered. */
const UNREACHABLE =
  /loomwell health check failed|error sending request for url|request timed out|failed to fetch|networkerror|connection refused|econnrefused/i

export const withServerErrorLabel = (detail: string): string => `${SERVER_ERROR_LABEL}: ${detail}`

/** The one line that people read about a failure, whatever was caught. */
export function formatLoomwellError(error: unknown): string {
  if (typeof error === 'string') return withServerErrorLabel(error)
  const { message, code } = isRecord(error) ? error : {}
  if (typeof message !== 'string' || !message) return SERVER_ERROR_LABEL
  if (UNREACHABLE.test(message)) return SERVER_UNREACHABLE_MESSAGE
  const wording = withoutCode(message, textOf(code))
  if (code === 'space_conflict') return wording || 'Space name is already in use.'
  if (code === 'validation_failed') return ['Validation error', wording].filter(Boolean).join(': ')
  return withServerErrorLabel(wording)
}

/** For forms: what the deployment refuses it explains itself, and people can correct it. */
export function refusalMessage(failure: unknown): string {
  return (
    (isRefusal(failure) && withoutCode(failure.message, failure.code)) ||
    formatLoomwellError(failure)
  )
}

/** What a failure says itself, where its place on the screen tells what failed. */
export function failureMessage(failure: unknown, fallback: string): string {
  const { message, code } = isRecord(failure) ? failure : {}
  return withoutCode(textOf(message) ?? '', textOf(code)) || fallback
}

/** Without the code that the deployment's messages begin with. */
export function withoutCode(message: string, code = ''): string {
  const prefix = `${code}: `
  const isPrefixed = code !== '' && message.toLowerCase().startsWith(prefix.toLowerCase())
  return (isPrefixed ? message.slice(prefix.length) : message).trim()
}
