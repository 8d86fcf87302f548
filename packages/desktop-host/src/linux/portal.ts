import { randomBytes } from 'node:crypto'
import type { Variant } from 'dbus-native'
import { askForSignal, type Bus } from './bus'

const PORTAL = {
  destination: 'org.freedesktop.portal.Desktop',
  path: '/org/freedesktop/portal/desktop',
}

/** What the desktop offers to programs that may not reach for it themselves. */
export const portal = (name: string) => ({
  ...PORTAL,
  interface: `org.freedesktop.portal.${name}`,
})

export type PortalOptions = Record<string, Variant>

export interface PortalAnswer {
  /** 0 where the person agreed, though some desktops say otherwise and grant it all the same. */
  response: number
  results: Record<string, unknown>
}

/** Asks the desktop, which may ask the person. `options` go last, as everywhere in the portals. */
export async function askPortal(
  bus: Bus,
  target: ReturnType<typeof portal>,
  method: string,
  signature: string,
  args: readonly unknown[],
  options: PortalOptions,
): Promise<PortalAnswer> {
  const { Variant } = await import('dbus-native')
  const token = `loomwell_${randomBytes(8).toString('hex')}`
  const caller = (bus.raw.name ?? '').slice(1).replaceAll('.', '_')
  const request = {
    path: `${PORTAL.path}/request/${caller}/${token}`,
    interface: 'org.freedesktop.portal.Request',
  }
  const all = { ...options, handle_token: new Variant('s', token) }
  const [response, results] = await askForSignal(bus, request, 'Response', () =>
    bus.call(target, method, signature, ...args, all),
  )
  return { response: Number(response), results: results as Record<string, unknown> }
}
