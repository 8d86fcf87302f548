import type { DraftChange, DraftOwner, LoomwellBridge } from '@shared/bridge'

/** Where the drafts of all windows lie. */
export type DraftKeeper = LoomwellBridge['drafts'] & {
  /** Absent where they go with the sign-in by themselves. */
  forget?(owner: DraftOwner): void
}

/** On the web each page keeps its own, and no draft lies in the browser's storage. */
export function createPageDraftKeeper(): DraftKeeper {
  const drafts = new Map<string, Record<string, string>>()
  const keyOf = ({ instanceId, userId }: DraftOwner) => JSON.stringify([instanceId, userId])
  return {
    read: async (owner) => drafts.get(keyOf(owner)) ?? {},
    async write({ chat, text, isSent, ...owner }: DraftChange) {
      // What was sent from a page goes with the page.
      if (isSent) return
      const { [chat]: _before, ...others } = drafts.get(keyOf(owner)) ?? {}
      drafts.set(keyOf(owner), text ? { ...others, [chat]: text } : others)
    },
    onChanged: () => () => undefined,
    forget: (owner) => void drafts.delete(keyOf(owner)),
  }
}
