import { latest } from '@shared/async/latest'
import type { Startable } from '@shared/startable'
import { every, type Clock } from '@shared/time/clock'
import { createStore } from 'zustand/vanilla'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import type { KnowledgeEvent } from '@renderer/services/loomwell/workspaceEvents'
import type { Connection } from '@renderer/services/session/connection'
import { walkKnowledge, type IndexedFile, type WalkOutcome } from './knowledgeWalk'

/** Files that are found within this time appear together. */
const PUBLISH_INTERVAL_MS = 100

export interface KnowledgeFileIndex {
  /** In the order in which they were found. */
  entries: readonly IndexedFile[]
  status: 'loading' | WalkOutcome
  /** When reading them began, in milliseconds since the epoch: newer ones may be missing. */
  readAt?: number
}

/** The names of all files that a person can open on a deployment. */
export interface KnowledgeFileIndexController extends Startable {
  readonly store: ReadableStore<KnowledgeFileIndex>
  /** Goes on while somebody looks for a file: reads all folders, unless nothing has changed since the last time. */
  readonly reading: Startable
}

const EMPTY: KnowledgeFileIndex = { entries: [], status: 'loading' }

export function createKnowledgeFileIndex(
  { session, transport, events }: Connection,
  companyWide: boolean,
  clock: Clock,
): KnowledgeFileIndexController {
  const store = createStore<KnowledgeFileIndex>()(() => EMPTY)
  const walking = latest()
  let changes = 0
  /** How many changes the last whole walk knew of. */
  let knownChanges = -1
  let isLookedAt = false

  function heed({ action, path, created_at }: KnowledgeEvent) {
    const { entries } = store.getState()
    const position = action === 'changed' ? entries.findIndex((file) => file.path === path) : -1
    const edited = entries[position]
    if (!edited) changes += 1
    else {
      const file = { ...edited, updatedAt: created_at ?? edited.updatedAt }
      store.setState({ entries: entries.with(position, file) })
    }
  }

  async function walk(signal: AbortSignal) {
    const changesBefore = changes
    const readAt = clock.now()
    const found = new Set<string>()
    // What was there stays on screen until everything has been read again.
    const shown = new Map(store.getState().entries.map((file) => [file.path, file]))
    const stopPublishing = every(clock, PUBLISH_INTERVAL_MS, () => {
      if (!signal.aborted) store.setState({ entries: [...shown.values()] })
    })
    store.setState({ status: 'loading' })
    try {
      const status = await walkKnowledge(transport, companyWide, signal, (file) => {
        found.add(file.path)
        shown.set(file.path, file)
      })
      signal.throwIfAborted()
      const isWhole = status === 'complete' || status === 'limited'
      const entries = [...shown.values()].filter(({ path }) => !isWhole || found.has(path))
      store.setState({ entries, status, readAt })
      if (isWhole) knownChanges = changesBefore
    } catch (error) {
      // Nobody waits for it any more; the next time begins anew.
      if (!signal.aborted) throw error
    } finally {
      stopPublishing()
    }
  }

  function renew() {
    if (isLookedAt && knownChanges !== changes) void walk(walking(session.signal))
  }

  /** Names that the person may no longer see are gone at once. */
  function startAnew() {
    changes += 1
    walking.abort()
    store.setState(EMPTY, true)
    renew()
  }

  return {
    store,
    start() {
      const subscriptions = [
        events.onKnowledgeEvent(heed),
        events.onKnowledgeGap(() => void (changes += 1)),
        events.accessChanges.countFor(session).subscribe(startAnew),
      ]
      return () => subscriptions.forEach((unsubscribe) => unsubscribe())
    },
    reading: {
      start() {
        isLookedAt = true
        renew()
        return () => {
          isLookedAt = false
          walking.abort()
        }
      },
    },
  }
}
