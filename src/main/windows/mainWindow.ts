import type { HostWindow } from '@loomwell/desktop-host'
import type { BridgeEventChannel, BridgeEvents } from '@shared/bridge'
import {
  authWindowMinSize,
  authWindowTargetSize,
  mainWindowDefaultSize,
} from '@shared/mainWindowSizes'
import type { WindowState } from '../windowState'
import type { CreateWindow } from './createWindow'
import { focusWindow, sendToWindow } from './messages'
import type { Readiness } from './readiness'
import { MAIN_BOOTSTRAP } from './roles'

/** The one window with the whole workspace. It may be closed and comes back on demand. */
export interface MainWindow {
  /** The window as long as it lives. */
  current(): HostWindow | null
  /** Makes a new window current, without a page yet. */
  create(): HostWindow
  /** Brings the window to the front, a new one when it was closed. */
  showMainWindow(): void
  /** Reaches the page once it listens; dropped when there is no window. */
  sendToMainRenderer<Channel extends BridgeEventChannel>(
    channel: Channel,
    ...payload: BridgeEvents[Channel]
  ): void
  openMeetingSummary(recordingId: string): void
  openDictationSettings(): void
}

export interface MainWindowDeps {
  createWindow: CreateWindow
  readiness: Readiness
  state: WindowState
  /** Somebody is signed in to the deployment that the window will show. */
  isSignedIn(): boolean
  /** Starts the program again if its pages are gone or belong to another version. */
  restartIfReplaced(): boolean
  loadApp(window: HostWindow): void
  /** Hears of every new main window before its page loads. */
  onCreated(window: HostWindow): void
}

export function createMainWindow(deps: MainWindowDeps): MainWindow {
  const { readiness, state } = deps
  let latest: HostWindow | null = null
  const current = () => (latest?.isDestroyed ? null : latest)

  function create() {
    const isSignedIn = deps.isSignedIn()
    latest = deps.createWindow(
      MAIN_BOOTSTRAP,
      isSignedIn ? (state.main.read() ?? mainWindowDefaultSize) : authWindowTargetSize,
    )
    if (!isSignedIn) latest.setMinSize(authWindowMinSize)
    state.followMainWindow(latest)
    deps.onCreated(latest)
    return latest
  }

  function showMainWindow() {
    const window = current()
    if (window) return focusWindow(window)
    if (deps.restartIfReplaced()) return
    deps.loadApp(create())
  }

  const sendToMainRenderer: MainWindow['sendToMainRenderer'] = (channel, ...payload) => {
    const window = current()
    if (window) readiness.whenReady(window, () => sendToWindow(window, channel, ...payload))
  }

  return {
    current,
    create,
    showMainWindow,
    sendToMainRenderer,
    openMeetingSummary(recordingId) {
      showMainWindow()
      sendToMainRenderer('meetings:open-summary', { recordingId })
    },
    openDictationSettings() {
      showMainWindow()
      sendToMainRenderer('navigate:dictation-settings')
    },
  }
}
