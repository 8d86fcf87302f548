import { withTimeLimit } from '@shared/async/timeLimit'
import { untilAborted } from '@shared/async/untilAborted'
import type { JsonRecord } from '@shared/json/records'
import { until } from '@renderer/lib/until'
import { createAuthClient } from '@renderer/services/loomwell/auth'
import { createLoomwellTransport } from '@renderer/services/loomwell/transport'
import { createOwnSignIn } from '@renderer/session/ownSignIn'
import type { SignInRecord } from '@renderer/session/signInRecord'
import type { AuthContext } from './authContext'
import type { Deployments } from './deployments'
import type { FocusedDeployment } from './focusedDeployment'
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
  /** A sign-in that the main process cannot keep stays in the binding until it can after all. */
  const record: SignInRecord = {
    read: () => runner.binding().ownSignIn,
    write(tokens) {
      const { ownSignIn } = runner.binding()
      runner.change({ ownSignIn: ownSignIn && { ...ownSignIn, ...tokens } })
      return ownSignIn !== null
    },
    clear: () => runner.change({ ownSignIn: null }),
  }
  const own = createOwnSignIn({
    record,
    clock: platform.clock,
    refresh(origin, refreshToken) {
      // Asked directly: the main process would ask the deployment that is active by then.
      const direct = { ...platform, bridge: undefined }
      const transport = createLoomwellTransport({ apiBase: `${origin}/v1` }, direct)
      return createAuthClient(transport).authRefresh(refreshToken)
    },
    onRenewed: () => undefined,
    onEnded: () => undefined,
  })

  const askSecureStorage = ({ transport }: FocusedDeployment, action: string, args: JsonRecord) =>
    transport.invokeLoomwell(`loomwell_auth_${action}_refresh_token`, args, () => Promise.resolve())

  /** The main process goes on when nobody waits any more. */
  const waitForStorage = (answer: Promise<unknown>, { signal }: FocusedDeployment) =>
    withTimeLimit(platform.clock, SECURE_STORAGE_TIMEOUT_MS, () => answer, signal)

  return {
    async signIn(response, deployment) {
      const { origin, instanceId, signal } = deployment
      if (!instanceId) return false
      runner.change({ detour: { kind: 'signingIn', instanceId } })
      const { tokens, user } = response
      const stored = askSecureStorage(deployment, 'store', { refreshToken: tokens.refresh_token })
      stored.catch(() => {
        if (!signal.aborted) notify(NOT_SAVED)
      })
      try {
        await waitForStorage(stored, deployment)
      } catch (failure) {
        signal.throwIfAborted()
        console.warn('Unable to store Loomwell refresh token in secure desktop storage.', failure)
        runner.change({ ownSignIn: { ...tokens, origin, instanceId, user } })
        own.keep(origin, response)
      }
      const isDecided = until(
        store,
        ({ session, authScreenStep }) => session !== null || authScreenStep !== 'signin',
      )
      await untilAborted(isDecided, signal)
      return true
    },
    async signOut(deployment) {
      runner.change({
        endedToken: runner.binding().roster.activeAccessToken,
        ownSignIn: null,
      })
      try {
        await waitForStorage(askSecureStorage(deployment, 'clear', {}), deployment)
      } catch (failure) {
        console.warn('Unable to clear Loomwell refresh token from secure desktop storage.', failure)
      }
    },
  }
}
