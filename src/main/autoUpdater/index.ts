import type { DesktopHost, HostWindow } from '@loomwell/desktop-host'
import type { InstallResult, UpdaterState } from '@shared/bridge'
import type { Clock } from '@shared/time/clock'

/** Keeps a packaged build up to date and tells the main window how that goes. */
export interface AutoUpdater {
  /** Begins with the first main window; every later one takes its place. */
  initAutoUpdater(mainWindow: HostWindow): void
  disposeAutoUpdater(): void
  getUpdaterState(): UpdaterState
  checkForUpdates(): Promise<void>
  dismissManualDownload(): void
  openManualDownload(): Promise<void>
  quitAndInstall(): Promise<InstallResult>
  disableAutoInstallOnQuit(): void
}

export interface AutoUpdaterDeps {
  host: DesktopHost
  clock: Clock
  /** Finishes a running recording first; answers false when the user wants to go on. */
  mayEnd(): Promise<boolean>
}

/** This build does not update itself. */
export function createAutoUpdater(_deps: AutoUpdaterDeps): AutoUpdater {
  return {
    initAutoUpdater() {},
    disposeAutoUpdater() {},
    getUpdaterState: () => ({ installing: false, readyForRestart: false, error: null }),
    async checkForUpdates() {},
    dismissManualDownload() {},
    async openManualDownload() {
      throw new Error('No manual macOS download is required.')
    },
    quitAndInstall: async () => ({
      success: false,
      error: 'No downloaded update is ready to install.',
    }),
    disableAutoInstallOnQuit() {},
  }
}
