import { readFile, rm, writeFile } from 'node:fs/promises'
import { setTimeout as sleep } from 'node:timers/promises'
import type { HostLentKeys } from '../host'
import { withPatience } from '../patience'
import type { PlatformOptions } from '../platform'
import { createBusConnector, type Bus } from './bus'
import { describeProgram } from './desktopEntry'
import { followHold } from './followHold'
import { connectSelection } from './selection'
import { askPortal, portal, type PortalOptions } from './portal'

const REGISTRY = { ...portal(''), interface: 'org.freedesktop.host.portal.Registry' }
const SHELL = {
  destination: 'org.gnome.Shell',
  path: '/org/gnome/Shell',
  interface: 'org.freedesktop.DBus.Properties',
}
const SHORTCUTS = portal('GlobalShortcuts')
const REMOTE = portal('RemoteDesktop')
const KEYBOARD = 1
const UNTIL_REVOKED = 2
/** Shift and Insert. They paste everywhere: Control and V mean something else in terminals. */
const PASTE = [0xffe1, 0xff63]
/** Desktops read each new text at once, to keep it. */
const KEEPING_MS = 300
/** A busy program takes its time to paste. */
const PASTE_MS = 3000

/** A desktop without this shell answers, too. */
const askShell = (bus: Bus) => () => bus.call(SHELL, 'Get', 'ss', SHELL.destination, 'ShellVersion')

/** Wayland desktops keep the keyboard to themselves. Many lend a shortcut, and press keys for a program. */
export function createLentKeys(
  options: PlatformOptions,
  /** Remembers that the person has allowed to press keys. */
  permissionFile: () => string,
): HostLentKeys {
  // A program can say who it is only once, before it asks for anything else.
  const connect = createBusConnector()
  let introduced: Promise<Bus> | null = null
  let sessions = 0
  /** Grows whenever somebody wants another shortcut or none. */
  let wishes = 0
  let stopFollowing = () => {}
  let borrowed: string | null = null
  /** Stays open only where the desktop remembers nothing. */
  let remote: string | null = null
  let selection: ReturnType<typeof connectSelection> | null = null

  const introduce = () =>
    (introduced ??= connect('session').then(async (bus) => {
      await bus.call(REGISTRY, 'Register', 'sa{sv}', describeProgram(options), {}).catch(() => {
        // Older desktops find out by themselves.
      })
      return bus
    }))

  async function openSession(bus: Bus, from: ReturnType<typeof portal>): Promise<string> {
    const { Variant } = await import('dbus-native')
    const token = { session_handle_token: new Variant('s', `loomwell_${++sessions}`) }
    const { results } = await askPortal(bus, from, 'CreateSession', 'a{sv}', [], token)
    if (typeof results.session_handle !== 'string') throw new Error('The desktop opens no session.')
    return results.session_handle
  }

  const closeSession = (bus: Bus, path: string) =>
    bus
      .call({ ...REMOTE, path, interface: 'org.freedesktop.portal.Session' }, 'Close')
      .catch(() => {
        // The desktop closed it first.
      })

  /** Empty after a refusal. */
  const readPermission = () => readFile(permissionFile(), 'utf8').catch(() => null)

  /** Silent once the person has agreed and the desktop remembers it. */
  async function openRemote(bus: Bus): Promise<string | null> {
    const { Variant } = await import('dbus-native')
    const session = await openSession(bus, REMOTE)
    const permission = await readPermission()
    const devices: PortalOptions = {
      types: new Variant('u', KEYBOARD),
      persist_mode: new Variant('u', UNTIL_REVOKED),
      ...(permission && { restore_token: new Variant('s', permission) }),
    }
    await askPortal(bus, REMOTE, 'SelectDevices', 'oa{sv}', [session], devices)
    const { results } = await askPortal(bus, REMOTE, 'Start', 'osa{sv}', [session, ''], {})
    const isAllowed = (Number(results.devices) & KEYBOARD) !== 0
    // Each permission opens one session, which brings the next.
    const next = isAllowed ? results.restore_token : ''
    if (typeof next === 'string') await writeFile(permissionFile(), next, { mode: 0o600 })
    else await rm(permissionFile(), { force: true })
    if (isAllowed) return session
    await closeSession(bus, session)
    return null
  }

  /** While a session is open, desktops show that somebody controls them. */
  async function leaveRemote(bus: Bus, session: string) {
    const canReturn = Boolean(await readPermission())
    remote = canReturn ? null : session
    if (canReturn) await closeSession(bus, session)
  }

  return {
    async isSupported() {
      try {
        const bus = await introduce()
        const properties = { ...SHORTCUTS, interface: 'org.freedesktop.DBus.Properties' }
        for (const { interface: name } of [SHORTCUTS, REMOTE]) {
          await bus.call(properties, 'Get', 'ss', name, 'version')
        }
        return true
      } catch {
        return false
      }
    },

    async borrow({ description, trigger }, onHeld) {
      stopFollowing()
      const current = ++wishes
      const { Variant } = await import('dbus-native')
      const bus = await introduce()
      const session = await openSession(bus, SHORTCUTS)
      const hold = followHold(onHeld, askShell(bus))
      const hear = (told: () => void) => (from: unknown) => {
        if (from === session) told()
      }
      if (current !== wishes) {
        await closeSession(bus, session)
        return false
      }
      const subscriptions = Promise.all([
        bus.onSignal(SHORTCUTS, 'Activated', hear(hold.activated)),
        bus.onSignal(SHORTCUTS, 'Deactivated', hear(hold.deactivated)),
      ])
      const stop = () => {
        if (stopFollowing === stop) stopFollowing = () => {}
        borrowed = null
        hold.deactivated()
        void subscriptions.then((all) => all.forEach((unsubscribe) => unsubscribe()))
        void closeSession(bus, session)
      }
      stopFollowing = stop
      await subscriptions
      // Desktops remember a shortcut by its name and ask only about new ones, so other keys get another name.
      const wish = [
        `hold-${trigger.toLowerCase().replaceAll(/[^a-z0-9]+/g, '-')}`,
        {
          description: new Variant('s', description),
          preferred_trigger: new Variant('s', trigger),
        },
      ]
      const { results } = await askPortal(
        bus,
        SHORTCUTS,
        'BindShortcuts',
        'oa(sa{sv})sa{sv}',
        [session, [wish], ''],
        {},
      )
      // GNOME 48 reports a failure also when it has granted the shortcut.
      if (current !== wishes) return false
      if (keysOf(results)) borrowed = session
      else stop()
      return borrowed !== null
    },
    async keys() {
      if (!borrowed) return null
      const bus = await introduce()
      return keysOf(
        (await askPortal(bus, SHORTCUTS, 'ListShortcuts', 'oa{sv}', [borrowed], {})).results,
      )
    },
    giveBack() {
      wishes += 1
      stopFollowing()
    },

    async mayPaste() {
      const permission = await readPermission()
      return remote !== null || (permission === null ? null : permission !== '')
    },
    async askToPaste() {
      const bus = await introduce()
      const session = remote ?? (await openRemote(bus))
      if (session) await leaveRemote(bus, session)
      return session !== null
    },
    async paste(text) {
      // Whoever has refused is not asked in the middle of a sentence.
      if (!remote && !(await readPermission())) {
        throw new Error('The desktop lets this program press no keys.')
      }
      selection ??= connectSelection()
      const { offer, taken } = await selection
      const kept = taken()
      offer(text)
      await Promise.race([kept, sleep(KEEPING_MS)])
      const bus = await introduce()
      const session = remote ?? (await openRemote(bus))
      if (!session) throw new Error('The desktop no longer lets this program press keys.')
      const press = (key: number, isDown: boolean) =>
        bus.call(REMOTE, 'NotifyKeyboardKeysym', 'oa{sv}iu', session, {}, key, Number(isDown))
      const pasted = taken()
      for (const key of PASTE) await press(key, true)
      for (const key of PASTE.toReversed()) await press(key, false)
      await leaveRemote(bus, session)
      // Somebody who still holds Control or Alt has made another command of it.
      await withPatience(pasted, PASTE_MS, askShell(bus), 'No program has taken the text.')
    },
  }
}

/** Desktops tell the keys for people to read: "Press <Control><Alt>space" or "Ctrl+Alt+Space". */
function keysOf({ shortcuts }: Record<string, unknown>): string[] | null {
  const [first] = Array.isArray(shortcuts) ? (shortcuts as [string, Record<string, unknown>][]) : []
  const told = String(first?.[1].trigger_description ?? '')
  const named = /(?:<\w+>)+\S+/.exec(told)?.[0].replaceAll('>', '+').replaceAll('<', '')
  const keys = (named ?? told).split('+').filter(Boolean)
  return keys.length > 0 ? keys.map((key) => key.charAt(0).toUpperCase() + key.slice(1)) : null
}
