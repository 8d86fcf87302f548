import { useEffect } from 'react'
import { ConnectLoomwellScreen, SignInScreen, signInProps } from '@renderer/features/signIn'
import { loadChat } from '@renderer/features/chat'
import { painted } from '@renderer/kit/lib/nextFrame'
import { deploymentSnapshotKey } from '@renderer/services/session/scopeKeys'
import { DesktopMainFrame } from './frame/DesktopMainFrame'
import { RegisterOutletShell } from './frame/RegisterOutletShell'
import type { AppOutletContext } from './outletContext'
import type { SignedInWorkspaceProps } from './SignedInWorkspace'
import { lazyPage } from '@renderer/services/lazyPage'
import type { WindowScreen } from './windowScreen'

const SignedInWorkspace = lazyPage(
  async () => (await import('./SignedInWorkspace')).SignedInWorkspace,
  DesktopMainFrame,
)

interface AppRouteGateProps extends SignedInWorkspaceProps {
  screen: WindowScreen
}

/** Chooses what the window shows as a whole. */
export function AppRouteGate({ screen, ...workspace }: AppRouteGateProps) {
  const { outletContext } = workspace

  // The first screen does not wait for the workspace, nor later the person who signs in.
  useEffect(() => {
    painted()
      .then(() => Promise.all([SignedInWorkspace.preload(), loadChat()]))
      .catch(() => {
        // Loaded again when it is shown, where a failure has its place.
      })
  }, [])

  switch (screen) {
    case 'opening-chat':
      return <OpeningChat error={outletContext.error} />
    case 'connect':
      return <ConnectScreen context={outletContext} />
    case 'register':
      return <RegisterOutletShell outletContext={outletContext} />
    case 'sign-in':
      return <SignIn context={outletContext} />
    case 'workspace':
      // Another person or deployment starts with fresh pages.
      return <SignedInWorkspace key={scopeOf(outletContext)} {...workspace} />
  }
}

const scopeOf = ({ auth, accessDeploymentKey }: AppOutletContext) =>
  deploymentSnapshotKey(accessDeploymentKey ?? '', auth.currentUser?.id)

const OpeningChat = ({ error }: { error: string }) => (
  <main className="opening-chat">
    {error ? <p role="alert">{error}</p> : <p role="status">Opening conversation…</p>}
  </main>
)

const CHECKING_TEXT = 'Connecting to your Deployment and restoring the saved session.'

function ConnectScreen({ context }: { context: AppOutletContext }) {
  const { auth, appBusy } = context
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
      />
    </DesktopMainFrame>
  )
}

function SignIn({ context: { auth, appBusy } }: { context: AppOutletContext }) {
  return (
    <DesktopMainFrame isAuthDesktop>
      <SignInScreen
        // What somebody has begun at one deployment is nothing for another.
        key={auth.configuredBaseUrl}
        {...signInProps(auth, appBusy)}
        authReady={auth.authReady}
        baseUrl={auth.configuredBaseUrl}
        onBack={auth.editLoomwellUrl}
      />
    </DesktopMainFrame>
  )
}
