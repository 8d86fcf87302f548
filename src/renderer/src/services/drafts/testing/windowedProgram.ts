import { createTestHost } from '@loomwell/desktop-host/testing'
import { createDrafts as createKeptDrafts } from '@main/drafts'
import { draftHandlers } from '@main/ipc/draftHandlers'
import { createStoredValues } from '@renderer/kit/lib/storedValues'
import { memoryStorage } from '@renderer/kit/testing/memoryStorage'
import { createDrafts } from '../createDrafts'
import type { DraftKeeper } from '../draftKeeper'
import { copyFileSync, existsSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { DraftChange, DraftOwner } from '@shared/bridge'
import { isDraftChange } from '@shared/drafts/createKeptDrafts'
import type { Clock } from '@shared/time/clock'

export type WindowedProgram = ReturnType<typeof createWindowedProgram>

/** A disk takes longer to keep the drafts of a day than all else that happens. */
const MEMORY = '/dev/shm'

/**
 * What all windows of one person share: the drafts, and the values that are kept for them. The person begins signed in
 * to these instances.
 */
export function createWindowedProgram(clock: Clock, instanceIds: readonly string[]) {
  const folder = mkdtempSync(join(existsSync(MEMORY) ? MEMORY : tmpdir(), 'loomwell-'))
  const host = createTestHost()
  const listeners = new Map<object, (change: DraftChange) => void>()
  const signedIn = new Set(instanceIds)
  const publicRoster = () => ({
    instances: instanceIds.map((id) => ({
      id,
      baseUrl: '',
      displayName: '',
      signedIn: signedIn.has(id),
    })),
    activeId: null,
    activeAccessToken: null,
    activeIdentity: null,
  })
  let path = join(folder, 'drafts.json')
  const start = () => {
    const drafts = createKeptDrafts({ path, clock })
    return { drafts, ...draftHandlers(drafts, { sessions: { publicRoster } }, host.windows) }
  }
  let running = start()

  const kept = new Map<string, string>()

  /** Brings the windows what they were sent. */
  async function deliver() {
    await Promise.resolve()
    for (const window of host.windows.all())
      for (const [, change] of window.sent.splice(0))
        if (isDraftChange(change)) listeners.get(window)?.(change)
  }

  return {
    draftsOf: (owner: DraftOwner) => running.drafts.read(owner),

    openPage() {
      const window = host.windows.create({ width: 900, height: 700 })
      const caller = { window, isTopFrame: true }
      const keeper: DraftKeeper = {
        async read(owner) {
          await Promise.resolve()
          return running['drafts:read'](caller, owner)
        },
        async write(change) {
          await Promise.resolve()
          // Nothing of a page runs on when it is closed.
          if (window.isDestroyed) return
          await running['drafts:write'](caller, change)
          void deliver()
        },
        onChanged(listener) {
          listeners.set(window, listener)
          return () => void listeners.delete(window)
        },
      }
      return {
        drafts: createDrafts({ keeper }),
        /** What else is kept beside them. */
        values: createStoredValues(() => memoryStorage(kept)),
        close() {
          window.close()
          void deliver()
        },
      }
    },

    logOut(instanceId: string) {
      signedIn.delete(instanceId)
      running.drafts.forget(instanceId)
      for (const key of kept.keys()) if (key.includes(`"${instanceId}"`)) kept.delete(key)
    },
    logIn: (instanceId: string) => void signedIn.add(instanceId),
    /** Before its pages are closed: nothing that is not on the disk yet outlasts the next restart. */
    kill() {
      const left = path
      path += '-'
      if (existsSync(left)) copyFileSync(left, path)
    },
    /** Once its pages are closed. */
    restart() {
      running.drafts.save()
      running = start()
    },
    end: () => rmSync(folder, { recursive: true }),
  }
}
