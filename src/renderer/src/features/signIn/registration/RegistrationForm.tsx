/*
 * Draws the form for a new account, with registration through Google or Microsoft below it. It
 * keeps no values of its own: the fields, errors and handlers come from auth, the busy and
 * disabled flags from the parent. The password decides whether the submit button is offered, the
 * deployment's capabilities and the invite key decide about the providers. While a browser sign-in
 * is awaited, a line to cancel it is shown and the link for people who already have a code is
 * hidden.
 */
import { AuthDivider } from '../screens/AuthDivider'
import { BrowserWait } from '../screens/BrowserWait'
import { SocialLoginButtons } from '../screens/SocialLoginButtons'
import { useFormFocus } from '../screens/useFormFocus'
import { Button } from '@renderer/kit/controls/Button'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { AccountFields, type RegisterFormProps } from './AccountFields'
import { isGoodPassword } from './passwordChecks'

interface RegistrationFormProps extends RegisterFormProps {
  /** The person has a code from a registration that this window knows nothing of. */
  onHasCode(): void
}

export function RegistrationForm({ auth, isBusy, isDisabled, onHasCode }: RegistrationFormProps) {
  const form = useFormFocus(isDisabled)
  // Every check has to pass. "abc12345" has the length, letters and digits but no symbol, so the
  // button gets the sentence as its disabled value; a good password gives false there.
  const isGood = isGoodPassword(auth.registerPassword)
  return (
    <>
      <form ref={form} className="auth-form" noValidate onSubmit={auth.submitRegister}>
        <AccountFields auth={auth} isDisabled={isDisabled} />
        {auth.registerError && (
          <FormMessage role="alert" className="auth-notice">
            {auth.registerError}
          </FormMessage>
        )}
        <Button
          type="submit"
          variant="primary"
          size="lg"
          block
          loading={isBusy}
          waiting={isDisabled}
          disabled={!isGood && 'Choose a password that meets the requirements.'}
        >
          Create account
        </Button>
      </form>
      <ProviderChoice auth={auth} isDisabled={isDisabled} />
      {auth.isBrowserAwaited && <BrowserWait onCancel={auth.cancelBrowserSignIn} />}
      {auth.emailConfigured && !auth.isBrowserAwaited && (
        <p className="auth-alternative">
          Already have a verification code?{' '}
          <Button variant="link" waiting={isDisabled} onClick={onHasCode}>
            Finish registration
          </Button>
        </p>
      )}
    </>
  )
}

function ProviderChoice({ auth, isDisabled }: Omit<RegisterFormProps, 'isBusy'>) {
  const { googleSignInEnabled, microsoftSignInEnabled } = auth.publicCapability
  // The divider goes together with the buttons, so that no "or" is left with nothing below it.
  if (!googleSignInEnabled && !microsoftSignInEnabled) return null
  // Spaces alone count as no key. Where no invite is required this is false, whatever the field
  // holds.
  const lacksKey = auth.inviteRequired && !auth.registerInviteKey.trim()
  return (
    <>
      <AuthDivider />
      <SocialLoginButtons
        google={googleSignInEnabled ? auth.submitGoogleRegister : undefined}
        microsoft={microsoftSignInEnabled ? auth.submitMicrosoftRegister : undefined}
        waiting={isDisabled}
        disabled={lacksKey && 'Enter your invite key first.'}
      />
    </>
  )
}
