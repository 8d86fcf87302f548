import type { DraftChange, DraftOwner, LoomwellBridge } from '@shared/bridge'
import { joinTexts } from '@shared/text/joinTexts'

/** Where the drafts of all windows lie. */
export type DraftKeeper = LoomwellBridge['drafts'] & {
  /** Absent where they go with the sign-in by themselves. */
  forget?(owner: DraftOwner): void
}

/** On the web each page keeps its own, and no draft lies in the browser's storage. */
export function createPageDraftKeeper(): DraftKeeper {
  const drafts = new Map<string, Record<string, string>>()
  const listeners = new Set<(change: DraftChange) => void>()
  const keyOf = ({ instanceId, userId }: DraftOwner) => JSON.stringify([instanceId, userId])
  return {
    read: async (owner) => drafts.get(keyOf(owner)) ?? {},
    async write(change) {
      // What was sent from a page goes with the page.
      if (change.isSent) return
      const key = keyOf(change)
      const { [change.chat]: there, ...others } = drafts.get(key) ?? {}
      const text = joinTexts(change.before, change.text, there)
      drafts.set(key, text ? { ...others, [change.chat]: text } : others)
      for (const listener of listeners) listener({ ...change, text })
    },
    onChanged(listener) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
    forget: (owner) => void drafts.delete(keyOf(owner)),
  }
}
