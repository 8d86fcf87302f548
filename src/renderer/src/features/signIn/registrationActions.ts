/*
 * Runs registration against a deployment and reports through the store what the forms show.
 * Submitting brings either a session or a challenge token, which is saved by origin and put into
 * the store; verifying and resending take it from the store. Recovery needs no challenge, as it
 * sends the account details again with the code. Sessions go through enter, and only when that
 * succeeds through finish.
 */
import { isRegistrationChallenge } from '@renderer/services/loomwell/auth'
import { isConflict } from '@renderer/services/loomwell/transport'
import type { AuthContext } from './authContext'
import { formatRegistrationError } from './authErrors'
import type { AuthSessionController } from './authSessionTypes'
import { inviteKeyOf } from './authState'
import type { SignInFlow } from './signInFlow'

type RegistrationActions = Pick<
  AuthSessionController,
  | 'submitRegister'
  | 'verifyRegistrationCode'
  | 'resendRegistrationCode'
  | 'recoverRegistrationWithCode'
  | 'restartRegistration'
>

const NO_CHALLENGE = 'This registration challenge is unavailable. Restart registration to continue.'
const INCOMPLETE_CODE = 'Enter the six-digit verification code.'

/**
 * Anchored at both ends: "123456" passes, "12345" and "123 456" do not.
 */
const isWholeCode = (code: string) => /^\d{6}$/.test(code)

/** Opening an account, with a code from an e-mail where the deployment wants one. */
export function createRegistrationActions(
  { store, host, challenges }: AuthContext,
  { request, enter, finish }: SignInFlow,
): RegistrationActions {
  function newAccount() {
    const state = store.getState()
    return {
      email: state.registerEmail.trim().toLowerCase(),
      password: state.registerPassword,
      fullName: state.registerFullName.trim() || undefined,
      inviteKey: inviteKeyOf(state),
    }
  }

  /** The account exists, but the browser does not keep the session: people sign in once more. */
  function askToSignIn(loginEmail: string, loginError: string) {
    store.setState({ loginEmail, loginError, showLoginModal: true })
    // Replaces the current history entry, so going back does not lead to the finished
    // registration.
    host.current.navigate('/', { replace: true })
  }

  // Writes both texts each time: an error wipes an older notice, a notice comes with an empty
  // error, and an empty call clears both.
  const showVerification = (
    registrationVerificationError: string,
    registrationVerificationNotice = '',
  ) => store.setState({ registrationVerificationError, registrationVerificationNotice })

  return {
    async submitRegister(event) {
      event.preventDefault()
      // Taken before the request starts, so edits made while it runs do not change what is sent.
      const account = newAccount()
      if (!account.email || !account.password) {
        return store.setState({ registerError: 'Enter email and password.' })
      }
      store.setState({ registerError: '', registrationRecoveryError: '' })
      await request(
        async (client, deployment) => {
          const answer = await client.authRegister(account)
          // The account still awaits its code. The token is saved under the origin as well as in
          // the store, because the store alone would not bring it back on a later conflict. The
          // password is dropped, as verifying takes just the challenge and the code.
          if (isRegistrationChallenge(answer)) {
            challenges.write(deployment.origin, answer.challenge_token)
            showVerification('')
            const registrationChallenge = answer.challenge_token
            return store.setState({ registrationChallenge, registerPassword: '' })
          }
          // When enter gives false, the registration has gone through all the same, so the message
          // speaks of the session and not of wrong details.
          if (await enter(answer, deployment)) return finish('register')
          store.setState({
            registerError:
              'Registration succeeded but tokens were not persisted in client storage.',
          })
        },
        (failure) => {
          // A conflict leads to the code step only if a token was saved for this deployment.
          // Without one there is nothing to verify against, and the conflict is worded like other
          // failures.
          const earlier = challenges.read(store.getState().configuredBaseUrl ?? '')
          if (earlier && isConflict(failure)) {
            const registrationVerificationNotice =
              'An earlier registration is still awaiting verification. Use its code or request another.'
            return store.setState({
              registrationChallenge: earlier,
              registrationVerificationNotice,
            })
          }
          const registerError = formatRegistrationError(
            failure,
            'Unable to register with those details. Please check your information and try again.',
          )
          store.setState({ registerError })
        },
      )
    },

    async verifyRegistrationCode(code) {
      const { registrationChallenge: challenge, registerEmail } = store.getState()
      // Comes before the check of the code, since even a whole code is of no use without a
      // challenge.
      if (!challenge) return showVerification(NO_CHALLENGE)
      if (!isWholeCode(code)) return showVerification(INCOMPLETE_CODE)
      showVerification('')
      await request(
        async (client, deployment) => {
          const response = await client.authRegisterVerify(challenge, code)
          if (await enter(response, deployment)) return finish('register')
          askToSignIn(
            registerEmail,
            'Email verified, but the session could not be saved. Sign in to continue.',
          )
        },
        (failure) =>
          showVerification(
            formatRegistrationError(
              failure,
              "That code couldn't be verified. Check it and try again, or restart registration if it has expired.",
            ),
          ),
      )
    },

    async resendRegistrationCode() {
      const { registrationChallenge: challenge } = store.getState()
      if (!challenge) return showVerification(NO_CHALLENGE)
      showVerification('')
      await request(
        async (client) => {
          // The answer is not looked at: the same careful notice follows whatever the server
          // returns, and it does not promise an e-mail.
          await client.authRegisterResend(challenge)
          showVerification('', 'If registration can continue, a verification email will be sent.')
        },
        () => showVerification('Unable to request another code. Please try again.'),
      )
    },

    async recoverRegistrationWithCode(code) {
      const account = newAccount()
      const showError = (registrationRecoveryError: string) =>
        store.setState({ registrationRecoveryError })
      // The code is checked before the details, so somebody who lacks both reads about the code
      // first.
      if (!isWholeCode(code)) return showError(INCOMPLETE_CODE)
      if (!account.email || !account.password) {
        return showError('Enter your email and password, then try again.')
      }
      // Recovery and the code step keep their texts in different fields, so both have to be
      // cleared for a new try.
      showError('')
      showVerification('')
      await request(
        async (client, deployment) => {
          const response = await client.authRegisterRecover({ ...account, code })
          if (await enter(response, deployment)) {
            // An error from an earlier try at registering would otherwise stay in the store after
            // this success.
            store.setState({ registerError: '' })
            return finish('register')
          }
          askToSignIn(
            account.email,
            'Registration succeeded but the session could not be saved. Sign in to continue.',
          )
        },
        (failure) =>
          showError(
            formatRegistrationError(
              failure,
              'Unable to recover your account with those details. Check the code and try again.',
            ),
          ),
      )
    },

    restartRegistration() {
      // Clears the store only. The saved token stays, so a later conflict on the same deployment
      // can still pick it up. The address, name and invite key stay as well; the password has to
      // be typed again.
      showVerification('')
      store.setState({ registrationChallenge: null, registerError: '', registerPassword: '' })
    },
  }
}
