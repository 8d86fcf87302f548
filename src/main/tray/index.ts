import type { DesktopHost } from '@loomwell/desktop-host'
import type { Dictation } from '../speech'

/** The icon that stays when every window is closed. */
export interface Tray {
  initTray(): Promise<void>
  /** Shows the present state of dictation. */
  refreshTray(): void
  destroyTray(): void
}

export interface TrayDeps {
  host: DesktopHost
  dictation: Dictation
  showMainWindow(): void
  openDictationSettings(): void
}

/** This build has no tray icon. */
export function createTray(_deps: TrayDeps): Tray {
  return { async initTray() {}, refreshTray() {}, destroyTray() {} }
}
