import type { HostNotifications } from './host'
import type { PlatformParts } from './platform'

const missing = (what: string) => new Error(`${what} on this system yet.`)

/** What the browser and the libraries do not cover elsewhere fails with a clear word. */
export const createOtherParts = (notifications: HostNotifications): PlatformParts => ({
  notifications,
  tray: { create: () => Promise.reject(missing('There is no tray icon')) },
  lentKeys: null,
  power: { onSuspend: () => () => {}, onResume: () => () => {}, keepAwake: () => () => {} },
  loginItem: {
    isSet: () => Promise.resolve(false),
    set: () => Promise.reject(missing('The program cannot start at login')),
  },
  registerLinkScheme(scheme) {
    console.warn(`[desktop-host] links of "${scheme}" cannot be registered on this system yet.`)
  },
  makeKeyring: () => Promise.resolve(false),
  showInFolder: () => Promise.reject(missing('Files cannot be revealed')),
  connectSurfaces: () => Promise.reject(missing('Nothing can be shown above other programs')),
  askForFile: () => Promise.reject(missing('There is no file dialog')),
})
