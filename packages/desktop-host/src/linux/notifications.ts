import type { HostNotification, HostNotifications } from '../host'
import type { PlatformOptions } from '../platform'
import { hasSessionBus, type Bus, type BusName } from './bus'

const SERVICE = {
  destination: 'org.freedesktop.Notifications',
  path: '/org/freedesktop/Notifications',
  interface: 'org.freedesktop.Notifications',
}
/** Clicking the notification itself. */
const DEFAULT_ACTION = 'default'
/** How long it stays is the desktop's decision. */
const DEFAULT_EXPIRY = -1

export function createNotifications(
  { name, productName, icon = '' }: PlatformOptions,
  connect: (name: BusName) => Promise<Bus>,
): HostNotifications {
  const clicks = new Map<number, () => void>()
  let isListening: Promise<unknown> | null = null

  const listen = (bus: Bus) =>
    Promise.all([
      bus.onSignal(SERVICE, 'ActionInvoked', (id) => clicks.get(Number(id))?.()),
      bus.onSignal(SERVICE, 'NotificationClosed', (id) => clicks.delete(Number(id))),
    ])

  async function show({ title, body, silent, onClick }: HostNotification): Promise<number> {
    const bus = await connect('session')
    isListening ??= listen(bus)
    await isListening
    const { Variant } = await import('dbus-native')
    const hints = {
      // Its name and picture stand above the message, and people can quieten it in the desktop's settings.
      'desktop-entry': new Variant('s', name),
      ...(silent && { 'suppress-sound': new Variant('b', true) }),
    }
    const id = Number(
      await bus.call(
        SERVICE,
        'Notify',
        'susssasa{sv}i',
        productName,
        0,
        icon,
        title,
        escapeMarkup(body),
        onClick ? [DEFAULT_ACTION, ''] : [],
        hints,
        DEFAULT_EXPIRY,
      ),
    )
    if (onClick) clicks.set(id, onClick)
    return id
  }

  return {
    isSupported: hasSessionBus(),
    show(notification) {
      const shown = show(notification)
      shown.catch((error) => {
        console.warn('[desktop-host] no notification was shown:', error)
        notification.onFailed?.()
      })
      return () => {
        shown
          .then(async (id) => {
            clicks.delete(id)
            await (await connect('session')).call(SERVICE, 'CloseNotification', 'u', id)
          })
          .catch(() => {
            // It was never shown, or is gone already.
          })
      }
    },
  }
}

/** Desktops read the body as a small markup language. */
const escapeMarkup = (text: string) =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')
