import { latest } from '@shared/async/latest'
import { parseBranding } from '@shared/loomwellProtocol'
import { httpJson } from '../loomwellClient/transport'
import type { InstanceContext } from './context'

export const BRANDING_FETCH_MIN_INTERVAL_MS = 5000

/** Keeps an instance's name and logo as its deployment shows them. */
export interface Branding {
  /** Asks the deployment, unless it was asked a moment ago; `force` asks in any case. */
  refresh(options?: { force: boolean }): Promise<void>
  /** Lets the next refresh ask at once. */
  expire(): void
}

export function createBranding(context: InstanceContext): Branding {
  const { instanceId, roster, clock } = context
  const attempt = latest()
  let askedAt = -Infinity

  async function refresh({ force } = { force: false }) {
    const instance = roster.find(instanceId)
    if (context.signal.aborted || !instance) return
    if (!force && clock.now() - askedAt < BRANDING_FETCH_MIN_INTERVAL_MS) return
    askedAt = clock.now()
    const signal = attempt(context.signal)
    try {
      const answer = await httpJson(instance.baseUrl, 'GET', '/deployment', { clock })
      if (signal.aborted) return
      roster.update(instanceId, parseBranding(answer, instance.baseUrl))
      context.pushRoster()
    } catch (error) {
      if (signal.aborted) return
      console.warn(`${context.tag} Branding fetch failed:`, error)
      askedAt = -Infinity
    }
  }

  return {
    refresh,
    expire() {
      askedAt = -Infinity
    },
  }
}
