/*
 * Frames the sign-in form as a whole screen with the deployment's branding. It holds the reset
 * state for the form, because the heading, the text and the back button change with it.
 */
import { useBranding } from '@renderer/features/branding'
import { AuthScreen } from './AuthScreen'
import { SignInForm, type SignInProps, usePasswordReset } from './SignInForm'

interface SignInScreenProps extends SignInProps {
  /** It is known whether somebody is signed in. */
  authReady: boolean
  /** Always shown: a deployment chooses its name itself. */
  baseUrl: string | null
  onBack(): void
}

export function SignInScreen({ authReady, baseUrl, onBack, ...props }: SignInScreenProps) {
  const branding = useBranding()
  const reset = usePasswordReset()
  const [resetState, setReset] = reset
  // While this holds, going back only closes the reset. It sets `left` instead of `none`, so an
  // error from before the reset does not reappear above the fields.
  const isResetting = resetState === 'open'
  return (
    <AuthScreen
      back={{
        label: 'Go back',
        onClick: isResetting ? () => setReset('left') : onBack,
        waiting: props.isBusy,
      }}
      branding={branding}
      detail={baseUrl}
      heading={isResetting ? 'Reset your password' : 'Welcome back'}
      text={isResetting ? undefined : `Sign in to continue to ${branding.displayName}.`}
    >
      <SignInForm
        {...props}
        reset={reset}
        isWaiting={!authReady}
        register={{ question: `New to ${branding.displayName}?`, answer: 'Create an account' }}
      />
    </AuthScreen>
  )
}
