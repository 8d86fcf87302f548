import { createContext, useContext } from 'react'
import type { IntegrationClaim } from '@shared/bridge'

/** An account connect that the person finished in the browser, for the settings to complete. */
export interface PendingIntegrationClaim extends IntegrationClaim {
  /** Milliseconds since the epoch. */
  receivedAt: number
}

export const PendingIntegrationClaimContext = createContext<PendingIntegrationClaim | null>(null)

export const usePendingIntegrationClaim = () => useContext(PendingIntegrationClaimContext)
