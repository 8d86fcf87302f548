import type { Connection } from '../session/connection'
import { isFinalFailure } from './readUntilAnswered'
import { useEventCount } from './useEventCount'
import { useResource } from './useResource'

interface OfferOptions {
  pollMs?: number
  /** An event of the window after which the answer may be another one. */
  changedBy?: string
}

/**
 * Whether the deployment has something for the person; null until it has answered. Where it refuses to, the answer
 * is no. It may change anywhere, at any time, so it is asked again whenever people come back to the window.
 */
export function useIsOffered(
  connection: Connection | null,
  ask: (connection: Connection, signal: AbortSignal) => Promise<boolean>,
  { pollMs, changedBy = '' }: OfferOptions = {},
): boolean | null {
  async function read(from: Connection, signal: AbortSignal) {
    try {
      return await ask(from, signal)
    } catch (failure) {
      if (isFinalFailure(failure)) return false
      throw failure
    }
  }
  const revision = useEventCount('focus', ...(changedBy ? [changedBy] : []))
  const load = connection && ((signal: AbortSignal) => read(connection, signal))
  return useResource(load, { connection, revision, pollMs }).data
}
