import type { Session } from '@shared/session'
import { createStore, type StoreApi } from 'zustand/vanilla'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { sessionScopeKey } from '../../session/scopeKeys'

/**
 * What a window remembers of changes of access, for each person on each deployment that it has shown: who
 * comes back to a deployment may find documents open that are no longer theirs to read.
 */
export interface AccessChangeLog {
  /** How often their access may have changed. Whoever shows them knowledge verifies it when the count rises. */
  countFor(session: Session): ReadableStore<number>
  /** Takes in the deployment's access revision; null when nobody knows how many changes were missed. */
  note(session: Session, revision: number | null): void
}

interface Entry {
  /** The revision that everything shown has been verified for. */
  revision: number | null
  readonly count: StoreApi<number>
}

export function createAccessChangeLog(): AccessChangeLog {
  const entries = new Map<string, Entry>()

  function entryFor(session: Session): Entry {
    const key = sessionScopeKey(session)
    const entry = entries.get(key) ?? { revision: null, count: createStore<number>()(() => 0) }
    entries.set(key, entry)
    return entry
  }

  return {
    countFor: (session) => entryFor(session).count,
    note(session, revision) {
      const entry = entryFor(session)
      const isChange = revision === null || (entry.revision ?? revision) !== revision
      entry.revision = revision
      if (isChange) entry.count.setState((count) => count + 1, true)
    },
  }
}
