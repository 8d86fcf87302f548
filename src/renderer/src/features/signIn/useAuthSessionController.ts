/*
 * Ties one session controller to a React component: it is created on the first render, started by
 * an effect, and its store is read back into the render. The result merges the controller's
 * methods, the state and the values derived from it into one object.
 */
import { useEffect, useLayoutEffect, useMemo, useState } from 'react'
import { useStore } from 'zustand'
import { useShallow } from 'zustand/react/shallow'
import { derivedValues, type AuthState } from './authState'
import type { AuthSessionController, AuthSessionOptions, MicrosoftSignIn } from './authSessionTypes'
import { createAuthSessionController } from './createAuthSessionController'
import { openBrowserPopup } from './providerSignIn'
import { toast } from '@renderer/kit/toasts/toastStore'
import { localValues, sessionValues } from '@renderer/kit/lib/storedValues'
import { usePlatform } from '@renderer/services/session/platform'

/** Who is signed in where, and the forms before that: one for each window. */
export function useAuthSessionController(
  options: AuthSessionOptions,
): AuthSessionController & MicrosoftSignIn & Pick<AuthState, 'hasStarted'> {
  const platform = usePlatform()
  // The initializer runs with the first render's options only; later ones reach the controller
  // through `setOptions`.
  const [controller] = useState(() =>
    createAuthSessionController({
      platform,
      firstAddress: platform.bridge ? '' : location.origin,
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
  // Has no dependency list, so it runs after each render, and before the effect below starts the
  // controller.
  useLayoutEffect(() => setOptions(options))
  useEffect(start, [start])
  // The roster is told again and again, mostly with nothing new.
  const state = useStore(
    store,
    useShallow((now) => now),
  )

  const isAskedToSignIn = new URLSearchParams(options.locationSearch).get('login') === '1'
  const isSignedOut = state.authReady && !state.session
  useEffect(() => {
    // Waits for `authReady`, so a sign-in that is still being restored does not bring up the
    // modal.
    if (isAskedToSignIn && isSignedOut) openLoginModal()
  }, [isAskedToSignIn, isSignedOut, openLoginModal])

  return useMemo(() => ({ ...controller, ...state, ...derivedValues(state) }), [controller, state])
}
