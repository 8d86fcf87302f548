import type { DesktopHost, HostTray } from '@loomwell/desktop-host'
import type { Dictation } from '../speech'
import { buildTrayIcon } from './trayIcon'

/** The icon that stays when every window is closed. */
export interface Tray {
  show(): Promise<void>
  /** Whether this desktop shows it. */
  isThere(): boolean
  /** Shows the present state of dictation. */
  refresh(): void
  remove(): void
}

export interface TrayDeps {
  host: DesktopHost
  dictation: Pick<Dictation, 'isDictationEnabled' | 'setDictationEnabled' | 'copyLastDictation'>
  showMainWindow(): void
  openDictationSettings(): void
}

export function createTray(deps: TrayDeps): Tray {
  const { host, dictation, showMainWindow, openDictationSettings } = deps
  const isMac = host.platform === 'darwin'
  let tray: HostTray | null = null

  const icon = () => buildTrayIcon(dictation.isDictationEnabled(), isMac)
  const tooltip = () => `Loomwell — Dictation ${dictation.isDictationEnabled() ? 'on' : 'off'}`
  const menu = () =>
    [
      { label: 'Open Loomwell', onClick: showMainWindow },
      {
        label: 'Enable dictation',
        checked: dictation.isDictationEnabled(),
        onClick: dictation.setDictationEnabled,
      },
      { label: 'Copy last dictation', onClick: dictation.copyLastDictation },
      { label: 'Dictation settings…', onClick: openDictationSettings },
      'separator',
      { label: 'Quit Loomwell', onClick: host.app.quit },
    ] as const

  return {
    async show() {
      try {
        tray = await host.tray.create(icon(), tooltip())
      } catch (error) {
        const reason = error instanceof Error ? error.message : String(error)
        return console.info(`[tray] this desktop shows no icon of the program: ${reason}`)
      }
      tray.setMenu(menu())
      // On macOS a click opens the menu.
      if (!isMac) tray.onClick(showMainWindow)
    },
    isThere: () => tray?.isShown ?? false,
    refresh() {
      if (!tray || tray.isDestroyed) return
      tray.setIcon(icon())
      tray.setTooltip(tooltip())
      tray.setMenu(menu())
    },
    remove() {
      tray?.destroy()
      tray = null
    },
  }
}
