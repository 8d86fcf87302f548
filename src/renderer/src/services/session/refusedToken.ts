import { withTimeLimit } from '@shared/async/timeLimit'
import type { Session } from '@shared/session'
import type { Clock } from '@shared/time/clock'

const RENEWAL_MS = 30_000

type TokenHolder = Partial<Pick<Session, 'accessToken' | 'replaceToken' | 'signal'>>

/** Returns whether the session has another token than the refused one, after trying to get one. */
export async function hasNewerToken(
  { session, clock }: { session: TokenHolder; clock: Clock },
  refused: string,
): Promise<boolean> {
  const isNewer = () => session.accessToken?.() !== refused
  if (isNewer()) return true
  const renewal = async () => session.replaceToken?.(refused)
  // What counts is the token that is there afterwards.
  await withTimeLimit(clock, RENEWAL_MS, renewal, session.signal).catch(() => undefined)
  return isNewer()
}
