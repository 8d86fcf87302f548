import type { HostApp, HostDialogs, HostWindow } from '@loomwell/desktop-host'
import type { Clock } from '@shared/time/clock'

/** What quitting needs of the meeting recorder. */
interface RunningRecording {
  isRecordingOrFinalizing(): boolean
  /** Resolves when the recording has been written. */
  stopRecording(): Promise<void>
  getFinalizeInFlight(): Promise<void> | null
}

/** Lets the program end only when no recording is cut off by it. */
export interface QuitGuard {
  /**
   * Asks when a meeting records, and then finishes the recording. Returns false when the user wants
   * to go on; also when the question is already on screen, since its first caller acts on it.
   */
  mayEnd(): Promise<boolean>
}

/** A recorder that has not answered by then never will; what it has written is found at the next start. */
const STOP_LIMIT_MS = 30_000
/** Whoever may end the program does so at once, or not at all. */
const SETTLED_MS = 5_000

export interface QuitGuardDeps {
  clock: Clock
  app: Pick<HostApp, 'quit' | 'onQuitRequest'>
  dialogs: HostDialogs
  recorder: RunningRecording
  getMainWindow(): HostWindow | null
}

const STOP_AND_QUIT = 0
const CANCEL = 1

export function createQuitGuard({
  clock,
  app,
  dialogs,
  recorder,
  getMainWindow,
}: QuitGuardDeps): QuitGuard {
  let isEnding = false
  /** The recorder could not stop, but the user was asked and wants to quit now. */
  let settledUntil = -Infinity

  async function mayEnd() {
    if (isEnding) return false
    if (!recorder.isRecordingOrFinalizing()) return true
    isEnding = true
    try {
      if (!(await confirmStop())) return false
      await stopRecording()
      if (recorder.isRecordingOrFinalizing()) settledUntil = clock.monotonic() + SETTLED_MS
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
    let cancelLimit = () => {}
    const limit = new Promise<never>((_resolve, reject) => {
      cancelLimit = clock.after(STOP_LIMIT_MS, () => reject(new Error('The recorder is silent.')))
    })
    try {
      await Promise.race([finishRecording(), limit])
    } catch (error) {
      console.error('[index] failed to stop meeting recording before quit', error)
    } finally {
      cancelLimit()
    }
  }

  async function finishRecording() {
    await recorder.stopRecording()
    await recorder.getFinalizeInFlight()
  }

  async function confirmQuitDuringRecording() {
    if (await mayEnd()) app.quit()
  }

  app.onQuitRequest((request) => {
    const isSettled = clock.monotonic() < settledUntil
    settledUntil = -Infinity
    if (isSettled) return
    if (isEnding || recorder.isRecordingOrFinalizing()) {
      request.prevent()
      void confirmQuitDuringRecording()
    }
  })

  return { mayEnd }
}
