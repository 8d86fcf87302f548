import { createAuthClient, type AuthClient } from '@renderer/services/loomwell/auth'
import type { AuthResponse } from '@renderer/services/session/authRecords'
import type { AuthContext } from './authContext'
import type { Deployments } from './deployments'
import type { Focus, FocusedDeployment } from './focusedDeployment'
import { redirectTarget } from './redirect'

/** Whether somebody signs in to their account or opens one. */
export type SignInMode = 'login' | 'register'

/** The way into a session that every form takes. */
export interface Entrance {
  /**
   * Runs the request of a form. Nobody hears of its outcome any more when the window has turned to
   * another deployment meanwhile.
   */
  request(
    run: (client: AuthClient, deployment: FocusedDeployment) => Promise<void>,
    onFailure: (failure: unknown) => void,
  ): Promise<void>
  /** Returns false when the browser refuses to keep the sign-in; then nobody is signed in. */
  enter(response: AuthResponse, deployment: FocusedDeployment): Promise<boolean>
  /** Closes the forms and goes on to where the person wanted to go. */
  goOn(mode: SignInMode): void
}

export function createEntrance(
  { store, host, challenges, whileBusy }: AuthContext,
  deployments: Deployments,
  focus: Focus,
): Entrance {
  return {
    async request(run, onFailure) {
      const deployment = focus.current()
      if (!deployment) return
      try {
        await whileBusy(() => run(createAuthClient(deployment.transport), deployment))
      } catch (failure) {
        if (!deployment.signal.aborted) onFailure(failure)
      }
    },

    async enter(response, deployment) {
      challenges.remove(deployment.origin)
      store.setState({ registrationChallenge: null })
      const isKept = await deployments.signIn(response, deployment)
      if (!isKept) await deployments.signOut(deployment)
      return isKept
    },

    goOn(mode) {
      const { navigate, setAppError, locationSearch } = host.current
      setAppError('')
      if (mode === 'register') {
        store.setState({ registerInviteKey: '', registerPassword: '' })
        navigate('/')
        return
      }
      store.setState({ showLoginModal: false, loginPassword: '' })
      const target = redirectTarget(locationSearch)
      if (target) navigate(target, { replace: true })
    },
  }
}
