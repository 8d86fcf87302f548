import { join } from 'node:path'
import { createApplication } from './application'
import { createBridgeServer } from './chromium/bridge'
import { createBrowser } from './chromium/browser'
import { createDesk } from './chromium/desk'
import { createWindows } from './chromium/windows'
import type { DesktopHost } from './host'
import { createKeychain } from './keychain'
import { createLinks } from './links'
import { noUpdates } from './updates'

export interface DesktopHostOptions {
  /**
   * Short and in lower case. It becomes the address of the pages (`http://app.<name>.localhost`),
   * under which the browser keeps what they store, and the class of the windows on the desktop.
   */
  name: string
  /** What people call the program. */
  productName: string
  version: string
  isPackaged: boolean
  /** The browser that draws the windows; found on the path when left out. */
  browser?: string
  /** More arguments for the browser, heeded in unpackaged runs only. */
  browserArguments?: readonly string[]
  /** Ends the process after the shutdown. Tests give their own. */
  exit?: (code: number) => void
}

const PLATFORMS = ['darwin', 'win32'] as const

export function createDesktopHost(options: DesktopHostOptions): DesktopHost {
  const { name, version, isPackaged } = options
  const origin = `http://app.${name}.localhost`
  const bridge = createBridgeServer(origin)
  const browser = createBrowser({
    windowClass: name,
    origin,
    profileDirectory: () => join(app.dataDirectory(), 'browser'),
    executable: options.browser,
    extraArguments: isPackaged ? [] : options.browserArguments,
  })
  const windows = createWindows({ browser, bridge, origin, developerTools: !isPackaged })
  const app = createApplication({
    version,
    isPackaged,
    loginItem: { isSet: () => Promise.resolve(false), set: () => Promise.resolve() },
    registerLinkScheme() {},
    exit: options.exit ?? ((code) => process.exit(code)),
    async endParts() {
      bridge.close()
      await browser.close()
    },
    async closeWindows() {
      await Promise.all(
        windows.all().map((window) => {
          const closed = new Promise<void>((resolve) => window.onClosed(resolve))
          window.close()
          return closed
        }),
      )
    },
  })

  return {
    platform: PLATFORMS.find((known) => known === process.platform) ?? 'linux',
    app,
    windows,
    bridge,
    ...createDesk(browser, origin),
    keychain: createKeychain({
      service: options.productName,
      account: isPackaged ? name : `${name}.dev`,
      fallbackDirectory: isPackaged ? undefined : () => app.dataDirectory(),
    }),
    dialogs: {
      showMessage: () => Promise.reject(new Error('No dialogs yet.')),
      saveFile: () => Promise.reject(new Error('No dialogs yet.')),
      openFile: () => Promise.reject(new Error('No dialogs yet.')),
    },
    notifications: { isSupported: false, show: () => () => {} },
    tray: { create: () => Promise.reject(new Error('There is no tray here.')) },
    power: { onSuspend: () => () => {}, onResume: () => () => {} },
    links: createLinks(),
    updates: noUpdates,
  }
}
