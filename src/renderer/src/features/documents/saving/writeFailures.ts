import { isRecord, textOf } from '@shared/json/records'

const STALE_REVISION = 'stale_revision'

/** The deployment's own words, as people read them beside the document. */
export function failureText(failure: unknown, otherwise: string): string {
  const { message } = isRecord(failure) ? failure : {}
  return textOf(failure) || textOf(message) || otherwise
}

/** The document has moved on, and the deployment has neither stored nor parked the text. */
export const isStaleRevisionError = (failure: unknown): boolean =>
  (isRecord(failure) && failure.code === STALE_REVISION) ||
  failureText(failure, '').includes(STALE_REVISION)
