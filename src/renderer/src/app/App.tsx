import { useEffect, useRef, useState } from 'react'
import { type AuthSessionController, syncWindowSizeMode } from '@renderer/features/signIn'
import { type PagePlatform, usePlatform } from '@renderer/services/session/platform'
import { AppWorkspace } from './AppWorkspace'
import { useWindowSession } from './hooks/useWindowSession'
import { WindowProviders } from './WindowProviders'

/** The root of every window: knows who is signed in, and keeps what they work with while pages come and go. */
export function App() {
  const platform = usePlatform()
  const { place, auth, status } = useWindowSession()
  useWindowSizeMode(auth, platform)

  // Another screen would be drawn for nobody.
  if (!auth.hasStarted) return null
  return (
    <WindowProviders place={place} status={status} auth={auth}>
      <AppWorkspace />
    </WindowProviders>
  )
}

type SignInState = Pick<AuthSessionController, 'authReady' | 'isLoggedIn' | 'authScreenStep'>

/** Null while it is being found out. */
function needsSignIn({ authReady, isLoggedIn, authScreenStep }: SignInState): boolean | null {
  if (isLoggedIn) return false
  return authReady && authScreenStep !== 'checking_session' ? true : null
}

/** A small window for signing in, and the person's own size for the workspace. */
function useWindowSizeMode(auth: SignInState, { bridge }: PagePlatform) {
  const [isAuthMode, setIsAuthMode] = useState<boolean | null>(null)
  const before = useRef<boolean | null>(null)
  // While a deployment is being asked the window keeps its size, so that it does not jump twice.
  const next = needsSignIn(auth) ?? isAuthMode
  if (next !== isAuthMode) setIsAuthMode(next)

  useEffect(() => {
    if (isAuthMode === null) return
    const life = new AbortController()
    const leavesWorkspace = isAuthMode && before.current === false
    before.current = isAuthMode
    void syncWindowSizeMode(isAuthMode, leavesWorkspace, () => life.signal.aborted, bridge)
    return () => life.abort()
  }, [isAuthMode, bridge])
}
