/*
 * Passes each change between signed out and not to `syncWindowSizeMode`, and tells it through the
 * signal when a newer run has replaced it.
 */
import { useEffect, useRef } from 'react'
import type { AuthSessionController } from '@renderer/auth/authSessionTypes'
import { syncWindowSizeMode } from '@renderer/auth/windowSizeMode'
import type { PagePlatform } from '@renderer/session/platform'

/** A small window for signing in, and the person's own size for the workspace. */
export function useWindowSizeMode(
  {
    authReady,
    isLoggedIn,
    authScreenStep,
  }: Pick<AuthSessionController, 'authReady' | 'isLoggedIn' | 'authScreenStep'>,
  { bridge }: PagePlatform,
) {
  // Null until the first run, which therefore never counts as leaving the workspace.
  const before = useRef<boolean | null>(null)
  const isSignedOut = authReady && !isLoggedIn && authScreenStep !== 'checking_session'
  useEffect(() => {
    const life = new AbortController()
    // Has to be worked out before the next line overwrites the former value.
    const leavesWorkspace = isSignedOut && before.current === false
    before.current = isSignedOut
    void syncWindowSizeMode(isSignedOut, leavesWorkspace, () => life.signal.aborted, bridge)
    return () => life.abort()
  }, [isSignedOut, bridge])
}
