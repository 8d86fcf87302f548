import type { UpdateEvent } from '@loomwell/desktop-host'
import type { UpdaterState } from '@shared/bridge'

export interface UpdaterStatus {
  /** What the user is told. */
  readonly state: UpdaterState
  /** A found update is being downloaded or installed; what fails now concerns the user. */
  readonly isAttempting: boolean
  readonly installsOnQuit: boolean
}

export const IDLE: UpdaterState = { installing: false, readyForRestart: false, error: null }
const INSTALLING: UpdaterState = { ...IDLE, installing: true }
const READY: UpdaterState = { ...IDLE, readyForRestart: true }

export const beginDownload = (status: UpdaterStatus): UpdaterStatus => ({
  state: status.state.readyForRestart ? status.state : INSTALLING,
  isAttempting: true,
  installsOnQuit: true,
})

/** On macOS the program judges the feed itself, so there only the download that it began counts. */
export function afterUpdateEvent(
  status: UpdaterStatus,
  event: UpdateEvent,
  isMac: boolean,
): UpdaterStatus {
  const { state, isAttempting, installsOnQuit } = status
  if (isMac && !isAttempting) return status
  switch (event.type) {
    case 'update-available':
      return isMac ? status : beginDownload(status)
    case 'update-not-available':
      if (isMac) return status
      return { state: state.readyForRestart ? state : IDLE, isAttempting: false, installsOnQuit }
    case 'download-progress':
      return { ...beginDownload(status), installsOnQuit }
    case 'update-downloaded':
      return { state: READY, isAttempting: true, installsOnQuit }
    case 'update-refused':
      return { ...status, state: { ...IDLE, error: messageOf(event.error) } }
    case 'error':
      return afterFailure(status, event.error, isMac)
  }
}

/** A failed check is silent where the system's own updater tries again by itself. */
export function afterFailure(status: UpdaterStatus, error: unknown, isMac: boolean): UpdaterStatus {
  if (status.isAttempting) {
    return { ...status, state: { ...IDLE, error: messageOf(error) }, installsOnQuit: false }
  }
  const state: UpdaterState = isMac
    ? { ...IDLE, error: 'Couldn’t check for updates.', checkError: true }
    : IDLE
  return { ...status, state }
}

export const messageOf = (error: unknown): string =>
  (error instanceof Error && error.message) || String(error)
