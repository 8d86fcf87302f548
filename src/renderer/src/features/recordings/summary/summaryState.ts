import type { RecordingSummaryState } from '@shared/bridge'

/** A new summary is on its way; the one before is still shown. */
export const REGENERATING = 'Regenerating summary…'

const FAILED = 'Could not retrieve the Recording Summary.'

export function stateMessage({ status, message }: Partial<RecordingSummaryState> = {}): string {
  if (status === 'pending') return 'Summary is being generated.'
  if (status === 'not_meaningful') return 'No useful summary could be created from this recording.'
  if (status === 'stale') return message || REGENERATING
  if (status === 'blocked') return message || 'Summary is waiting for the Deployment session.'
  if (status === 'failed' || status === 'ready') return message || FAILED
  return 'Summary is not available yet.'
}

/** Not while one is being made, nor where there was nothing to summarise. */
export const canRetry = ({ status, result, message }: Partial<RecordingSummaryState> = {}) =>
  status === 'failed' ||
  (status === 'stale' && result !== 'not_meaningful' && message !== REGENERATING)
