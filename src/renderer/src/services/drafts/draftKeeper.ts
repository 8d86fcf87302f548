import type { DraftChange, LoomwellBridge } from '@shared/bridge'
import { createKeptDrafts } from '@shared/drafts/createKeptDrafts'

/** Where the drafts of all windows lie. */
export type DraftKeeper = LoomwellBridge['drafts'] & {
  /** The person has logged out. Absent where they go with the sign-in by themselves. */
  forget?(): void
}

/** What a page keeps for itself, without a program around it. */
export function createPageDraftKeeper(drafts = createKeptDrafts()): DraftKeeper {
  const listeners = new Set<(change: DraftChange) => void>()
  return {
    read: async (owner) => drafts.read(owner),
    async write(change) {
      const text = drafts.write(change)
      if (change.isSent) return
      for (const listener of listeners) listener({ ...change, text })
    },
    onChanged(listener) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
  }
}
