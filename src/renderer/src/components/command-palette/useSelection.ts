import { useState } from 'react'
import type { PaletteRow } from './paletteRows'

interface Selection {
  query: string
  id: string
  /** The row is under the pointer, so the list stays where it is. */
  isPointed: boolean
}

/**
 * The row that Enter runs. It stays the same while others arrive around it; when it is gone, or something
 * else was typed, the first one takes its place.
 */
export function useSelection(rows: readonly PaletteRow[], query: string) {
  const [selection, setSelection] = useState<Selection | null>(null)
  const kept = selection?.query === query ? selection : null
  const position = Math.max(
    0,
    rows.findIndex(({ id }) => id === kept?.id),
  )
  const selected = rows[position]
  if (selected && selected.id !== kept?.id) {
    setSelection({ query, id: selected.id, isPointed: false })
  }

  const select = (row: PaletteRow | undefined, isPointed = false) => {
    if (row) setSelection({ query, id: row.id, isPointed })
  }
  return {
    selected,
    isPointed: kept?.isPointed ?? false,
    point: (row: PaletteRow) => select(row, true),
    /** Goes on from the last row with the first, and back. */
    move: (steps: 1 | -1) => select(rows.at((position + steps) % rows.length)),
  }
}
