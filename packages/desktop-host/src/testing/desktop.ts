import type { TrayIcon } from '../host'
import { createListeners } from '../listeners'
import type { CallLog } from './calls'
import type { TestHost, TestNotification, TestTray } from './testHost'

export function createTestDesktop(
  log: CallLog,
  machine: TestHost['machine'],
): Pick<
  TestHost,
  | 'notifications'
  | 'shownNotifications'
  | 'tray'
  | 'trays'
  | 'keychain'
  | 'clipboard'
  | 'screen'
  | 'links'
  | 'connections'
> {
  const shownNotifications: TestNotification[] = []
  const trays: TestTray[] = []
  return {
    shownNotifications,
    trays,
    notifications: {
      get isSupported() {
        return machine.hasNotifications
      },
      show(notification) {
        const shown = { ...notification, isWithdrawn: false }
        shownNotifications.push(shown)
        return () => {
          shown.isWithdrawn = true
        }
      },
    },
    tray: {
      create(icon, tooltip) {
        const tray = createTestTray(icon, tooltip)
        trays.push(tray)
        return Promise.resolve(tray)
      },
    },
    keychain: {
      isAvailable: () => Promise.resolve(machine.hasKeychain),
      encrypt: (text) =>
        machine.hasKeychain
          ? Promise.resolve(new TextEncoder().encode(`sealed ${text}`))
          : Promise.reject(new Error('There is no keychain.')),
      async decrypt(bytes) {
        const text = new TextDecoder().decode(bytes)
        if (!machine.hasKeychain || !text.startsWith('sealed ')) throw new Error('Not readable.')
        return text.slice('sealed '.length)
      },
    },
    clipboard: {
      async writeText(text) {
        machine.clipboard = text
      },
      readText: async () => machine.clipboard,
    },
    screen: {
      primaryWorkArea: () => Promise.resolve(machine.workArea),
      workAreaNear: () => Promise.resolve(machine.workArea),
    },
    connections: { followBrowser() {} },
    links: {
      async open(url) {
        log.record('links.open', url)
      },
      async revealFile(path) {
        log.record('links.revealFile', path)
      },
    },
  }
}

function createTestTray(icon: TrayIcon, tooltip: string): TestTray {
  const clicked = createListeners<[]>()
  const state = { isDestroyed: false }
  const tray: TestTray = {
    icon,
    tooltip,
    menu: [],
    get isDestroyed() {
      return state.isDestroyed
    },
    get isShown() {
      return !state.isDestroyed
    },
    setIcon(next) {
      tray.icon = next
    },
    setTooltip(text) {
      tray.tooltip = text
    },
    setMenu(items) {
      tray.menu = items
    },
    onClick: clicked.add,
    destroy() {
      state.isDestroyed = true
    },
    click: clicked.emit,
    choose(label) {
      const item = tray.menu.find((entry) => entry !== 'separator' && entry.label === label)
      if (!item || item === 'separator') throw new Error(`The menu has no "${label}".`)
      item.onClick(!item.checked)
    },
  }
  return tray
}
