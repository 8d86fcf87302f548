import { latest } from '@shared/async/latest'
import { onceSeen } from '@renderer/kit/lib/firstScreen'
import { defaultAuthRuntimeConfig, readAuthRuntimeConfig } from '@renderer/services/loomwell/auth'
import {
  defaultPublicCapability,
  readPublicCapability,
} from '@renderer/services/loomwell/capabilities'
import {
  createLoomwellTransport,
  type LoomwellTransport,
} from '@renderer/services/loomwell/transport'
import type { AuthContext } from '../authContext'

/** The deployment that the window shows, for people who have not signed in yet. */
export interface ShownDeployment {
  readonly origin: string
  /** Null on the web. */
  readonly instanceId: string | null
  /** Its requests end when the window turns elsewhere. */
  readonly transport: LoomwellTransport
  readonly signal: AbortSignal
  /** Resolves when the deployment has said how to sign in; fails when it does not. */
  readonly configRead: Promise<void>
}

export interface ShownDeployments {
  current(): ShownDeployment | null
  /**
   * Reads what the deployment offers, unless the window shows it already. Whoever is signed in sees nothing of that, and
   * their workspace comes first.
   */
  select(origin: string, instanceId: string | null, isSignedIn?: boolean): ShownDeployment
  clear(): void
}

/** What holds until a deployment has spoken. A password typed for another deployment is cleared. */
const untouched = {
  loginPassword: '',
  loginError: '',
  registerPassword: '',
  registerError: '',
  authRuntimeConfig: defaultAuthRuntimeConfig,
  publicCapability: defaultPublicCapability,
  registrationVerificationError: '',
  registrationVerificationNotice: '',
}

export function createShownDeployments({
  store,
  platform,
  challenges,
}: AuthContext): ShownDeployments {
  const nextSignal = latest()
  let current: ShownDeployment | null = null
  let isConfigMissing = false

  async function readConfig(transport: LoomwellTransport, signal: AbortSignal, isSignedIn = false) {
    isConfigMissing = false
    if (isSignedIn) await new Promise<void>(onceSeen)
    const capability = readPublicCapability(transport)
    try {
      const authRuntimeConfig = await readAuthRuntimeConfig(transport)
      if (!signal.aborted) store.setState({ authRuntimeConfig })
    } catch (failure) {
      if (!signal.aborted) {
        isConfigMissing = true
        console.warn('Unable to load Loomwell auth config.', failure)
      }
      throw failure
    } finally {
      // Every way to sign in appears at once.
      const publicCapability = await capability
      if (!signal.aborted) store.setState({ publicCapability, authConfigReady: true })
    }
  }

  /** A deployment that did not answer may do so by now. */
  function readMissingConfig({ transport, origin, signal }: ShownDeployment) {
    platform.brandings.clearBrandingCache(origin)
    readConfig(transport, signal).catch(() => undefined)
  }

  return {
    current: () => current,
    select(origin, instanceId, isSignedIn) {
      if (current?.origin === origin && current.instanceId === instanceId) {
        if (isConfigMissing) readMissingConfig(current)
        return current
      }
      const signal = nextSignal()
      const transport = createLoomwellTransport({ apiBase: `${origin}/v1`, signal }, platform)
      store.setState({
        ...untouched,
        configuredBaseUrl: origin,
        authConfigReady: false,
        registrationChallenge: challenges.read(origin),
      })
      const configRead = readConfig(transport, signal, isSignedIn)
      configRead.catch(() => undefined)
      current = { origin, instanceId, transport, signal, configRead }
      return current
    },
    clear() {
      if (!current) return
      nextSignal.abort()
      current = null
      store.setState({
        ...untouched,
        configuredBaseUrl: null,
        authConfigReady: true,
        registrationChallenge: null,
      })
    },
  }
}
