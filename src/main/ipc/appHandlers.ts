/*
 * Answers what windows ask of the program itself: its version, notices, start at login, updates
 * and links to open outside it. Most handlers hand the request straight to the host, the tray or
 * the updater. Those that take an argument check it first, because it comes from a page and has no
 * type yet.
 */
import type { DesktopHost } from '@loomwell/desktop-host'
import { MACOS_PRIVACY_PANES, type ProgramNotice } from '@shared/bridge'
import { type Check, filledText, having, text } from '@shared/json/checks'
import type { AutoUpdater } from '../autoUpdater'
import type { Tray } from '../tray'
import { isWebLink } from '../windows/links'
import type { MainWindow } from '../windows/mainWindow'
import type { BridgeHandlers, ChannelsOf } from './bridgeHandlers'

const isNotice: Check<ProgramNotice> = having({ title: filledText, body: text })

/**
 * Compared as whole strings, so a longer link that begins with one of these does not match.
 */
const MACOS_PRIVACY_PANE_LINKS = Object.values(MACOS_PRIVACY_PANES)

export interface AppHandlersDeps {
  host: DesktopHost
  updater: AutoUpdater
  tray: Pick<Tray, 'isThere'>
  mainWindow: Pick<MainWindow, 'showMainWindow'>
  /** Ends the program as a quit does and starts it again. */
  relaunch(): Promise<void>
}

type AppChannels = ChannelsOf<'app'> | ChannelsOf<'updater'> | ChannelsOf<'shell'>

export const appHandlers = ({
  host: { app, links, notifications },
  updater,
  tray,
  mainWindow,
  relaunch,
}: AppHandlersDeps): BridgeHandlers<AppChannels> => ({
  'app:getVersion': () => app.version,
  'app:relaunch': relaunch,
  'app:quit': () => app.quit(),
  'app:hasTray': () => tray.isThere(),
  async 'app:showNotice'(_, notice) {
    if (!isNotice(notice) || !notifications.isSupported) return false
    const { title, body } = notice
    // Settles with true on a click and false on a failure. A notice that meets neither leaves the
    // caller waiting.
    return new Promise((resolve) => {
      notifications.show({
        title,
        body,
        onClick() {
          mainWindow.showMainWindow()
          resolve(true)
        },
        onFailed: () => resolve(false),
      })
    })
  },
  'app:getLaunchAtLogin': async () => app.isPackaged && app.opensAtLogin(),
  async 'app:setLaunchAtLogin'(_, open) {
    // Only a real true switches it on; 1 or "true" switches it off. An unpackaged program changes
    // nothing, just as the getter then reports false.
    if (app.isPackaged) await app.setOpensAtLogin(open === true)
  },

  'updater:getState': () => updater.getUpdaterState(),
  'updater:check': () => updater.checkForUpdates(),
  'updater:dismissManualDownload': () => updater.dismissManualDownload(),
  'updater:openManualDownload': () => updater.openManualDownload(),
  'updater:quitAndInstall': () => updater.quitAndInstall(),

  async 'shell:openExternal'(_, url) {
    // The type check comes first, since the two link checks need a string.
    if (typeof url !== 'string' || !(MACOS_PRIVACY_PANE_LINKS.includes(url) || isWebLink(url))) {
      throw new Error('Only web links can be opened outside Loomwell.')
    }
    await links.open(url)
  },
})
