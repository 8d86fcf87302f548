import { isRecord, textOf } from '@shared/json/records'
import {
  formatLoomwellError,
  SERVER_UNREACHABLE_MESSAGE,
} from '@renderer/services/loomwell/transport'

const STALE_REVISION = 'stale_revision'

/** The deployment's own words, as people read them beside the document. */
export function failureText(failure: unknown, otherwise: string): string {
  // Without an answer there are only the words of the browser, which help nobody.
  if (formatLoomwellError(failure) === SERVER_UNREACHABLE_MESSAGE) return SERVER_UNREACHABLE_MESSAGE
  const { message } = isRecord(failure) ? failure : {}
  return textOf(failure) || textOf(message) || otherwise
}

/** The document has moved on, and the deployment has neither stored nor parked the text. */
export const isStaleRevisionError = (failure: unknown): boolean =>
  (isRecord(failure) && failure.code === STALE_REVISION) ||
  failureText(failure, '').includes(STALE_REVISION)
