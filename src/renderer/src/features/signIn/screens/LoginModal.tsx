/*
 * Shows the sign-in form in a dialog that also covers the password reset. The parent decides when
 * it is mounted and handles closing, also by a click on the backdrop.
 */
import { AppModal } from '@renderer/kit/controls/AppModal'
import { SignInForm, type SignInProps, usePasswordReset } from './SignInForm'

interface LoginModalProps extends SignInProps {
  onClose(): void
}

/** Signing in without leaving the page behind. */
export function LoginModal({ onClose, ...props }: LoginModalProps) {
  // One reset state for the title and the form: once its first item is 'open', the heading changes
  // and the login description goes.
  const reset = usePasswordReset()
  const isResetting = reset[0] === 'open'
  const heading = isResetting ? 'Reset your password' : 'Welcome back'
  return (
    <AppModal
      ariaLabel={heading}
      title={heading}
      description={isResetting ? undefined : 'Log in to continue to Loomwell.'}
      closeLabel="Close login modal"
      closeOnBackdrop
      onClose={onClose}
    >
      <SignInForm
        {...props}
        reset={reset}
        isDialog
        register={{ question: 'Need an account?', answer: 'Register with an approved work email' }}
      />
    </AppModal>
  )
}
