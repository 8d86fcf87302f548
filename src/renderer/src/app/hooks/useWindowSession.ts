/*
 * Gathers the window's place, its sign-in controller and one status object. Errors and pending
 * work live in the place's status store: sign-in writes its errors there through `setAppError`,
 * and a change of session goes straight to `place.enter`. The returned status is derived from that
 * store, the sign-in flag and the network state.
 */
import { useCallback, useMemo, useState } from 'react'
import { useStore } from 'zustand'
import { useAuthSessionController } from '@renderer/features/signIn'
import { useLocation, useNavigate } from '@renderer/kit/router/Router'
import { useOfflineAwareError, useOnlineStatus } from '@renderer/services/workspace/useOnlineStatus'
import type { WindowStatus } from '@renderer/services/workspace/windowStatus'
import { createWorkspacePlace } from '../workspacePlace'

/** Who is signed in to what in this window, and what they have open there. */
export function useWindowSession() {
  const navigate = useNavigate()
  const { search } = useLocation()
  const [place] = useState(createWorkspacePlace)
  const { status } = place

  const { pending, error } = useStore(status.store)
  const setAppError = useCallback(
    (message: string) => void (message ? status.showError(message) : status.clearError()),
    [status],
  )
  // Reads the error from the store when called, so the callback stays the same while errors come
  // and go.
  const changeError = useCallback(
    (change: (current: string) => string) => setAppError(change(status.store.getState().error)),
    [setAppError, status],
  )

  const [isSigningIn, setIsSigningIn] = useState(false)
  const auth = useAuthSessionController({
    navigate,
    locationSearch: search,
    setBusy: setIsSigningIn,
    setAppError,
    onSessionChange: place.enter,
    onBaseUrlEditing() {
      place.store.getState()?.documentReader.resetDocumentReader()
      navigate('/', { replace: true })
    },
  })

  const isOnline = useOnlineStatus()
  const appBusy = isSigningIn || pending > 0
  const shownError = useOfflineAwareError(error, isOnline, changeError)
  // Being offline comes first: without a network, the deployment is not reported as unreachable.
  const isUnreachable = isOnline && auth.appConnectionStatus?.state === 'reconnecting'
  // Keeps the same object until one of the three values changes.
  const windowStatus = useMemo(
    (): WindowStatus => ({ appBusy, error: shownError, isUnreachable }),
    [appBusy, shownError, isUnreachable],
  )

  return { place, auth, status: windowStatus }
}
