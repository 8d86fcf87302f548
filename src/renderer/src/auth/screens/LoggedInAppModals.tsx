import type { AuthSessionController, MicrosoftSignIn } from '../authSessionTypes'

interface LoggedInAppModalsProps {
  auth: AuthSessionController & MicrosoftSignIn
  isBusy: boolean
}

/** The sign-in dialog over the workspace, when something in it asks for a sign-in. */
export const LoggedInAppModals = (_props: LoggedInAppModalsProps) => null
