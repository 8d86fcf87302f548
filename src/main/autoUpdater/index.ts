/*
 * Runs update checks for a packaged build at the start, every ten minutes, when the machine wakes
 * and when the main window gets focus. On macOS readMacUpdate judges the answer of a check and the
 * download is begun here; elsewhere the host downloads by itself and reports through events. Both
 * ways meet in one shared status, which is replaced as a whole through change, so that the host
 * and the window hear of what differs. Installing is a separate step that a caller asks for once
 * the state says readyForRestart.
 */
import type { DesktopHost, HostWindow, UpdateCheck } from '@loomwell/desktop-host'
import type { InstallResult, UpdaterState } from '@shared/bridge'
import {
  isUnstableRelease,
  RELEASE_KEY,
  RELEASE_SITE,
  releaseIdentity,
} from '@shared/releaseIdentity'
import type { Startable } from '@shared/startable'
import { every, type Clock } from '@shared/time/clock'
import { sendToWindow } from '../windows/messages'
import { readMacUpdate } from './macUpdate'
import {
  afterFailure,
  afterUpdateEvent,
  beginDownload,
  IDLE,
  messageOf,
  type UpdaterStatus,
} from './updaterStatus'

const CHECK_INTERVAL_MS = 600_000
const FOCUS_CHECK_COOLDOWN_MS = 60_000
const INSTALLER = `${RELEASE_SITE}downloads/${isUnstableRelease ? 'unstable/' : ''}Loomwell.dmg`

/** Keeps a packaged build up to date and tells the main window how that goes. */
export interface AutoUpdater extends Startable {
  /** Tells this window from now on, the newest main window, and looks for updates when people come back to it. */
  followMainWindow(window: HostWindow): void
  getUpdaterState(): UpdaterState
  /** Resolves when the check, and on macOS the download that it began, has ended. */
  checkForUpdates(): Promise<void>
  dismissManualDownload(): void
  openManualDownload(): Promise<void>
  quitAndInstall(): Promise<InstallResult>
  disableAutoInstallOnQuit(): void
}

export interface AutoUpdaterDeps {
  host: DesktopHost
  clock: Clock
  /** Finishes a running recording first. Returns false when the user wants to go on. */
  mayEnd(): Promise<boolean>
}

export function createAutoUpdater({ host, clock, mayEnd }: AutoUpdaterDeps): AutoUpdater {
  const { app, links, power, updates } = host
  const isMac = host.platform === 'darwin'
  // On macOS installing on quit starts switched off and is turned on by beginDownload, so after
  // readMacUpdate has accepted the feed's answer.
  let status: UpdaterStatus = { state: IDLE, isAttempting: false, installsOnQuit: !isMac }
  let mainWindow: HostWindow | null = null
  let stopFollowingFocus = () => {}
  let hasEnded = false
  let underWay: Promise<void> | null = null
  // Lets the first focus check through, since any time minus -Infinity exceeds the cooldown.
  let checkedAt = -Infinity
  let manualVersion: string | null = null
  let dismissedVersion: string | null = null

  function change(next: UpdaterStatus) {
    const before = status
    status = next
    if (next.installsOnQuit !== before.installsOnQuit) updates.setInstallOnQuit(next.installsOnQuit)
    // Compares objects, not their content: going from IDLE to IDLE sends nothing, while a state
    // spread into a new object is sent even if it says the same.
    if (next.state !== before.state && mainWindow) {
      sendToWindow(mainWindow, 'updater:state', next.state)
    }
  }

  /** Returns the functions that end what it begins. */
  function follow() {
    const { updateFeedUrl, legacyUpdateFeedUrl, updateChannel } = releaseIdentity
    updates.setFeed({
      url: isMac ? updateFeedUrl : legacyUpdateFeedUrl,
      channel: updateChannel,
      publicKey: RELEASE_KEY,
    })
    updates.allowPrerelease(isUnstableRelease)
    updates.setAutomaticDownload(!isMac)
    updates.setInstallOnQuit(status.installsOnQuit)
    return [
      updates.on((event) => {
        const next = afterUpdateEvent(status, event, isMac)
        // An ignored event gives back the very same status object. On macOS that is an error
        // outside a download.
        if ('error' in event && next !== status) logFailure(event.error)
        change(next)
      }),
      power.onResume(() => void checkForUpdates()),
      every(clock, CHECK_INTERVAL_MS, () => void checkForUpdates()),
    ]
  }

  function checkForUpdates(): Promise<void> {
    const { installing, readyForRestart } = status.state
    const isIdle = app.isPackaged && !hasEnded && !installing && !readyForRestart
    // Timer, focus, wake and direct calls share one running check. With an update installing or
    // ready no new one begins, and the caller gets a promise that is already resolved.
    if (!underWay && isIdle) {
      underWay = check().finally(() => {
        underWay = null
      })
    }
    return underWay ?? Promise.resolve()
  }

  async function check() {
    // Noted before the answer comes, so a failed check starts the cooldown too.
    checkedAt = clock.monotonic()
    // Until a download begins, afterFailure must treat an error as a failed check and not as a
    // failed update.
    change({ ...status, isAttempting: false })
    try {
      const answer = await updates.check()
      // The program may have ended while the answer was on its way; then no download may begin.
      if (isMac && !hasEnded) await followMacUpdate(answer)
    } catch (error) {
      if (hasEnded) return
      logFailure(error)
      change(afterFailure(status, error, isMac))
    }
  }

  async function followMacUpdate(answer: UpdateCheck | null) {
    const update = readMacUpdate(answer, releaseIdentity.artifactPrefix)
    if (update.type === 'none') {
      change({ ...status, state: IDLE })
    } else if (update.type === 'manual') {
      // Kept so that a later dismissal knows its version. After dismissing 2.1.0, further checks
      // that find 2.1.0 stay quiet, but 2.2.0 asks again.
      manualVersion = update.version
      const manualDownloadRequired = manualVersion !== dismissedVersion
      change({ ...status, state: { ...IDLE, manualDownloadRequired } })
    } else {
      // Must come before the download: on macOS afterUpdateEvent drops each event that arrives
      // while isAttempting is false.
      change(beginDownload(status))
      await updates.download(update.check)
    }
  }

  function install(): InstallResult {
    if (!isMac) change({ ...status, installsOnQuit: false })
    let reported: unknown = null
    // The host can report a failure as an event instead of throwing. This listener lives just for
    // the call, so it catches what is reported before quitAndInstall returns.
    const stopListening = updates.on((event) => {
      if (event.type === 'error') reported = event.error
    })
    try {
      // macOS installs quietly and starts the program again in any case.
      updates.quitAndInstall({ silently: !isMac, runAfterwards: !isMac })
      return reported ? refusal(messageOf(reported)) : { success: true }
    } catch (error) {
      const state = { ...IDLE, error: messageOf(error) }
      change({ ...status, state, installsOnQuit: false })
      return refusal(state.error)
    } finally {
      stopListening()
    }
  }

  return {
    start() {
      const endings = app.isPackaged ? follow() : []
      void checkForUpdates()
      return () => {
        // Set first, so that a check still waiting for its answer changes nothing more when it
        // fails.
        hasEnded = true
        stopFollowingFocus()
        endings.forEach((end) => end())
      }
    },
    followMainWindow(window) {
      mainWindow = window
      if (!app.isPackaged) return
      stopFollowingFocus()
      stopFollowingFocus = window.onFocused(() => {
        // After a check at 5,000 ms, focus at 64,999 ms does nothing and focus at 65,000 ms checks
        // again.
        if (clock.monotonic() - checkedAt >= FOCUS_CHECK_COOLDOWN_MS) void checkForUpdates()
      })
    },
    getUpdaterState: () => status.state,
    checkForUpdates,
    dismissManualDownload() {
      if (!status.state.manualDownloadRequired) return
      dismissedVersion = manualVersion
      change({ ...status, state: { ...status.state, manualDownloadRequired: false } })
    },
    async openManualDownload() {
      if (!isMac || !status.state.manualDownloadRequired) {
        throw new Error('No manual macOS download is required.')
      }
      await links.open(INSTALLER)
    },
    async quitAndInstall() {
      // Asked again after mayEnd, because an event may have replaced the state while the user was
      // deciding.
      const isReady = () => status.state.readyForRestart
      if (isReady() && !(await mayEnd())) {
        return refusal('Loomwell goes on running. Restart it when you are ready.')
      }
      return isReady() ? install() : refusal('No downloaded update is ready to install.')
    },
    // Holds until the next found update, as beginDownload switches installing on quit on again.
    disableAutoInstallOnQuit: () => change({ ...status, installsOnQuit: false }),
  }
}

const refusal = (error: string): InstallResult => ({ success: false, error })
const logFailure = (error: unknown) => console.warn('Automatic update check failed.', error)
