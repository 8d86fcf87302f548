import { parseBranding } from '@shared/loomwellProtocol'
import { httpJson } from '../loomwellClient/transport'
import type { InstanceContext } from './context'

const BRANDING_FETCH_MIN_INTERVAL_MS = 5000

/** Keeps an instance's name and logo as its deployment shows them. */
export interface Branding {
  /** Asks the deployment, unless it was asked a moment ago; `force` asks in any case. */
  refresh(options?: { force: boolean }): Promise<void>
  /** Lets the next refresh ask at once. */
  expire(): void
}

export function createBranding(context: InstanceContext): Branding {
  const { instanceId, roster, clock } = context
  let askedAt = -Infinity
  let isOutdated = false
  let underWay: Promise<void> | null = null

  async function ask() {
    const instance = roster.find(instanceId)
    if (context.signal.aborted || !instance) return
    askedAt = clock.monotonic()
    try {
      const answer = await httpJson(instance.baseUrl, 'GET', '/deployment', { clock })
      if (context.signal.aborted) return
      context.updateEntry(parseBranding(answer, instance.baseUrl))
    } catch (error) {
      if (context.signal.aborted) return
      console.warn(`${context.tag} Branding fetch failed:`, error)
      askedAt = -Infinity
    }
  }

  /** A new connection may repeat every change of the past at once; one more question answers them all. */
  async function askUntilCurrent() {
    while (isOutdated) {
      isOutdated = false
      await ask()
    }
    underWay = null
  }

  return {
    refresh({ force } = { force: false }) {
      if (force || clock.monotonic() - askedAt >= BRANDING_FETCH_MIN_INTERVAL_MS) {
        isOutdated = true
        underWay ??= askUntilCurrent()
      }
      return underWay ?? Promise.resolve()
    },
    expire() {
      askedAt = -Infinity
    },
  }
}
