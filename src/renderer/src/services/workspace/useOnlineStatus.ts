import { createContext, useContext, useEffect, useSyncExternalStore } from 'react'
import { SERVER_UNREACHABLE_MESSAGE } from '../loomwell/transport'

function onConnectionChange(listener: () => void) {
  window.addEventListener('online', listener)
  window.addEventListener('offline', listener)
  return () => {
    window.removeEventListener('online', listener)
    window.removeEventListener('offline', listener)
  }
}

const readOnline = () => navigator.onLine

/** The deployment answers from this very machine, for which no network is needed. */
export const NearbyDeploymentContext = createContext(false)

/** Whether the deployment may be within reach. */
export function useOnlineStatus(): boolean {
  const hasNetwork = useSyncExternalStore(onConnectionChange, readOnline, () => true)
  return useContext(NearbyDeploymentContext) || hasNetwork
}

/**
 * The error text to show: an unreachable server is no news while this machine is offline, and is
 * forgotten once it is back online.
 */
export function useOfflineAwareError(
  error: string,
  online: boolean,
  clearUnreachableError: (change: (current: string) => string) => void,
): string {
  useEffect(() => {
    if (online) {
      clearUnreachableError((current) => (current === SERVER_UNREACHABLE_MESSAGE ? '' : current))
    }
  }, [online, clearUnreachableError])
  return !online && error === SERVER_UNREACHABLE_MESSAGE ? '' : error
}
