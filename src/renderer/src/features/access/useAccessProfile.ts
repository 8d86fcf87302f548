/*
 * Gives a component the access state of a connection and a function that reads it again. Each
 * component that calls the hook has a controller of its own.
 */
import { useCallback, useEffect, useMemo } from 'react'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import type { Connection } from '@renderer/services/session/connection'
import { usePlatform } from '@renderer/services/session/platform'
import {
  createAccessProfileController,
  LOADING,
  type AccessProfileState,
} from './createAccessProfileController'

const signedOut = createStore<AccessProfileState>()(() => LOADING)

/** What the signed-in person may do on the deployment. */
export function useAccessProfile(connection: Connection | null, accessToken: string | null) {
  const platform = usePlatform()
  const controller = useMemo(
    () => connection && createAccessProfileController(connection, platform),
    [connection, platform],
  )
  // What start returns is the cleanup of this effect. Effects run in order, so the controller is
  // started before it hears of the token.
  useEffect(() => controller?.start(), [controller])
  useEffect(() => controller?.tokenRenewed(), [controller, accessToken])
  return {
    accessProfile: useStore(controller?.store ?? signedOut),
    refreshAccessProfile: useCallback(() => controller?.refresh(), [controller]),
  }
}
