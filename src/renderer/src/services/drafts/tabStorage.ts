import type { DraftChange } from '@shared/bridge'
import type { DraftStorage } from '@shared/drafts/createKeptDrafts'
import { uniqueId } from '@shared/ids/uniqueId'
import { listOf, text } from '@shared/json/checks'
import { parseJson } from '@shared/json/records'
import type { StoredValues } from '@renderer/kit/lib/storedValues'

/** Lists the keys of the pieces that hold them. */
const DRAFTS = 'loomwell.drafts'
const PIECE = `${DRAFTS}:`

/** Browsers take one long value ten times as slowly as its pieces, and nobody can type meanwhile. */
const PIECES = /.{1,16000}/gsu

const isKeys = listOf(text)

/** Keeps drafts in the storage of a tab. A page that ends in the middle of it leaves the version before. */
export function createTabStorage(tab: StoredValues): DraftStorage {
  /** Each piece with its key. */
  let stored: ReadonlyMap<string, string> = new Map()

  function removeOtherPieces() {
    const keys = new Set(stored.values())
    tab.removeAll((key) => key.startsWith(PIECE) && !keys.has(key))
  }
  function clear() {
    stored = new Map()
    tab.remove(DRAFTS)
    removeOtherPieces()
  }

  function hasRoomFor(key: string, value: string): boolean {
    tab.writeText(key, value)
    return tab.readText(key) === value
  }

  /** Returns whether there was room for them. */
  function store(drafts: readonly DraftChange[]): boolean {
    const pieces = JSON.stringify(drafts).match(PIECES) ?? []
    const next = new Map(pieces.map((piece) => [piece, stored.get(piece) ?? PIECE + uniqueId()]))
    const isStored =
      [...next].every(([piece, key]) => stored.has(piece) || hasRoomFor(key, piece)) &&
      hasRoomFor(DRAFTS, JSON.stringify(pieces.map((piece) => next.get(piece))))
    if (isStored) stored = next
    removeOtherPieces()
    return isStored
  }

  return {
    read() {
      const kept = tab.readJson(DRAFTS)
      const keys = isKeys(kept) ? kept : []
      const pieces = keys.map((key) => tab.readText(key) ?? '')
      stored = new Map(pieces.map((piece, index) => [piece, keys[index] ?? '']))
      removeOtherPieces()
      return parseJson(pieces.join(''))
    },
    /** Where there is no room for all, the longest texts last as long as the page. Nothing kept is older than the rest. */
    write(drafts) {
      let kept = drafts
      while (kept.length > 0 && !store(kept)) {
        const longest = Math.max(...kept.map(({ text }) => text.length))
        // The version before may take the room.
        if (stored.size > 0) clear()
        else kept = kept.filter(({ text }) => text.length < longest)
      }
      if (kept.length === 0) clear()
      if (kept.length < drafts.length) throw new Error('The browser has no room for it.')
    },
  }
}
