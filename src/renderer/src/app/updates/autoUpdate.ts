import type { LoomwellBridge, UpdaterState } from '@shared/bridge'
import { createStore } from 'zustand/vanilla'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'

/** What a window says of a new version of the program. */
interface AutoUpdateSnapshot extends UpdaterState {
  /** The person has read this notice. Another one shows again. */
  notificationDismissed: boolean
  /** "asked" until nothing speaks against a restart, such as a meeting that is being recorded. */
  restart: 'none' | 'asked' | 'begun'
  /** Why the last restart did not happen; empty when nothing went wrong. */
  restartError: string
}

export interface AutoUpdate {
  readonly store: ReadableStore<AutoUpdateSnapshot>
  /** Follows the main process, and has it look for a new version. Returns a function that ends this. */
  startAutoUpdateCheck(): () => void
  checkForUpdate(): Promise<void>
  restartForUpdate(): Promise<void>
  dismissUpdateNotice(): void
  /** The main process asks no more for this version. */
  dismissManualDownload(): Promise<void>
  openManualDownload(): Promise<void>
}

/** Two states with the same notice tell people nothing new. */
const noticeOf = (state: UpdaterState): string =>
  JSON.stringify([
    state.installing,
    state.readyForRestart,
    Boolean(state.manualDownloadRequired),
    Boolean(state.checkError),
    state.error,
  ])

export function createAutoUpdate(updater?: LoomwellBridge['updater']): AutoUpdate {
  const store = createStore<AutoUpdateSnapshot>(() => ({
    installing: false,
    readyForRestart: false,
    error: null,
    notificationDismissed: false,
    restart: 'none',
    restartError: '',
  }))

  function take(state: UpdaterState) {
    const { restart, restartError, ...current } = store.getState()
    const notificationDismissed =
      current.notificationDismissed && noticeOf(state) === noticeOf(current)
    store.setState({ ...state, notificationDismissed, restart, restartError }, true)
  }

  /** What fails here is no matter for the person: the main process tries again by itself. */
  const quietly = async (failure: string, run?: () => Promise<unknown>) => {
    try {
      await run?.()
    } catch (error) {
      console.error(failure, error)
    }
  }

  async function checkForUpdate() {
    const { installing, readyForRestart } = store.getState()
    if (installing || readyForRestart) return
    await quietly('Automatic update check failed.', updater?.check)
  }

  return {
    store,
    checkForUpdate,
    startAutoUpdateCheck() {
      if (!updater) return () => undefined
      let isTold = false
      const stop = updater.onState((state) => {
        isTold = true
        take(state)
      })
      const readState = async () => {
        const state = await updater.getState()
        if (!isTold) take(state)
      }
      void quietly('Failed to read updater state.', readState).then(checkForUpdate)
      return stop
    },
    async restartForUpdate() {
      if (!updater) return
      store.setState({ restart: 'asked', restartError: '' })
      try {
        const { success, error } = await updater.quitAndInstall()
        if (success) return store.setState({ restart: 'begun' })
        const restartError = error || 'Loomwell could not install the update.'
        store.setState({ restart: 'none', restartError })
      } catch (error) {
        console.error('Unable to restart Loomwell after update.', error)
        store.setState({
          restart: 'none',
          restartError:
            'Loomwell could not restart automatically. Quit and reopen the app to finish updating.',
        })
      }
    },
    dismissUpdateNotice: () => store.setState({ notificationDismissed: true }),
    dismissManualDownload: () =>
      quietly('Could not dismiss update notice.', updater?.dismissManualDownload),
    openManualDownload: () =>
      quietly('Could not open installer download.', updater?.openManualDownload),
  }
}
