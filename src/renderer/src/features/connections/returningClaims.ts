import type { IntegrationClaim } from '@shared/bridge'
import { isRecord } from '@shared/json/records'
import type { Session } from '@shared/session'
import { createStore } from 'zustand/vanilla'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { providedValue } from '@renderer/kit/lib/providedValue'

type Owner = Pick<Session, 'userId'>

/** What brings people back from their browser after they connected an account there. */
export interface ReturningClaims {
  /** Counts those that came, for whoever wants to take them. */
  readonly store: ReadableStore<number>
  /** It belongs to the session in which it arrives; a window that has just opened may have none yet. */
  receive(claim: IntegrationClaim, session: Owner | undefined): void
  /** Hands out each claim once. */
  take(session: Owner): IntegrationClaim | null
}

export function createReturningClaims(): ReturningClaims {
  const store = createStore<number>()(() => 0)
  let waiting: { claim: IntegrationClaim; session?: Owner } | null = null
  return {
    store,
    receive(claim, session) {
      waiting = { claim, session }
      store.setState((count) => count + 1, true)
    },
    take(session) {
      const taken = waiting
      waiting = null
      const isTheirs = !taken?.session || taken.session === session
      return taken && isTheirs ? taken.claim : null
    },
  }
}

export const [ReturningClaimsProvider, useReturningClaims] = providedValue<ReturningClaims>(
  'what comes back from the browser',
)

export function parseIntegrationClaim(value: unknown): IntegrationClaim | null {
  const { provider, claimId } = isRecord(value) ? value : {}
  const isKnown = provider === 'google' || provider === 'microsoft'
  return isKnown && typeof claimId === 'string' && claimId ? { provider, claimId } : null
}
