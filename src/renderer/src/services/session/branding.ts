import { createStore } from 'zustand/vanilla'
import type { LoomwellBridge } from '@shared/bridge'
import { isRecord } from '@shared/json/records'
import { DEFAULT_DISPLAY_NAME, parseBranding } from '@shared/loomwellProtocol'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { createLoomwellTransport, type TransportPlatform } from '../loomwell/transport'

/** How a deployment presents itself. */
export interface DeploymentBranding {
  displayName: string
  /** Null for the product's own logo. */
  logoUrl: string | null
  /** The deployment has said so itself. */
  resolved: boolean
}

export const DEFAULT_BRANDING: DeploymentBranding = {
  displayName: DEFAULT_DISPLAY_NAME,
  logoUrl: null,
  resolved: false,
}

/** What the deployments of this window call themselves, read once each. */
export interface Brandings {
  /** Never fails; what could not be read is asked again the next time. */
  fetchDeploymentBranding(baseUrl: string): Promise<DeploymentBranding>
  /** Has one deployment, or every one, asked again. */
  clearBrandingCache(baseUrl?: string): void
  /** Changes whenever something has to be asked again. */
  readonly version: ReadableStore<number>
}

interface BrandingPlatform extends TransportPlatform {
  bridge?: Pick<LoomwellBridge, 'invoke'> & {
    instances: Pick<LoomwellBridge['instances'], 'getBranding'>
  }
}

export function createBrandings(platform: BrandingPlatform): Brandings {
  const known = new Map<string, DeploymentBranding>()
  const version = createStore<number>()(() => 0)

  /** In the program the main process asks, since a deployment need not admit the page before it is added. */
  const ask = (origin: string): Promise<unknown> =>
    platform.bridge
      ? platform.bridge.instances.getBranding(origin)
      : createLoomwellTransport({ apiBase: `${origin}/v1` }, platform).fetchLoomwellJson(
          '/deployment',
        )

  return {
    async fetchDeploymentBranding(baseUrl) {
      const origin = withoutSlash(baseUrl)
      const cached = known.get(origin)
      if (cached) return cached
      const asked = version.getState()
      const answer = await ask(origin).catch(() => null)
      if (!isRecord(answer)) return DEFAULT_BRANDING
      const branding = { ...parseBranding(answer, origin), resolved: true }
      if (version.getState() === asked) known.set(origin, branding)
      return branding
    },
    clearBrandingCache(baseUrl) {
      if (baseUrl === undefined) known.clear()
      else known.delete(withoutSlash(baseUrl))
      version.setState((count) => count + 1, true)
    },
    version,
  }
}

const withoutSlash = (baseUrl: string) => baseUrl.replace(/\/$/, '')
