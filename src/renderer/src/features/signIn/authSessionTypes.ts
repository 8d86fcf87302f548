import type { FormEvent } from 'react'
import type { PublicInstance } from '@shared/bridge'
import type { DeploymentHealth } from '@shared/loomwellProtocol'
import type { Session } from '@shared/session'
import type {
  AuthRuntimeConfig,
  CurrentUser,
  PublicCapability,
} from '@renderer/services/session/authRecords'
import type { ChatConnectionStatus } from '@renderer/services/chatStream'

/** Which screen a person sees before the workspace. Signed in is no step: the step then rests at "signin". */
export type AuthScreenStep = 'connect' | 'checking_session' | 'signin' | 'connection_failed'

/** A form was sent; the page itself must not go anywhere for it. */
type Submission = Pick<FormEvent, 'preventDefault'>

type Navigate = (to: string, options?: { replace?: boolean }) => void

export interface AuthSessionOptions {
  navigate: Navigate
  /** The address's query, with its leading "?". */
  locationSearch: string
  setBusy(busy: boolean): void
  /** The empty text clears it. */
  setAppError(message: string): void
  /**
   * Called right before the record shows another session, or none: whoever keeps state for the one that
   * ends puts it away here, so that nothing of it is seen or sent under the next. A renewed token is the
   * same session.
   */
  onSessionChange(next: Session | null): void
  /** The person went back to the form for the deployment's address. */
  onBaseUrlEditing(): void
}

interface SessionState {
  /** Whom requests are made for; what services, caches and stored drafts take. */
  session: Session | null
  /** Changes with every renewal: requests take `session`, which always knows the newest. */
  accessToken: string | null
  currentUser: CurrentUser | null
  isLoggedIn: boolean
  currentUserName: string
  currentUserRole: string
  setCurrentUser(user: CurrentUser): void
  logout(): Promise<void>
}

interface DeploymentState {
  /** The origin of the deployment in use. */
  configuredBaseUrl: string | null
  health: DeploymentHealth | null
  authScreenStep: AuthScreenStep
  /** False while it is unknown whether somebody is signed in. */
  authReady: boolean
  authConfigReady: boolean
  authRuntimeConfig: AuthRuntimeConfig
  publicCapability: PublicCapability
  registrationEnabled: boolean
  inviteRequired: boolean
  emailConfigured: boolean
  appConnectionStatus: ChatConnectionStatus | null
}

/** Choosing a deployment, and the saved ones of the program's roster. */
interface ConnectionState {
  loomwellUrlInput: string
  setLoomwellUrlInput(value: string): void
  loomwellUrlError: string
  submitLoomwellUrl(event: Submission): Promise<void>
  editLoomwellUrl(): void
  backFromConnecting(): void
  retrySavedSession(): void
  /** Null on the web. */
  activeInstanceId: string | null
  /** Those besides the active one that somebody is signed in to. */
  otherDeployments: readonly PublicInstance[]
  isAddingDeployment: boolean
  /** The saved sign-in can't be read before the person unlocks the keychain. */
  isKeychainLocked: boolean
  canCancelAddDeployment: boolean
  addAnotherDeployment(): void
  cancelAddDeployment(): void
  switchSavedDeployment(instanceId: string): void
}

interface SignInForm {
  showLoginModal: boolean
  openLoginModal(): void
  closeLoginModal(): void
  openRegisterPage(): void
  loginEmail: string
  setLoginEmail(value: string): void
  loginPassword: string
  setLoginPassword(value: string): void
  loginError: string
  submitLogin(event: Submission): Promise<void>
  submitGoogleLogin(): Promise<void>
  /** The person signs in to a provider in their own browser; the program cannot see how far they are. */
  isBrowserAwaited: boolean
  cancelBrowserSignIn(): void
  requestPasswordReset(email: string): Promise<void>
  confirmPasswordReset(token: string, newPassword: string): Promise<void>
}

interface RegistrationForm {
  registerEmail: string
  setRegisterEmail(value: string): void
  registerPassword: string
  setRegisterPassword(value: string): void
  registerFullName: string
  setRegisterFullName(value: string): void
  registerInviteKey: string
  setRegisterInviteKey(value: string): void
  registerError: string
  /** An e-mailed code is awaited. */
  registrationChallengePending: boolean
  registrationVerificationError: string
  registrationVerificationNotice: string
  registrationRecoveryError: string
  submitRegister(event: Submission): Promise<void>
  submitGoogleRegister(): Promise<void>
  verifyRegistrationCode(code: string): Promise<void>
  recoverRegistrationWithCode(code: string): Promise<void>
  resendRegistrationCode(): Promise<void>
  restartRegistration(): void
}

/** The user interface's side of the session: what every screen before and around the workspace reads. */
export interface AuthSessionController
  extends SessionState, DeploymentState, ConnectionState, SignInForm, RegistrationForm {}

/** Signing in with Microsoft, for the sign-in and the registration forms. */
export interface MicrosoftSignIn {
  submitMicrosoftLogin(): Promise<void>
  submitMicrosoftRegister(): Promise<void>
}
