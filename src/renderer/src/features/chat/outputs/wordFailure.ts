import { formatLoomwellError, LoomwellHttpError } from '@renderer/services/loomwell/transport'

/** What went wrong, in the words of whoever knows best. */
export function wordFailure(failure: unknown, fallback: string): string {
  if (failure instanceof LoomwellHttpError) return formatLoomwellError(failure)
  return failure instanceof Error ? failure.message : fallback
}
