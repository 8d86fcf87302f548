/*
 * Stands in for what the windows of the desktop program share: drafts that are saved to a file,
 * and stored values. Reads and writes of a page go through the draft handlers of the main process.
 * What these send to a window waits in its sent list until deliver hands it to the listener of
 * that page. A restart replaces drafts and handlers, while windows, sign-ins and values stay.
 */
import { createTestHost } from '@loomwell/desktop-host/testing'
import { createDrafts, isDraftChange } from '@main/drafts'
import { draftHandlers } from '@main/ipc/draftHandlers'
import type { DraftChange, DraftOwner } from '@shared/bridge'
import type { Clock } from '@shared/time/clock'
import { createStoredValues } from '@renderer/kit/lib/storedValues'
import { memoryStorage } from '@renderer/kit/testing/memoryStorage'
import type { DraftKeeper } from '@renderer/services/drafts/draftKeeper'
import { PLACES, type Place } from './world'

export type Program = ReturnType<typeof createProgram>

/** What all windows share: the drafts of their person, and the values that are kept for them. */
export function createProgram(clock: Clock, draftsFile: string) {
  const host = createTestHost()
  const listeners = new Map<object, (change: DraftChange) => void>()
  // The roster reads this set at every call, so logging in or out takes effect without a restart.
  const signedIn = new Set(PLACES)
  const instance = (place: Place) => ({
    id: `${place}`,
    baseUrl: '',
    displayName: '',
    signedIn: signedIn.has(place),
  })
  const publicRoster = () => ({
    instances: PLACES.map(instance),
    activeId: null,
    activeAccessToken: null,
    activeIdentity: null,
  })
  const start = () => {
    const drafts = createDrafts({ path: draftsFile, clock })
    return { drafts, ...draftHandlers(drafts, { sessions: { publicRoster } }, host.windows) }
  }
  // Looked up at each use, so that pages opened before a restart reach the new drafts.
  let running = start()

  const kept = new Map<string, string>()

  /** Brings the windows what they were sent. */
  async function deliver() {
    await Promise.resolve()
    // Taking the changes out with splice(0) hands each one over once. A window without a listener
    // loses them.
    for (const window of host.windows.all())
      for (const [, change] of window.sent.splice(0))
        if (isDraftChange(change)) listeners.get(window)?.(change)
  }

  return {
    values: createStoredValues(() => memoryStorage(kept)),
    draftsOf: (owner: DraftOwner) => running.drafts.read(owner),

    openPage() {
      const window = host.windows.create({ width: 900, height: 700 })
      const caller = { window, isTopFrame: true }
      const drafts: DraftKeeper = {
        async read(owner) {
          // Waits a moment, so that an answer never comes within the call itself, as between
          // processes.
          await Promise.resolve()
          return running['drafts:read'](caller, owner)
        },
        async write(change) {
          // During this wait a close that directly follows the write can come first, and the check
          // below then drops the write.
          await Promise.resolve()
          // Nothing of a page runs on when it is closed.
          if (window.isDestroyed) return
          await running['drafts:write'](caller, change)
          // Not awaited: a write is done when the drafts have it, whether or not the windows have
          // heard of it.
          void deliver()
        },
        onChanged(listener) {
          listeners.set(window, listener)
          return () => void listeners.delete(window)
        },
      }
      const close = () => {
        window.close()
        void deliver()
      }
      return { drafts, close }
    },

    logOut(place: Place) {
      signedIn.delete(place)
      running.drafts.forget(`${place}`)
      // The quotes belong to the search, so for place 0 the keys that contain "0" in quotes go. A
      // Map allows deleting while its keys are walked.
      for (const key of kept.keys()) if (key.includes(`"${place}"`)) kept.delete(key)
    },
    logIn: (place: Place) => void signedIn.add(place),
    restart() {
      // Saved first, because start() opens the same file, and unsaved drafts would be missing
      // there.
      running.drafts.save()
      running = start()
    },
  }
}
