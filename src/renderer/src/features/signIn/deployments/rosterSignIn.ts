/*
 * Passes a sign-in to the main process and waits until the roster shows what became of it. signIn
 * sets a signingIn detour, handOver delivers the refresh token, and the wait ends when something
 * replaces or ends that detour. signOut hides the session through endedToken first and clears the
 * stored token afterwards.
 */
import { withTimeLimit } from '@shared/async/timeLimit'
import { untilAborted } from '@shared/async/untilAborted'
import { until } from '@renderer/kit/lib/until'
import type { AuthBridge, AuthContext } from '../authContext'
import type { Deployments } from './deployments'
import { activeInstance } from './rosterBinding'
import type { RosterRunner } from './rosterRunner'
import type { ShownDeployment } from './shownDeployment'

/** Keychains may ask people for a password; nobody waits here for longer. */
const SECURE_STORAGE_TIMEOUT_MS = 3000
const NOT_SAVED =
  'Your sign-in could not be saved on this computer. It lasts until you quit Loomwell.'

/** Hands sign-ins over to the main process, which keeps them and runs their sessions. */
export function createRosterSignIn(
  { store, platform, notify }: AuthContext,
  bridge: Pick<AuthBridge, 'invoke'>,
  runner: RosterRunner,
): Pick<Deployments, 'signIn' | 'signOut'> {
  async function handOver(refreshToken: string, deployment: ShownDeployment) {
    try {
      const { transport, instanceId } = deployment
      await transport.runCommand('loomwell_auth_store_refresh_token', { refreshToken, instanceId })
    } catch (failure) {
      // A roster that already calls the deployment signed in shows that the main process has the
      // sign-in, although the command failed.
      const isSignedIn = activeInstance(runner.binding().roster)?.signedIn === true
      if (deployment.signal.aborted || !isSignedIn) throw failure
      // Only the keychain has refused.
      console.warn('Unable to store Loomwell refresh token in secure desktop storage.', failure)
      notify(NOT_SAVED)
    }
    // The detour may have ended during the command. If not, isHandedOver lets rebind take a
    // signed-out roster entry as a refusal from now on.
    const { detour } = runner.binding()
    if (detour?.kind === 'signingIn') runner.change({ detour: { ...detour, isHandedOver: true } })
  }

  return {
    async signIn({ tokens }, deployment) {
      const { instanceId, signal } = deployment
      if (!instanceId) return false
      // Has to come before the wait below, whose condition holds as soon as the detour is anything
      // but signingIn.
      runner.change({ detour: { kind: 'signingIn', instanceId, isHandedOver: false } })
      const isDecided = until(store, () => runner.binding().detour?.kind !== 'signingIn')
      try {
        const handedOver = handOver(tokens.refresh_token, deployment)
        // A successful handover only goes on waiting for the decision, while a failed one ends the
        // race at once.
        await untilAborted(Promise.race([isDecided, handedOver.then(() => isDecided)]), signal)
      } catch (failure) {
        if (!signal.aborted) runner.change({ detour: null })
        throw failure
      }
      const { session, authScreenStep } = store.getState()
      // False means back at the sign-in form without a session. After the time limit the step is
      // connection_failed, which gives true.
      return session !== null || authScreenStep !== 'signin'
    },
    async signOut({ instanceId }) {
      const { activeId, activeAccessToken } = runner.binding().roster
      // Only the token on screen is hidden; signing out another deployment must not close this
      // one's session.
      if (activeId === instanceId) runner.change({ endedToken: activeAccessToken })
      try {
        // Also when the window shows another deployment by now.
        await withTimeLimit(platform.clock, SECURE_STORAGE_TIMEOUT_MS, () =>
          bridge.invoke('loomwell_auth_clear_refresh_token', { instanceId }),
        )
      } catch (failure) {
        console.warn('Unable to clear Loomwell refresh token from secure desktop storage.', failure)
      }
    },
  }
}
