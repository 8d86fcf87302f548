import type { TreeRow } from './treeRows'

/** A row of 30 px and the gap below it. */
const ROW_PITCH = 31
const DIVIDER_PITCH = 20

export interface RowPlaces {
  /** Of each row, and the height of all of them at the end. */
  readonly tops: readonly number[]
  readonly height: number
}

export function placeRows(rows: readonly TreeRow[]): RowPlaces {
  let height = 0
  const tops = rows.map(({ kind }) => {
    const top = height
    height += kind === 'divider' ? DIVIDER_PITCH : ROW_PITCH
    return top
  })
  return { tops, height }
}
