import { useEffect } from 'react'
import {
  ConnectLoomwellScreen,
  SignInScreen,
  signInProps,
  useAuth,
} from '@renderer/features/signIn'
import { chatPage } from '@renderer/features/chat/feature'
import { painted } from '@renderer/kit/lib/nextFrame'
import { personScopeKey } from '@renderer/services/session/scopeKeys'
import { DesktopMainFrame } from './frame/DesktopMainFrame'
import { RegisterScreen } from './frame/RegisterScreen'
import { useWindowStatus } from '@renderer/services/workspace/windowStatus'
import { lazyPage } from '@renderer/services/workspace/lazyPage'
import { OpeningChat } from './OpeningChat'
import type { WindowScreen } from './windowScreen'
import { expectWorkspace } from './workspaceAhead'

export const SignedInWorkspace = lazyPage(
  async () => (await import('./SignedInWorkspace')).SignedInWorkspace,
  DesktopMainFrame,
)

/** Resolves when people see something to read, which a busy machine shows later than its frame. */
const firstTextShown = () =>
  new Promise<void>((resolve) => {
    const observer = new PerformanceObserver((paints) => {
      if (paints.getEntriesByName('first-contentful-paint').length === 0) return
      observer.disconnect()
      resolve()
    })
    observer.observe({ type: 'paint', buffered: true })
  })

/** Chooses what the window shows as a whole. */
export function WindowContent({ screen }: { screen: WindowScreen }) {
  const auth = useAuth()
  const isWorkspace = screen === 'workspace'

  // The first screen does not wait for the workspace, nor later the person who signs in.
  useEffect(() => {
    painted()
      .then(() => (isWorkspace ? undefined : firstTextShown()))
      .then(() => Promise.all([SignedInWorkspace.preload(), chatPage.load()]))
      .catch(() => {
        // Loaded again when it is shown, where a failure has its place.
      })
  }, [isWorkspace])

  useEffect(() => {
    if (screen === 'workspace' || screen === 'sign-in') expectWorkspace(screen === 'workspace')
  }, [screen])

  switch (screen) {
    case 'opening-chat':
      return <OpeningChat />
    case 'connect':
      return <ConnectScreen />
    case 'register':
      return <RegisterScreen />
    case 'sign-in':
      return <SignIn />
    case 'workspace': {
      const deployment = auth.activeInstanceId ?? auth.configuredBaseUrl ?? ''
      // Another person or deployment starts with fresh pages.
      return <SignedInWorkspace key={personScopeKey(deployment, auth.currentUser?.id)} />
    }
  }
}

const CHECKING_TEXT = 'Connecting to your Deployment and restoring the saved session.'

function ConnectScreen() {
  const auth = useAuth()
  const { appBusy } = useWindowStatus()
  const { authScreenStep: step } = auth
  const isChecking = step === 'checking_session'
  const canCancel = auth.isAddingDeployment || auth.canCancelAddDeployment
  return (
    <DesktopMainFrame isAuthDesktop>
      <ConnectLoomwellScreen
        mode={isChecking || step === 'connection_failed' ? step : 'form'}
        url={auth.loomwellUrlInput}
        error={auth.loomwellUrlError}
        isBusy={appBusy}
        onSubmit={auth.submitLoomwellUrl}
        onUrlChange={auth.setLoomwellUrlInput}
        onBack={
          isChecking ? auth.backFromConnecting : canCancel ? auth.cancelAddDeployment : undefined
        }
        onRetry={auth.retrySavedSession}
        onAddAnother={auth.addAnotherDeployment}
        otherDeployments={auth.otherDeployments}
        onSwitchDeployment={auth.switchSavedDeployment}
        statusMessage={isChecking ? CHECKING_TEXT : undefined}
        isKeychainLocked={auth.isKeychainLocked}
      />
    </DesktopMainFrame>
  )
}

function SignIn() {
  const auth = useAuth()
  const { appBusy } = useWindowStatus()
  return (
    <DesktopMainFrame isAuthDesktop>
      <SignInScreen
        // What was begun at one deployment must not go on at another.
        key={auth.configuredBaseUrl}
        {...signInProps(auth, appBusy)}
        authReady={auth.authReady}
        baseUrl={auth.configuredBaseUrl}
        onBack={auth.editLoomwellUrl}
      />
    </DesktopMainFrame>
  )
}
