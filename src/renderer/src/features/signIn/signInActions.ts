/*
 * Turns the forms' buttons into sign-ins and writes their errors to the store. Password and
 * provider sign-ins share one path: the flow's `request` runs the call, `enter` keeps the
 * response, and `finish` closes the forms only when it was kept. A provider is reached through the
 * system browser where a bridge exists and through a popup otherwise. Cancelling a browser sign-in
 * ends the wait here, while the answer under way stays on record for a later attempt.
 */
import { latest } from '@shared/async/latest'
import { untilAborted } from '@shared/async/untilAborted'
import {
  googleSignIn,
  microsoftSignIn,
  type SignInProvider,
} from '@renderer/services/loomwell/auth'
import type { LoomwellTransport } from '@renderer/services/loomwell/transport'
import type { AuthResponse } from '@renderer/services/session/authRecords'
import type { AuthContext } from './authContext'
import { formatAuthUiError, formatRegistrationError, SignInError } from './authErrors'
import type { AuthSessionController, MicrosoftSignIn } from './authSessionTypes'
import { inviteKeyOf } from './authState'
import { signInWithPopup, type OpenPopup } from './providerSignIn'
import type { SignInFlow, SignInMode } from './signInFlow'

type SignInActions = Pick<
  AuthSessionController,
  | 'openLoginModal'
  | 'closeLoginModal'
  | 'openRegisterPage'
  | 'submitLogin'
  | 'submitGoogleLogin'
  | 'submitGoogleRegister'
  | 'cancelBrowserSignIn'
> &
  MicrosoftSignIn

/** Signing in by e-mail and password, or with an account elsewhere. */
export function createSignInActions(
  { store, host, platform }: AuthContext,
  { request, enter, finish }: SignInFlow,
  openPopup: OpenPopup,
): SignInActions {
  const nextBrowserSignIn = latest()
  // Browser sign-ins without an answer yet, cancelled ones included. An entry leaves when its own
  // answer settles, not when the person cancels.
  const begunInBrowser = new Set<{ provider: SignInProvider; answer: Promise<AuthResponse> }>()

  /** People may cancel a sign-in here, begin another, and then go on in the browser's tab of the first. */
  function startInBrowser(
    provider: SignInProvider,
    transport: LoomwellTransport,
    inviteKey?: string,
  ): Promise<AuthResponse> {
    // Collected before the new one is added, so it holds earlier attempts only, and only those
    // with the same provider.
    const earlier = [...begunInBrowser].filter((each) => each.provider === provider)
    const begun = { provider, answer: provider.startDesktop(transport, inviteKey) }
    begunInBrowser.add(begun)
    const forget = () => void begunInBrowser.delete(begun)
    // Handles both outcomes, so a cancelled attempt that fails later does not surface as an
    // unhandled rejection.
    begun.answer.then(forget, forget)
    const never = () => new Promise<never>(() => {})
    // The first success wins, whichever tab it comes from. Say the first attempt is cancelled and
    // a second begun: finishing in the first tab signs the person in. If the first fails instead,
    // `never` keeps that failure out of the race, and only the second can still fail it.
    return Promise.race([begun.answer, ...earlier.map(({ answer }) => answer.catch(never))])
  }

  /** Somebody who closes the page there would otherwise wait for minutes. */
  async function signInWithBrowser(
    provider: SignInProvider,
    transport: LoomwellTransport,
    inviteKey?: string,
  ) {
    const signal = nextBrowserSignIn()
    store.setState({ isBrowserAwaited: true })
    try {
      // The provider call gets no signal, so cancelling abandons the wait and not the call.
      return await untilAborted(startInBrowser(provider, transport, inviteKey), signal)
    } catch (failure) {
      // A real failure goes on unchanged. After a cancellation, whatever was thrown is replaced by
      // a message that names the provider.
      if (!signal.aborted) throw failure
      throw new SignInError(`${provider.label} authorization was cancelled.`)
    } finally {
      store.setState({ isBrowserAwaited: false })
    }
  }

  async function signInWith(provider: SignInProvider, mode: SignInMode, inviteKey?: string) {
    const isLogin = mode === 'login'
    const showError = (error: string) =>
      store.setState(isLogin ? { loginError: error } : { registerError: error })
    // Clears what the last attempt left behind; login and registration each have their own error
    // field.
    showError('')
    await request(
      async (_, deployment) => {
        const { transport } = deployment
        const response = await (platform.bridge
          ? signInWithBrowser(provider, transport, inviteKey)
          : signInWithPopup(provider, inviteKey, { transport, openPopup, clock: platform.clock }))
        // A response alone is not a session. When `enter` returns false the form stays open and
        // says so, instead of moving on as if somebody were signed in.
        if (await enter(response, deployment)) return finish(mode)
        const action = isLogin ? 'Login' : 'Registration'
        showError(`${action} succeeded but tokens were not persisted in client storage.`)
      },
      (failure) => {
        const { label } = provider
        const fallback = `Unable to start ${label} sign-in. Please try again.`
        showError(
          isLogin
            ? formatAuthUiError(failure, fallback)
            : formatRegistrationError(
                failure,
                `Unable to register with ${label}. Please try again.`,
              ),
        )
      },
    )
  }

  async function registerWith(provider: SignInProvider) {
    const inviteKey = inviteKeyOf(store.getState())
    // Stops before a browser or popup opens. Any other result, `undefined` included, is passed on
    // to the provider.
    if (inviteKey === '') {
      const registerError = `Enter your invite key to register with ${provider.label}.`
      return store.setState({ registerError })
    }
    await signInWith(provider, 'register', inviteKey)
  }

  return {
    openLoginModal: () => store.setState({ showLoginModal: true, loginError: '' }),
    // Drops the password but keeps the address for the next time the dialog opens.
    closeLoginModal: () =>
      store.setState({ showLoginModal: false, loginPassword: '', loginError: '' }),
    openRegisterPage() {
      store.setState({ showLoginModal: false, registerError: '', loginError: '' })
      host.current.navigate('/register')
    },

    async submitLogin(event) {
      // Otherwise the browser would submit the form itself and reload the page.
      event.preventDefault()
      const { loginEmail, loginPassword } = store.getState()
      const email = loginEmail.trim()
      // Trimming the password serves this test alone. Three blanks are refused as empty, while a
      // password with a blank in front is sent with it; the address is sent trimmed.
      if (!email || !loginPassword.trim()) {
        return store.setState({ loginError: 'Enter email and password.' })
      }
      store.setState({ loginError: '' })
      await request(
        async (client, deployment) => {
          // Blanks around a password belong to it: it was registered as typed.
          const response = await client.authLogin(email, loginPassword)
          if (await enter(response, deployment)) return finish('login')
          const loginError = 'Login succeeded but tokens were not persisted in client storage.'
          store.setState({ loginError })
        },
        (failure) =>
          store.setState({
            loginError: formatAuthUiError(failure, 'Unable to log in. Please try again.'),
          }),
      )
    },

    submitGoogleLogin: () => signInWith(googleSignIn, 'login'),
    submitMicrosoftLogin: () => signInWith(microsoftSignIn, 'login'),
    submitGoogleRegister: () => registerWith(googleSignIn),
    submitMicrosoftRegister: () => registerWith(microsoftSignIn),
    cancelBrowserSignIn: nextBrowserSignIn.abort,
  }
}
