import type { HostApp, HostDialogs, HostWindow } from '@loomwell/desktop-host'

/** What quitting needs of the meeting recorder. */
export interface RunningRecording {
  isRecordingOrFinalizing(): boolean
  /** Resolves when the recording has been written. */
  stopRecording(): Promise<void>
  getFinalizeInFlight(): Promise<void> | null
}

/** Lets the program end only when no recording is cut off by it. */
export interface QuitGuard {
  /**
   * Asks when a meeting records, and then finishes the recording. Answers false when the user wants
   * to go on; also when the question is already on screen, since its first caller acts on it.
   */
  mayEnd(): Promise<boolean>
}

export interface QuitGuardDeps {
  app: Pick<HostApp, 'quit' | 'onQuitRequest'>
  dialogs: HostDialogs
  recorder: RunningRecording
  getMainWindow(): HostWindow | null
}

const STOP_AND_QUIT = 0
const CANCEL = 1

export function createQuitGuard({
  app,
  dialogs,
  recorder,
  getMainWindow,
}: QuitGuardDeps): QuitGuard {
  let isEnding = false
  /** The recorder could not stop, but the user was asked and wants to quit. */
  let isNextQuitSettled = false

  async function mayEnd() {
    if (isEnding) return false
    if (!recorder.isRecordingOrFinalizing()) return true
    isEnding = true
    try {
      if (!(await confirmStop())) return false
      await stopRecording()
      isNextQuitSettled = recorder.isRecordingOrFinalizing()
      return true
    } finally {
      isEnding = false
    }
  }

  async function confirmStop() {
    const answer = await dialogs.showMessage(
      {
        kind: 'warning',
        title: 'Recording in progress',
        message: 'A meeting recording is still running. Stop the recording before quitting.',
        buttons: ['Stop & Quit', 'Cancel'],
        defaultButton: CANCEL,
        cancelButton: CANCEL,
      },
      getMainWindow(),
    )
    return answer === STOP_AND_QUIT
  }

  async function stopRecording() {
    try {
      await recorder.stopRecording()
      await recorder.getFinalizeInFlight()
    } catch (error) {
      console.error('[index] failed to stop meeting recording before quit', error)
    }
  }

  async function confirmQuitDuringRecording() {
    if (await mayEnd()) app.quit()
  }

  app.onQuitRequest((request) => {
    if (isNextQuitSettled) {
      isNextQuitSettled = false
    } else if (isEnding || recorder.isRecordingOrFinalizing()) {
      request.prevent()
      void confirmQuitDuringRecording()
    }
  })

  return { mayEnd }
}
