import { untilAborted } from '@shared/async/untilAborted'
import { announcePage } from '@renderer/services/drafts/openPages'
import { createAuthClient } from '@renderer/services/loomwell/auth'
import { checkHealth } from '@renderer/services/loomwell/health'
import { createLoomwellTransport } from '@renderer/services/loomwell/transport'
import type { AuthResponse } from '@renderer/services/session/authRecords'
import { createOwnSignIn } from '@renderer/services/session/ownSignIn'
import type { SignInRecord } from '@renderer/services/session/signInRecord'
import type { AuthContext } from '../authContext'
import type { CurrentSession } from './currentSession'
import type { Deployments } from './deployments'
import type { ShownDeployments } from './shownDeployment'

const nothing = () => Promise.resolve()

/** On the web: the page keeps the address of its deployment, and one sign-in there. */
export function createWebDeployments(
  { store, platform, lastDeployment }: AuthContext,
  record: SignInRecord,
  shown: ShownDeployments,
  session: CurrentSession,
): Deployments {
  const own = createOwnSignIn({
    record,
    clock: platform.clock,
    refresh: (origin, refreshToken) => authClientOf(origin).authRefresh(refreshToken),
    onRenewed: show,
    onEnded: () => session.show(null),
  })

  /** Its requests go on when the page turns elsewhere. */
  const authClientOf = (origin: string) =>
    createAuthClient(createLoomwellTransport({ apiBase: `${origin}/v1` }, platform))

  function show({ tokens, user }: AuthResponse) {
    const deployment = shown.current()
    if (!deployment) return
    session.show({
      instanceId: null,
      apiBase: deployment.transport.apiBase,
      accessToken: tokens.access_token,
      user,
    })
  }

  function editAddress() {
    own.pause()
    session.show(null)
    shown.clear()
    store.setState({ authScreenStep: 'connect', authReady: true })
  }

  return {
    start() {
      // Otherwise "Back" in Firefox shows this page as it was, and the tab has lost what was written since.
      announcePage()
      const stopRenewing = own.start()
      const stopNoting = store.subscribe(({ currentUser }, before) => {
        if (currentUser && currentUser !== before.currentUser) own.noteUser(currentUser)
      })
      return () => {
        stopNoting()
        stopRenewing()
      }
    },

    async connect(origin, signal) {
      const { transport, configRead } = shown.select(origin, null)
      store.setState({ authScreenStep: 'checking_session', authReady: false })
      try {
        const health = await untilAborted(checkHealth(transport), signal)
        await untilAborted(configRead, signal)
        const restored = await untilAborted(own.restore(origin, signal), signal)
        lastDeployment.remember(origin)
        if (restored) show(restored)
        store.setState({ health, authScreenStep: 'signin', authReady: true })
      } catch (failure) {
        // A page that is loaded again breaks off its requests, and is gone before the next task.
        await new Promise((resolve) => setTimeout(resolve))
        if (!signal.aborted) {
          lastDeployment.remember(null)
          editAddress()
        }
        throw failure
      }
    },

    editAddress,
    stopWaiting: editAddress,

    async signIn(response, { origin }) {
      if (!own.keep(origin, response)) return false
      show(response)
      return true
    },

    async signOut({ origin }) {
      const refreshToken = own.forget()
      session.show(null)
      // Nobody waits: the page has forgotten the sign-in, whatever the deployment says to it, and the next one may begin.
      if (refreshToken)
        authClientOf(origin)
          .authLogout(refreshToken)
          .catch(() => undefined)
    },

    renewSignIn: own.renewNow,

    retrySavedSession: nothing,
    addAnotherDeployment: () => undefined,
    cancelAddDeployment: nothing,
    switchSavedDeployment: nothing,
  }
}
