/*
 * Chooses which step of a registration the window shows and gives each the same frame and the same
 * form props. The order of the checks decides: closed registration comes first, then a pending
 * challenge, then the choice to enter a code that somebody already has, and last the ordinary
 * form. The first two follow from auth, so the screen changes by itself when auth does; only
 * hasCode is kept here.
 */
import { type FormEvent, useState } from 'react'
import { useBranding } from '@renderer/features/branding'
import { Button } from '@renderer/kit/controls/Button'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { useNavigate } from '@renderer/kit/router/Router'
import { useWindowStatus } from '@renderer/services/workspace/windowStatus'
import { AuthScreen, type BackAction } from '../screens/AuthScreen'
import { useFormFocus } from '../screens/useFormFocus'
import { useAuth } from '../useAuth'
import { AccountFields, type RegisterFormProps } from './AccountFields'
import { RegistrationForm } from './RegistrationForm'
import { emptyCode, VerificationCode } from './VerificationCode'
import { VerificationForm } from './VerificationForm'

/** Opening an account on the deployment that the window shows. */
export function Register() {
  const auth = useAuth()
  const { appBusy } = useWindowStatus()
  const navigate = useNavigate()
  const branding = useBranding()
  // Starts false each time the page is mounted; the ordinary form sets it and the back action of
  // the recovery screen clears it.
  const [hasCode, setHasCode] = useState(false)
  // Before authReady nothing may be sent, even though the window is not busy and the button shows
  // no loading.
  const isDisabled = appBusy || !auth.authReady
  const frame = { branding, detail: 'Account Access' }
  const toWorkspace: BackAction = { label: 'Back to workspace', onClick: () => navigate('/') }
  const form = { auth, isBusy: appBusy, isDisabled }

  // Waits for authReady, so that people see the disabled form and no notice of closed registration
  // while auth is still getting ready.
  if (auth.authReady && !auth.registrationEnabled) {
    return (
      <AuthScreen
        {...frame}
        label="Registration disabled"
        back={toWorkspace}
        heading="Registration is closed"
        text="New user registration is currently disabled. Contact your administrator."
      />
    )
  }

  // Stands before hasCode: once a challenge is pending, its own form takes over even if the
  // recovery screen was open.
  if (auth.registrationChallengePending) {
    return (
      <AuthScreen
        {...frame}
        label="Verify your email"
        back={{
          label: 'Restart registration',
          onClick: auth.restartRegistration,
          waiting: isDisabled,
        }}
        heading="Check your email"
        text="Enter the six-digit verification code we sent to your email address to finish creating your account."
      >
        <VerificationForm {...form} />
      </AuthScreen>
    )
  }

  if (hasCode) {
    return (
      <AuthScreen
        {...frame}
        label="Use your verification code"
        isLong
        back={{
          label: 'Back to registration',
          // Takes the recovery form down and its typed code with it, while the account fields keep
          // what auth holds.
          onClick: () => setHasCode(false),
          waiting: isDisabled,
        }}
        heading="Use your verification code"
        text="Enter your details again, with the six-digit code from our email."
      >
        <RecoveryForm {...form} />
      </AuthScreen>
    )
  }

  return (
    <AuthScreen
      {...frame}
      label="Register"
      isLong
      back={{ ...toWorkspace, waiting: isDisabled }}
      heading="Create your workspace account"
      text={
        auth.inviteRequired
          ? 'Create your account with the invite code shared by your workspace admin.'
          : 'Enter your email address to create an account.'
      }
    >
      <RegistrationForm {...form} onHasCode={() => setHasCode(true)} />
    </AuthScreen>
  )
}

/** Finishes a registration that was begun elsewhere, or before the window was closed. */
function RecoveryForm({ auth, isBusy, isDisabled }: RegisterFormProps) {
  // Holds the parts of the code only as long as this form is mounted.
  const [code, setCode] = useState(emptyCode)
  const form = useFormFocus(isDisabled)

  function submit(event: FormEvent) {
    event.preventDefault()
    // Sends the code as one string; the details are not passed because auth already has them.
    void auth.recoverRegistrationWithCode(code.join(''))
  }

  return (
    <form ref={form} className="auth-form" noValidate onSubmit={submit}>
      <AccountFields auth={auth} isDisabled={isDisabled} />
      <VerificationCode value={code} disabled={isDisabled} onChange={setCode} />
      {auth.registrationRecoveryError && (
        <FormMessage role="alert">{auth.registrationRecoveryError}</FormMessage>
      )}
      <Button type="submit" variant="primary" size="lg" block loading={isBusy} waiting={isDisabled}>
        Finish registration
      </Button>
    </form>
  )
}
