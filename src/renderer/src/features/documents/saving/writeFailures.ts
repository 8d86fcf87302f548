import { isRecord } from '@shared/json/records'
import { failureMessage } from '@renderer/services/loomwell/transport'

const STALE_REVISION = 'stale_revision'

/** The document has moved on, and the deployment has neither stored nor parked the text. */
export const isStaleRevisionError = (failure: unknown): boolean =>
  (isRecord(failure) && failure.code === STALE_REVISION) ||
  failureMessage(failure, '').includes(STALE_REVISION)
