import type { ReturningClaim } from '@shared/bridge'
import { filledText, oneOf, picking } from '@shared/json/checks'
import type { Session } from '@shared/session'
import { createStore } from 'zustand/vanilla'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { providedValue } from '@renderer/kit/lib/providedValue'

/** What brings people back from their browser after they connected an account there. */
export interface ReturningClaims {
  /** Counts those that came, for whoever wants to take them. */
  readonly store: ReadableStore<number>
  receive(claim: ReturningClaim): void
  /** Hands out each claim once, to whoever is signed in where it was begun: they hear what becomes of it. */
  take(session: Pick<Session, 'instanceId'>): ReturningClaim | null
}

export function createReturningClaims(): ReturningClaims {
  const store = createStore<number>()(() => 0)
  let waiting: ReturningClaim | null = null
  return {
    store,
    receive(claim) {
      waiting = claim
      store.setState((count) => count + 1, true)
    },
    take({ instanceId }) {
      const taken = waiting
      waiting = null
      return taken?.instanceId === instanceId ? taken : null
    },
  }
}

export const [ReturningClaimsProvider, useReturningClaims] = providedValue<ReturningClaims>(
  'what comes back from the browser',
)

export const parseReturningClaim = picking({
  provider: oneOf(['google', 'microsoft']),
  claimId: filledText,
  instanceId: filledText,
  userId: filledText,
})
