/*
 * Maps the session controller's names to the props of the sign-in form, with `isBusy` supplied by
 * the caller. The controller's functions are handed over detached from it, so they must not rely
 * on `this`. `onCancelBrowser` is present just while a browser is awaited, and its presence is
 * what makes the form show the waiting notice.
 */
import type { AuthSessionController, MicrosoftSignIn } from '../authSessionTypes'
import type { SignInProps } from './SignInForm'

/** What the session controller has for a sign-in form. */
export function signInProps(
  auth: AuthSessionController & MicrosoftSignIn,
  isBusy: boolean,
): SignInProps {
  const { googleSignInEnabled, microsoftSignInEnabled } = auth.publicCapability
  return {
    authConfigReady: auth.authConfigReady,
    emailConfigured: auth.emailConfigured,
    googleSignInEnabled,
    microsoftSignInEnabled,
    email: auth.loginEmail,
    password: auth.loginPassword,
    error: auth.loginError,
    isBusy,
    onEmailChange: auth.setLoginEmail,
    onPasswordChange: auth.setLoginPassword,
    onSubmit: auth.submitLogin,
    onGoogleLogin: auth.submitGoogleLogin,
    onMicrosoftLogin: auth.submitMicrosoftLogin,
    onCancelBrowser: auth.isBrowserAwaited ? auth.cancelBrowserSignIn : undefined,
    onOpenRegister: auth.openRegisterPage,
    onRequestPasswordReset: auth.requestPasswordReset,
    onConfirmPasswordReset: auth.confirmPasswordReset,
  }
}
