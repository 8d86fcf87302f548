import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { PlatformOptions, PlatformParts } from '../platform'
import { createBusConnector } from './bus'
import { createLoginItem, registerLinkScheme } from './desktopEntry'
import { askDesktopForFile } from './fileChooser'
import { createKeyringMaker } from './keyring'
import { createLentKeys } from './lentKeys'
import { createNotifications } from './notifications'
import { createPower } from './power'

const FILE_MANAGER = {
  destination: 'org.freedesktop.FileManager1',
  path: '/org/freedesktop/FileManager1',
  interface: 'org.freedesktop.FileManager1',
}

/** Linux desktops offer their services on the bus. Where one is missing, its part says so and the rest works. */
export function createLinuxParts(
  options: PlatformOptions,
  dataDirectory: () => string,
): PlatformParts {
  const connect = createBusConnector()
  return {
    notifications: createNotifications(options, connect),
    tray: {
      async create(icon, tooltip) {
        const [bus, { showTrayIcon }] = await Promise.all([connect('session'), import('./tray')])
        return showTrayIcon(bus, options, icon, tooltip)
      },
    },
    lentKeys: process.env.WAYLAND_DISPLAY
      ? createLentKeys(options, () => join(dataDirectory(), 'keyboard-permission'))
      : null,
    power: createPower(options.productName, connect),
    loginItem: createLoginItem(options),
    registerLinkScheme: (scheme) => registerLinkScheme(options, scheme),
    makeKeyring: createKeyringMaker(connect),
    async showInFolder(path) {
      const bus = await connect('session')
      await bus.call(FILE_MANAGER, 'ShowItems', 'ass', [pathToFileURL(path).href], '')
    },
    async connectSurfaces() {
      return (await import('./surfaces')).connectSurfaces()
    },
    askForFile: (question) => askDesktopForFile(connect, question),
  }
}
