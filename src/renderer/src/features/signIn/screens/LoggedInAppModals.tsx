import type { AuthSessionController, MicrosoftSignIn } from '../authSessionTypes'
import { LoginModal } from './LoginModal'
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
