import { useState } from 'react'
import type { PaletteRow } from './paletteRows'

interface Selection {
  query: string
  id: string
  /** The row is under the pointer, so the list stays where it is. */
  isPointed: boolean
}

/**
 * The row that Enter runs: the first one, so that it is the best also when better ones are still arriving,
 * until somebody moves to another. That one stays selected while others come and go around it.
 */
export function useSelection(rows: readonly PaletteRow[], query: string) {
  const [selection, setSelection] = useState<Selection | null>(null)
  const chosen = selection?.query === query ? selection : null
  const position = Math.max(
    0,
    rows.findIndex(({ id }) => id === chosen?.id),
  )

  const select = (row: PaletteRow | undefined, isPointed: boolean) => {
    if (row) setSelection({ query, id: row.id, isPointed })
  }
  return {
    selected: rows[position],
    isPointed: chosen?.isPointed ?? false,
    point: (row: PaletteRow) => select(row, true),
    /** Goes on from the last row with the first, and back. */
    move: (steps: 1 | -1) => select(rows.at((position + steps) % rows.length), false),
  }
}
