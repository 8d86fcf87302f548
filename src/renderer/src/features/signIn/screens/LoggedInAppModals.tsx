/*
 * Puts the sign-in dialog over the workspace while auth.showLoginModal is set, and draws nothing
 * otherwise. signInProps turns auth into the props of the form, and closing goes back to auth,
 * which owns the flag.
 */
import { AppModal } from '@renderer/kit/controls/AppModal'
import type { AuthSessionController, MicrosoftSignIn } from '../authSessionTypes'
import { SignInForm, type SignInProps, usePasswordReset } from './SignInForm'
import { signInProps } from './signInProps'

interface LoggedInAppModalsProps {
  auth: AuthSessionController & MicrosoftSignIn
  isBusy: boolean
}

/** The sign-in dialog over the workspace, when something in it asks for a sign-in. */
export const LoggedInAppModals = ({ auth, isBusy }: LoggedInAppModalsProps) =>
  auth.showLoginModal && (
    <LoginModal {...signInProps(auth, isBusy)} onClose={auth.closeLoginModal} />
  )

interface LoginModalProps extends SignInProps {
  onClose(): void
}

/** Signing in without leaving the page behind. */
function LoginModal({ onClose, ...props }: LoginModalProps) {
  // Held by the dialog and not by the form, because the title depends on it too. Passing the same
  // value down makes heading and form switch together.
  const reset = usePasswordReset()
  const isResetting = reset[0] === 'open'
  // Serves as the visible title and as the accessible name, so the two cannot differ.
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
