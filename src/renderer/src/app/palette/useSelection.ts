import { useEffect, useState } from 'react'
import { optionId } from './PaletteOption'
import { bestRow, type PaletteRow } from './paletteRows'

interface Selection {
  query: string
  id: string
  /** The row is under the pointer, so the list stays where it is. */
  isPointed: boolean
}

/**
 * The row that Enter runs: the best match, also when better ones are still arriving, until somebody moves to
 * another. That one stays selected while others come and go around it.
 */
export function useSelection(rows: readonly PaletteRow[], query: string) {
  const [selection, setSelection] = useState<Selection | null>(null)
  const chosen = selection?.query === query ? selection : null
  const selected = rows.find(({ id }) => id === chosen?.id) ?? bestRow(rows)
  const position = selected ? rows.indexOf(selected) : 0
  const isPointed = chosen?.isPointed ?? false

  // Not with every answer that arrives: somebody may have turned the list to look at other rows.
  useEffect(() => {
    if (!isPointed) {
      document.getElementById(optionId(position))?.scrollIntoView({ block: 'nearest' })
    }
  }, [query, selected?.id, position, isPointed])

  return {
    selected,
    point(row: PaletteRow) {
      if (!isPointed || row.id !== chosen?.id) setSelection({ query, id: row.id, isPointed: true })
    },
    /** Goes on from the last row with the first, and back. */
    move(steps: 1 | -1) {
      const row = rows.at((position + steps) % rows.length)
      if (row) setSelection({ query, id: row.id, isPointed: false })
    },
  }
}
