import { createAuthClient, type AuthClient } from '@renderer/services/loomwell/auth'
import type { AuthResponse } from '@renderer/services/session/authRecords'
import type { AuthContext } from './authContext'
import type { Deployments } from './deployments/deployments'
import type { ShownDeployments, ShownDeployment } from './deployments/shownDeployment'

/** Whether somebody signs in to their account or opens one. */
export type SignInMode = 'login' | 'register'

/** The way into a session that every form takes. */
export interface SignInFlow {
  /**
   * Runs the request of a form. Nobody hears of its outcome any more when the window has turned to
   * another deployment meanwhile.
   */
  request(
    run: (client: AuthClient, deployment: ShownDeployment) => Promise<void>,
    onFailure: (failure: unknown) => void,
  ): Promise<void>
  /** Returns false when the browser refuses to keep the sign-in; then nobody is signed in. */
  enter(response: AuthResponse, deployment: ShownDeployment): Promise<boolean>
  /** Closes the forms and goes on to where the person wanted to go. */
  finish(mode: SignInMode): void
}

export function createSignInFlow(
  { store, host, challenges, whileBusy }: AuthContext,
  deployments: Deployments,
  shown: ShownDeployments,
): SignInFlow {
  return {
    async request(run, onFailure) {
      const deployment = shown.current()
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

    finish(mode) {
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

/** One slash, and then nothing that a browser takes for the address of another server. */
const WITHIN = /^\/(?![/\\\s])/

/** Where the address wants to go after signing in, if that is a place within the program. */
function redirectTarget(locationSearch: string): string | null {
  const target = new URLSearchParams(locationSearch).get('redirect')
  return target && WITHIN.test(target) ? target : null
}
