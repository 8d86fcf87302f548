/*
 * Makes the access controller for a connection and offers its state to everything below a
 * provider. The controller's store feeds accessProfile, and refreshAccessProfile leads back to the
 * same controller. Without a connection the state is LOADING and a refresh does nothing.
 */
import { useCallback, useEffect, useMemo } from 'react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { providedValue } from '@renderer/kit/lib/providedValue'
import { useStarted } from '@renderer/kit/lib/useStarted'
import type { Connection } from '@renderer/services/session/connection'
import { usePlatform } from '@renderer/services/session/platform'
import {
  createAccessProfileController,
  LOADING,
  type AccessProfileState,
} from './createAccessProfileController'

/** What the signed-in person may do on the deployment. */
export interface Access {
  accessProfile: AccessProfileState
  refreshAccessProfile(): void
}

export const [AccessProvider, useAccess] = providedValue<Access>('the access profile')

/**
 * Nothing writes to this store; it gives useStore something to subscribe to while there is no
 * controller.
 */
const signedOut = createStore<AccessProfileState>()(() => LOADING)

/** Made once for each window. */
export function useAccessController(
  connection: Connection | null,
  accessToken: string | null,
): Access {
  const platform = usePlatform()
  const controller = useMemo(
    () => connection && createAccessProfileController(connection, platform),
    [connection, platform],
  )
  useStarted(controller)
  // A new token is told to the controller that is already there, because the token is no reason to
  // make another.
  useEffect(() => controller?.tokenRenewed(), [controller, accessToken])

  const accessProfile = useStore(controller?.store ?? signedOut)
  const refreshAccessProfile = useCallback(() => controller?.refresh(), [controller])
  return useMemo(
    () => ({ accessProfile, refreshAccessProfile }),
    [accessProfile, refreshAccessProfile],
  )
}
