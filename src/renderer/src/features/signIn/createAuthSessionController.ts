/*
 * Wires the parts of signing in around one store and hands them out as a single object of actions.
 * The parts share a context with the store, the platform and the window's newest options; the
 * bridge decides whether deployments come from the roster or from the web page's own storage.
 * Actions write to the store, which the user interface reads. `start` has to run before the first
 * screen is settled, and the function it returns ends the session and the work around it.
 */
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import type { StoredValues } from '@renderer/kit/lib/storedValues'
import { createAuthClient } from '@renderer/services/loomwell/auth'
import { failureMessage } from '@renderer/services/loomwell/transport'
import { forgetPersonalValues } from '@renderer/services/session/personalValues'
import { storedSignIn } from '@renderer/services/session/signInRecord'
import { createAddressForm } from './addressForm'
import type { AuthContext, AuthPlatform } from './authContext'
import type { AuthSessionController, AuthSessionOptions, MicrosoftSignIn } from './authSessionTypes'
import { createAuthStore, type AuthState } from './authState'
import { createCurrentSession } from './deployments/currentSession'
import type { Deployments } from './deployments/deployments'
import { createLastDeployment } from './deployments/lastDeployment'
import { createRosterDeployments } from './deployments/rosterDeployments'
import { createShownDeployments } from './deployments/shownDeployment'
import { createWebDeployments } from './deployments/webDeployments'
import type { OpenPopup } from './providerSignIn'
import { createRegistrationActions } from './registrationActions'
import { createRegistrationChallenges } from './registrationChallenge'
import { createSignInActions } from './signInActions'
import { createSignInFlow } from './signInFlow'

/**
 * `options` is just the first set, which `setOptions` replaces later; the other values stay for
 * the controller's whole life.
 */
export interface AuthSessionDeps {
  platform: AuthPlatform
  options: AuthSessionOptions
  /** Stands in the form before anybody has connected. A web page comes from its deployment: nobody has to type that. */
  firstAddress?: string
  /** Outlives the page. */
  localValues: StoredValues
  /** Outlives a reload. */
  sessionValues: StoredValues
  openPopup: OpenPopup
  notify: AuthContext['notify']
  log: AuthContext['log']
}

/**
 * The counterpart of the store's type: here the functions stay and the plain values go.
 */
type Actions<Whole> = {
  [
    Name in keyof Whole as Whole[Name] extends (...args: never[]) => unknown ? Name : never
  ]: Whole[Name]
}

/** Everything that a window does about signing in; its hook only shows the store. */
export interface AuthSession extends Actions<AuthSessionController>, MicrosoftSignIn {
  readonly store: ReadableStore<AuthState>
  /** Returns a function that ends everything that runs. */
  start(): () => void
  /** The window around the controller has changed. */
  setOptions(options: AuthSessionOptions): void
}

export function createAuthSessionController(deps: AuthSessionDeps): AuthSession {
  const { platform, notify, log } = deps
  // The parts share this object and read `current` when they need it. Handing them the options
  // directly would leave them calling outdated callbacks after `setOptions`.
  const host = { current: deps.options }
  const lastDeployment = createLastDeployment(deps.localValues)
  // A remembered address makes the store begin at 'checking_session'; without one it begins at
  // 'connect', with `firstAddress` in the field.
  const store = createAuthStore(lastDeployment.read(), deps.firstAddress)
  const context: AuthContext = {
    store,
    platform,
    host,
    challenges: createRegistrationChallenges(deps.sessionValues),
    lastDeployment,
    whileBusy: busyMarker(host),
    notify,
    log,
  }
  const shown = createShownDeployments(context)
  // The session needs the deployments to renew its token, and they need the session to show it.
  // The arrow function breaks this circle, but it must not be called before `deployments` is
  // assigned on the next line.
  const session = createCurrentSession(context, () => deployments.renewSignIn())
  const deployments: Deployments = platform.bridge
    ? createRosterDeployments(context, platform.bridge, shown, session)
    : createWebDeployments(context, storedSignIn(deps.localValues), shown, session)
  const flow = createSignInFlow(context, deployments, shown)
  const addressForm = createAddressForm(context, deployments)

  // `set('loginEmail')` gives a setter that merges this one field into the state and leaves the
  // others as they are.
  const set =
    <Name extends keyof AuthState>(name: Name) =>
    (value: AuthState[Name]) =>
      store.setState({ [name]: value })

  // For actions that make no sense without a deployment; the error is not worded for a screen.
  const requireDeployment = () => {
    const deployment = shown.current()
    if (!deployment) throw new Error('No Deployment is connected.')
    return deployment
  }
  // Made anew for each call, so that a request goes to the deployment shown at that moment.
  const authClient = () => createAuthClient(requireDeployment().transport)

  return {
    store,
    setOptions(options) {
      host.current = options
    },
    start() {
      const stopDeployments = deployments.start()
      // With a bridge, the roster says which deployment is active, so the remembered address is
      // tried on the web alone.
      if (!platform.bridge) addressForm.resumeLastDeployment()
      store.setState({ hasStarted: true })
      // Attempts to connect end before the session is cleared, so that they don't bring up another
      // one behind it. Showing null also aborts the signal of the session that ran.
      return () => {
        addressForm.stopTrying()
        stopDeployments()
        session.show(null)
        shown.clear()
      }
    },

    submitLoomwellUrl: addressForm.submitLoomwellUrl,
    editLoomwellUrl: addressForm.editLoomwellUrl,
    backFromConnecting: addressForm.backFromConnecting,
    setLoomwellUrlInput: set('loomwellUrlInput'),
    // The interface returns nothing to wait for, so the promise is dropped and a rejection would
    // reach no caller.
    retrySavedSession: () => void deployments.retrySavedSession(),
    addAnotherDeployment: deployments.addAnotherDeployment,
    cancelAddDeployment: () => void deployments.cancelAddDeployment(),
    switchSavedDeployment: (instanceId) => void deployments.switchSavedDeployment(instanceId),

    ...createSignInActions(context, flow, deps.openPopup),
    setLoginEmail: set('loginEmail'),
    setLoginPassword: set('loginPassword'),
    // Being async turns the error for a missing deployment into a rejected promise, which the form
    // can handle like a failed request.
    requestPasswordReset: async (email) => authClient().requestPasswordReset(email),
    confirmPasswordReset: async (token, newPassword) =>
      authClient().confirmPasswordReset(token, newPassword),

    ...createRegistrationActions(context, flow),
    setRegisterEmail: set('registerEmail'),
    setRegisterPassword: set('registerPassword'),
    setRegisterFullName: set('registerFullName'),
    setRegisterInviteKey: set('registerInviteKey'),

    setCurrentUser: set('currentUser'),
    async logout() {
      // Taken before the first wait: signing out then concerns the deployment that was shown when
      // the person asked for it.
      const deployment = requireDeployment()
      try {
        await platform.roster.readyToLeave('logout')
      } catch (failure) {
        // What could not be saved would be lost.
        return host.current.setAppError(failureMessage(failure, 'Something could not be saved.'))
      }
      // Read before signing out, since the store may name nobody afterwards and the personal
      // values are filed under this id.
      const userId = store.getState().session?.userId
      await deployments.signOut(deployment)
      // The web has no roster to turn to, so the person gets the address form.
      if (!platform.bridge) deployments.editAddress()
      // A page hears of no change of name or logo while somebody works.
      platform.brandings.clearBrandingCache()
      // Replacing the entry keeps the Back button from returning to the page that was just left.
      host.current.navigate('/', { replace: true })
      if (userId) forgetPersonalValues(userId, deps.localValues, deps.sessionValues)
    },
  }
}

/** The window is busy as long as anything runs. */
function busyMarker(host: AuthContext['host']): AuthContext['whileBusy'] {
  // Runs may overlap. Two of them take the count through 1, 2, 1 and 0, and the window is told it
  // is idle at 0, not when the first one ends.
  let count = 0
  const change = (by: 1 | -1) => {
    count += by
    host.current.setBusy(count > 0)
  }
  return async (run) => {
    change(1)
    try {
      // Without `await`, the count would drop as soon as the promise exists, while the work still
      // runs.
      return await run()
    } finally {
      // A failed run counts down too, and its error goes on to the caller.
      change(-1)
    }
  }
}
