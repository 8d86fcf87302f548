import { isHistoryTransaction } from '@tiptap/pm/history'
import type { Transaction } from '@tiptap/pm/state'

/** Undone, or changed by somebody else: it is as it was stored. */
export const isTakenIn = (change: Transaction): boolean =>
  isHistoryTransaction(change) || change.getMeta('addToHistory') === false
