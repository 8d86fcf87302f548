import { normalizeDeploymentBaseUrl } from '@shared/loomwellProtocol'
import type { StoredValues } from '@renderer/kit/lib/storedValues'

const BASE_URL_KEY = 'loomwell.baseUrl.v1'

/** The deployment that the next start turns to. */
export interface LastDeployment {
  read(): string | null
  /** Null for none. */
  remember(origin: string | null): void
}

export function createLastDeployment(values: StoredValues): LastDeployment {
  const forget = () => values.remove(BASE_URL_KEY)
  return {
    read() {
      try {
        const stored = values.readText(BASE_URL_KEY)
        return stored && normalizeDeploymentBaseUrl(stored)
      } catch {
        forget() // It is no address any more.
        return null
      }
    },
    remember: (origin) => (origin ? values.writeText(BASE_URL_KEY, origin) : forget()),
  }
}
