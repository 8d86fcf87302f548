/*
 * Creates one controller for the mounted hook, starts it, and merges its functions with the live
 * state of its store. The options of each render reach the controller in a layout effect, which
 * React runs before the passive effect that starts it.
 */
import { useEffect, useLayoutEffect, useMemo, useState } from 'react'
import { useStore } from 'zustand'
import { derivedValues, type AuthState } from '@renderer/auth/authState'
import type {
  AuthSessionController,
  AuthSessionOptions,
  MicrosoftSignIn,
} from '@renderer/auth/authSessionTypes'
import { createAuthSessionController } from '@renderer/auth/createAuthSessionController'
import { openBrowserPopup } from '@renderer/auth/providerSignIn'
import { toast } from '@renderer/components/toast/toastStore'
import { localValues, sessionValues } from '@renderer/lib/storedValues'
import { usePlatform } from '@renderer/session/platform'

/** Who is signed in where, and the forms before that: one for each window. */
export function useAuthSessionController(
  options: AuthSessionOptions,
): AuthSessionController & MicrosoftSignIn & Pick<AuthState, 'hasStarted'> {
  const platform = usePlatform()
  // Later renders keep this controller, so changed options reach it through `setOptions` alone.
  const [controller] = useState(() =>
    createAuthSessionController({
      platform,
      options,
      localValues,
      sessionValues,
      openPopup: openBrowserPopup,
      notify: (message) => void toast.info(message, { duration: 10_000 }),
      log: (step, details = {}) =>
        console.info(`[auth-controller ${new Date().toISOString()}]`, step, details),
    }),
  )
  const { store, start, setOptions, openLoginModal } = controller
  // Without a dependency list this runs after every commit, so the controller does not go on using
  // old callbacks.
  useLayoutEffect(() => setOptions(options))
  useEffect(start, [start])
  const state = useStore(store)

  const isAskedToSignIn = new URLSearchParams(options.locationSearch).get('login') === '1'
  // Before `authReady`, a missing session does not count as signed out, so the form is not opened
  // too early.
  const isSignedOut = state.authReady && !state.session
  useEffect(() => {
    if (isAskedToSignIn && isSignedOut) openLoginModal()
  }, [isAskedToSignIn, isSignedOut, openLoginModal])

  // On equal names the later spread wins: derived values over state, state over the controller.
  return useMemo(() => ({ ...controller, ...state, ...derivedValues(state) }), [controller, state])
}
