import type { HostApp, HostDialogs, HostWindow } from '@loomwell/desktop-host'
import type { KeptDrafts } from '@shared/drafts/createKeptDrafts'
import type { Clock } from '@shared/time/clock'

/** What quitting needs of the meeting recorder. */
interface RunningRecording {
  isRecordingOrFinalizing(): boolean
  /** Resolves when the recording has been written. */
  stopRecording(): Promise<void>
  getFinalizeInFlight(): Promise<void> | null
}

/** Lets the program end only when it costs people no recording and no word, unless they want that. */
export interface QuitGuard {
  /**
   * Asks when a meeting records, and then finishes the recording. Asks, too, when the disk takes nothing of what has
   * been written. Returns false when the user wants to go on; also when the question is already on screen, since its
   * first caller acts on it.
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
  drafts: Pick<KeptDrafts, 'save'>
  getMainWindow(): HostWindow | null
}

const QUIT = 0
const CANCEL = 1

interface Question {
  title: string
  message: string
  detail?: string
  /** The button that quits all the same. */
  quit: string
}

const RECORDING: Question = {
  title: 'Recording in progress',
  message: 'A meeting recording is still running. Stop the recording before quitting.',
  quit: 'Stop & Quit',
}
const NOT_SAVED: Question = {
  title: 'Not saved',
  message: 'Loomwell cannot save what you have left open, such as messages that are not sent yet.',
  detail:
    'The disk is full or protected. Make room on it and try again, or copy what you want to keep.',
  quit: 'Quit Anyway',
}

export function createQuitGuard({
  clock,
  app,
  dialogs,
  recorder,
  drafts,
  getMainWindow,
}: QuitGuardDeps): QuitGuard {
  let isEnding = false
  /** The recorder could not stop or nothing can be saved, but the user was asked and wants to quit now. */
  let settledUntil = -Infinity

  const isSafe = () => !recorder.isRecordingOrFinalizing() && drafts.save()

  async function mayEnd() {
    if (isEnding) return false
    if (isSafe()) return true
    isEnding = true
    try {
      if (recorder.isRecordingOrFinalizing()) {
        if (!(await confirm(RECORDING))) return false
        await stopRecording()
      }
      if (!drafts.save() && !(await confirm(NOT_SAVED))) return false
      if (!isSafe()) settledUntil = clock.monotonic() + SETTLED_MS
      return true
    } finally {
      isEnding = false
    }
  }

  async function confirm({ quit, ...question }: Question) {
    const buttons = [quit, 'Cancel']
    const choice = {
      kind: 'warning',
      buttons,
      defaultButton: CANCEL,
      cancelButton: CANCEL,
    } as const
    // Where no question can be shown, nobody could ever quit.
    const answer = dialogs
      .showMessage({ ...question, ...choice }, getMainWindow())
      .catch(() => QUIT)
    return (await answer) === QUIT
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

  async function confirmQuit() {
    if (await mayEnd()) app.quit()
  }

  app.onQuitRequest((request) => {
    const isSettled = clock.monotonic() < settledUntil
    settledUntil = -Infinity
    if (isSettled) return
    if (isEnding || !isSafe()) {
      request.prevent()
      void confirmQuit()
    }
  })

  return { mayEnd }
}
