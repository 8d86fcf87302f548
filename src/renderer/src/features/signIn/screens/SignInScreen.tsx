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
  const isResetting = reset[0] === 'open'
  return (
    <AuthScreen
      back={{
        label: 'Go back',
        onClick: onBack,
        disabled: props.isBusy || isResetting,
        reason: isResetting ? 'Set a new password to return to signing in.' : undefined,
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
