import { latest } from '@shared/async/latest'
import { defaultAuthRuntimeConfig, readAuthRuntimeConfig } from '@renderer/services/loomwell/auth'
import {
  defaultPublicCapability,
  readPublicCapability,
} from '@renderer/services/loomwell/capabilities'
import {
  createLoomwellTransport,
  type LoomwellTransport,
} from '@renderer/services/loomwell/transport'
import type { AuthContext } from './authContext'

/** The deployment that the window shows, for people who have not signed in yet. */
export interface FocusedDeployment {
  readonly origin: string
  /** Null on the web. */
  readonly instanceId: string | null
  /** Its requests end when the window turns elsewhere. */
  readonly transport: LoomwellTransport
  readonly signal: AbortSignal
  /** Resolves when the deployment has said how to sign in; fails when it does not. */
  readonly configRead: Promise<void>
}

export interface Focus {
  current(): FocusedDeployment | null
  /** Reads what the deployment offers, unless the window shows it already. */
  turnTo(origin: string, instanceId: string | null): FocusedDeployment
  turnAway(): void
}

/** What holds until a deployment has spoken. */
const unknown = {
  authRuntimeConfig: defaultAuthRuntimeConfig,
  publicCapability: defaultPublicCapability,
  registrationVerificationError: '',
  registrationVerificationNotice: '',
}

export function createFocus({ store, platform, challenges }: AuthContext): Focus {
  const nextSignal = latest()
  let current: FocusedDeployment | null = null

  async function readConfig(transport: LoomwellTransport, signal: AbortSignal) {
    try {
      const authRuntimeConfig = await readAuthRuntimeConfig(transport)
      if (!signal.aborted) store.setState({ authRuntimeConfig })
    } finally {
      if (!signal.aborted) store.setState({ authConfigReady: true })
    }
  }

  return {
    current: () => current,
    turnTo(origin, instanceId) {
      if (current?.origin === origin && current.instanceId === instanceId) return current
      const signal = nextSignal()
      const transport = createLoomwellTransport({ apiBase: `${origin}/v1`, signal }, platform)
      store.setState({
        ...unknown,
        configuredBaseUrl: origin,
        authConfigReady: false,
        registrationChallenge: challenges.read(origin),
      })
      const configRead = readConfig(transport, signal)
      configRead.catch((failure: unknown) => {
        if (!signal.aborted) console.warn('Unable to load Loomwell auth config.', failure)
      })
      void readPublicCapability(transport).then((publicCapability) => {
        if (!signal.aborted) store.setState({ publicCapability })
      })
      current = { origin, instanceId, transport, signal, configRead }
      return current
    },
    turnAway() {
      if (!current) return
      nextSignal.abort()
      current = null
      store.setState({
        ...unknown,
        configuredBaseUrl: null,
        authConfigReady: true,
        registrationChallenge: null,
      })
    },
  }
}
