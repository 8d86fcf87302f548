/*
 * Passes refresh tokens to the main process and waits until a sign-in is decided. Signing in sets
 * a detour in the runner's binding, hands the token over and waits for that detour to end; the
 * result is then read from the store. Signing out marks the access token as ended before it has
 * the stored refresh token cleared.
 */
import { withTimeLimit } from '@shared/async/timeLimit'
import { untilAborted } from '@shared/async/untilAborted'
import type { JsonRecord } from '@shared/json/records'
import { until } from '@renderer/kit/lib/until'
import type { AuthContext } from './authContext'
import type { Deployments } from './deployments'
import type { FocusedDeployment } from './focusedDeployment'
import { activeInstance } from './rosterBinding'
import type { RosterRunner } from './rosterRunner'

/** Keychains may ask people for a password; nobody waits here for longer. */
const SECURE_STORAGE_TIMEOUT_MS = 3000
const NOT_SAVED =
  'Your sign-in could not be saved on this computer. It lasts until you quit Loomwell.'

/** Hands sign-ins over to the main process, which keeps them and runs their sessions. */
export function createRosterSignIn(
  { store, platform, notify }: AuthContext,
  runner: RosterRunner,
): Pick<Deployments, 'signIn' | 'signOut'> {
  const askMainProcess = (
    { transport }: FocusedDeployment,
    action: 'store' | 'clear',
    args: JsonRecord = {},
  ) =>
    transport.runCommandOr(`loomwell_auth_${action}_refresh_token`, args, () => Promise.resolve())

  async function handOver(refreshToken: string, deployment: FocusedDeployment) {
    try {
      await askMainProcess(deployment, 'store', { refreshToken })
    } catch (failure) {
      // A refused store command need not mean a failed sign-in. If the roster already shows the
      // active instance as signed in, a notice is enough; otherwise, or after an abort, the
      // failure goes on to signIn.
      const isSignedIn = activeInstance(runner.binding().roster)?.signedIn === true
      if (deployment.signal.aborted || !isSignedIn) throw failure
      // Only the keychain has refused.
      console.warn('Unable to store Loomwell refresh token in secure desktop storage.', failure)
      notify(NOT_SAVED)
    }
    // Read afresh after the wait, because the detour may have changed meanwhile; one of another
    // kind must not be overwritten.
    const { detour } = runner.binding()
    if (detour?.kind === 'signingIn') runner.change({ detour: { ...detour, isHandedOver: true } })
  }

  return {
    async signIn({ tokens }, deployment) {
      const { instanceId, signal } = deployment
      if (!instanceId) return false
      runner.change({ detour: { kind: 'signingIn', instanceId, isHandedOver: false } })
      // The detour has to be set before this line. Otherwise the condition would hold at once and
      // the wait would be over before it began.
      const isDecided = until(store, () => runner.binding().detour?.kind !== 'signingIn')
      try {
        const handedOver = handOver(tokens.refresh_token, deployment)
        // A finished handover does not end the wait, since it leads on to the same decision. A
        // failed one does, unless the decision came first.
        await untilAborted(Promise.race([isDecided, handedOver.then(() => isDecided)]), signal)
      } catch (failure) {
        if (!signal.aborted) runner.change({ detour: null })
        throw failure
      }
      const { session, authScreenStep } = store.getState()
      return session !== null || authScreenStep !== 'signin'
    },
    async signOut(deployment) {
      // Set before the keychain is asked, so it holds even if clearing fails or runs into the time
      // limit.
      runner.change({ endedToken: runner.binding().roster.activeAccessToken })
      try {
        await withTimeLimit(
          platform.clock,
          SECURE_STORAGE_TIMEOUT_MS,
          () => askMainProcess(deployment, 'clear'),
          deployment.signal,
        )
      } catch (failure) {
        console.warn('Unable to clear Loomwell refresh token from secure desktop storage.', failure)
      }
    },
  }
}
