/*
 * Holds the values behind the sign-in screens in one vanilla zustand store. Its shape is taken
 * from the controller's interface: the methods are dropped, and so are the values that can be
 * worked out from others. Those are computed from a state on demand, so no writer has to keep them
 * in step.
 */
import { createStore, type StoreApi } from 'zustand/vanilla'
import { defaultAuthRuntimeConfig } from '@renderer/services/loomwell/auth'
import { defaultPublicCapability } from '@renderer/services/loomwell/capabilities'
import type { AuthSessionController } from './authSessionTypes'

/**
 * Mapping a name to `never` removes it, so `loginEmail` stays and `setLoginEmail` goes. Parameters
 * of type `never[]` let a function with any parameters match.
 */
type Values<Whole> = {
  [
    Name in keyof Whole as Whole[Name] extends (...args: never[]) => unknown ? never : Name
  ]: Whole[Name]
}
/**
 * A new plain value in the controller's interface lands here by itself, and the store then fails
 * to compile until it gets a first value.
 */
type AuthValues = Values<AuthSessionController>
type DerivedValue =
  | 'isLoggedIn'
  | 'currentUserName'
  | 'currentUserRole'
  | 'registrationEnabled'
  | 'inviteRequired'
  | 'emailConfigured'
  | 'registrationChallengePending'

/**
 * The challenge itself is kept, and whether one is pending follows from it being non-null.
 */
export interface AuthState extends Omit<AuthValues, DerivedValue> {
  /** Stands for a registration that awaits the code from an e-mail. */
  registrationChallenge: string | null
  /** Only now it is clear which screen comes first. */
  hasStarted: boolean
}

/**
 * Anyone who holds this can write to it.
 */
export type AuthStore = StoreApi<AuthState>

/** With the address that was used last, its session is about to be looked for. */
export const createAuthStore = (lastBaseUrl: string | null, firstAddress = ''): AuthStore =>
  createStore<AuthState>()(() => ({
    session: null,
    accessToken: null,
    currentUser: null,

    configuredBaseUrl: null,
    health: null,
    authScreenStep: lastBaseUrl ? 'checking_session' : 'connect',
    authReady: false,
    authConfigReady: false,
    authRuntimeConfig: defaultAuthRuntimeConfig,
    publicCapability: defaultPublicCapability,
    appConnectionStatus: null,

    loomwellUrlInput: lastBaseUrl ?? firstAddress,
    loomwellUrlError: '',
    activeInstanceId: null,
    otherDeployments: [],
    isAddingDeployment: false,
    isKeychainLocked: false,
    canCancelAddDeployment: false,

    showLoginModal: false,
    loginEmail: '',
    loginPassword: '',
    loginError: '',
    isBrowserAwaited: false,

    registerEmail: '',
    registerPassword: '',
    registerFullName: '',
    registerInviteKey: '',
    registerError: '',
    registrationChallenge: null,
    registrationVerificationError: '',
    registrationVerificationNotice: '',
    registrationRecoveryError: '',

    hasStarted: false,
  }))

/** What follows from the rest. */
export function derivedValues(state: AuthState): Pick<AuthValues, DerivedValue> {
  // Empty text counts as missing here: a `full_name` of '' falls through to the e-mail address,
  // and without a user the name is 'User'.
  const { currentUser, publicCapability, authRuntimeConfig } = state
  // While the policy is unknown, the runtime configuration decides whether registration is open,
  // and an invite counts as required even if `publicCapability.inviteRequired` is false.
  const { registrationPolicyAvailable: isPolicyKnown } = publicCapability
  return {
    isLoggedIn: state.session !== null,
    currentUserName: currentUser?.full_name || currentUser?.email || 'User',
    currentUserRole: currentUser?.role || 'member',
    registrationEnabled: (isPolicyKnown ? publicCapability : authRuntimeConfig).registrationEnabled,
    inviteRequired: !isPolicyKnown || publicCapability.inviteRequired,
    emailConfigured: publicCapability.emailConfigured,
    registrationChallengePending: state.registrationChallenge !== null,
  }
}

/** In capitals, as the field shows it. Absent where nobody needs one. */
export const inviteKeyOf = (state: AuthState): string | undefined =>
  derivedValues(state).inviteRequired ? state.registerInviteKey.trim().toUpperCase() : undefined
