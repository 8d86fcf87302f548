import type { LoomwellBridge } from '@shared/bridge'
import type { PagePlatform } from '@renderer/services/session/platform'
import type { AuthSessionOptions } from './authSessionTypes'
import type { AuthStore } from './authState'
import type { LastDeployment } from './deployments/lastDeployment'
import type { RegistrationChallenges } from './registrationChallenge'

/** What signing in asks of the program. */
export interface AuthBridge {
  invoke: LoomwellBridge['invoke']
  events: LoomwellBridge['events']
  instances: Omit<LoomwellBridge['instances'], 'getActiveSession' | 'refreshBranding'>
  window: Pick<LoomwellBridge['window'], 'isDocumentWindow'>
}

export interface AuthPlatform extends Omit<PagePlatform, 'bridge'> {
  /** Absent on the web. */
  bridge?: AuthBridge
}

/** What the parts of the session controller work with. */
export interface AuthContext {
  readonly store: AuthStore
  readonly platform: AuthPlatform
  /** The window around the controller, as it is now. */
  readonly host: { readonly current: AuthSessionOptions }
  readonly challenges: RegistrationChallenges
  readonly lastDeployment: LastDeployment
  /** Marks the window as busy while this runs. */
  whileBusy<T>(run: () => Promise<T>): Promise<T>
  /** Notes a step for whoever looks into a failed sign-in; never an address, a password or a token. */
  log(step: string, details?: object): void
  /** Tells people something that no screen shows. */
  notify(message: string): void
}
