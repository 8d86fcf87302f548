import { join } from 'node:path'
import { createApplication } from './application'
import { createBridge } from './chromium/bridge'
import { createBrowser, NoBrowserError } from './chromium/browser'
import { createBrowserServices } from './chromium/browserServices'
import { MESSAGE_FOLDER } from './chromium/profile'
import { kindOf } from './chromium/window'
import { findWay } from './chromium/way'
import { createWindows } from './chromium/windows'
import type { Surfaces } from './surfaces'
import { createDialogs } from './dialogs'
import type { DesktopHost, WindowSize } from './host'
import { createKeychain } from './keychain'
import { createLinks } from './links'
import { createLinuxParts } from './linux'
import { createUpdates } from './linux/updates'
import { createOtherParts } from './otherPlatforms'
import { noUpdates } from './updates'

export interface DesktopHostOptions {
  /**
   * Short and in lower case. It becomes the address of the pages (`http://app.<name>.localhost`),
   * under which the browser keeps what they store, and the class of the windows on the desktop.
   */
  name: string
  /** What people call the program. */
  productName: string
  /** The smallest size of the main window, by which it is told from others. It opens with less work than they do. */
  mainWindowMinSize: WindowSize
  /** A picture file, or the name of a picture that is installed for the desktop. */
  icon?: string
  /** A picture file for the windows of its questions. Those with a page show the page's own. */
  dialogIcon?: string
  version: string
  isPackaged: boolean
  /** The browser that draws the windows; found on the path when left out. */
  browser?: string
  /** What starts an installed program in its newest version; without it the program has no updates. */
  launcher?: string
  /** More arguments for the browser, heeded in unpackaged runs only. */
  browserArguments?: readonly string[]
  /** Ends the process after the shutdown. Tests give their own. */
  exit?: (code: number) => void
}

const PLATFORMS = ['darwin', 'win32'] as const

/** The desktop takes a moment to show a notification. */
const TOLD_MS = 2000

export function createDesktopHost(options: DesktopHostOptions): DesktopHost {
  const { name, productName, version, isPackaged, launcher } = options
  const startCommand = launcher
    ? [launcher]
    : [process.execPath, ...process.execArgv, ...process.argv.slice(1, 2)]
  const origin = `http://app.${name}.localhost`
  const profileDirectory = () => join(app.dataDirectory(), 'browser')
  const bridge = createBridge({
    origin,
    messageFolder: () => join(profileDirectory(), MESSAGE_FOLDER),
  })
  const browser = createBrowser({
    windowClass: name,
    productName,
    origin,
    mainKind: kindOf(options.mainWindowMinSize),
    profileDirectory,
    onLost(cause) {
      // A program that nobody sees would only stand in the way of its next start.
      console.error('[desktop-host] no window can be shown, so the program ends:', cause)
      if (!(cause instanceof NoBrowserError)) return app.end(1)
      parts.notifications.show({
        title: `${productName} can’t open its window`,
        body: `A browser of the Chromium family is missing. Install one, for example with “sudo apt install chromium”, and start ${productName} again.`,
      })
      setTimeout(() => app.end(1), TOLD_MS)
    },
    developerTools: !isPackaged,
    dialogIcon: options.dialogIcon,
    executable: options.browser,
    extraArguments: isPackaged ? [] : options.browserArguments,
  })
  let surfaces: Promise<Surfaces> | null = null
  const connectSurfaces = () => (surfaces ??= parts.connectSurfaces())
  const browserServices = createBrowserServices(browser, origin, async () =>
    (await connectSurfaces()).pointer(),
  )
  const parts =
    process.platform === 'linux'
      ? createLinuxParts({ name, productName, icon: options.icon, startCommand }, () =>
          app.dataDirectory(),
        )
      : createOtherParts(browserServices.notifications)
  const windows = createWindows({
    browser,
    bridge,
    origin,
    developerTools: !isPackaged,
    connectSurfaces,
  })
  const keychain = createKeychain({
    service: productName,
    account: isPackaged ? name : `${name}.dev`,
    fallbackDirectory: isPackaged ? undefined : () => app.dataDirectory(),
    makeKeyring: parts.makeKeyring,
  })
  const app = createApplication({
    version,
    isPackaged,
    startCommand,
    parts,
    closeWindows: windows.closeAll,
    async endParts() {
      await browser.close()
      await surfaces?.then(
        ({ close }) => close(),
        () => null,
      )
    },
    exit:
      options.exit ??
      ((code, isStuck) => {
        if (isStuck || keychain.isWaiting()) process.kill(process.pid, 'SIGKILL')
        process.exit(code)
      }),
  })

  return {
    platform: PLATFORMS.find((known) => known === process.platform) ?? 'linux',
    app,
    windows,
    bridge,
    dialogs: createDialogs({ browser, productName, windows, askDesktop: parts.askForFile }),
    notifications: parts.notifications,
    tray: parts.tray,
    keychain,
    clipboard: browserServices.clipboard,
    lentKeys: parts.lentKeys,
    power: parts.power,
    screen: browserServices.screen,
    links: createLinks(parts),
    connections: {
      followBrowser(publicPath) {
        const { fetch } = globalThis
        let options: Promise<object> | null = null
        globalThis.fetch = async (input, init) => {
          // The first window doesn't wait for this. Whatever uses `node:https` needs a token that `fetch` has brought.
          options ??= import('./connections')
            .then(({ connectLikeBrowser }) =>
              connectLikeBrowser(
                (origin, hasAnswered) => findWay(browser, origin + publicPath, hasAnswered),
                join(app.dataDirectory(), 'proxies.json'),
              ),
            )
            .catch((error) => {
              console.error('[desktop-host] requests only go out directly:', error)
              return {}
            })
          return fetch(input, { ...init, ...(await options) })
        }
      },
    },
    updates: launcher
      ? createUpdates({
          version,
          launcher,
          app,
          directory: () => join(app.dataDirectory(), 'updates'),
        })
      : noUpdates,
  }
}
