import type { TreeRow } from './treeRows'

/** A row of 30 px and the gap below it. */
const ROW_PITCH = 31
const DIVIDER_PITCH = 20
/** Rows that are drawn above and below what is seen, so that a quick scroll finds them there. */
const SPARE_ROWS = 8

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

export interface RowRange {
  readonly first: number
  /** The first row that is not drawn. */
  readonly end: number
}

/** Which rows to draw for a part of the list. */
export function rowsBetween({ tops }: RowPlaces, from: number, to: number): RowRange {
  const rowAt = (place: number) => {
    let [low, high] = [0, tops.length]
    while (low < high) {
      const middle = (low + high) >> 1
      if ((tops[middle] ?? 0) <= place) low = middle + 1
      else high = middle
    }
    return low
  }
  return {
    first: Math.max(0, rowAt(from) - 1 - SPARE_ROWS),
    end: Math.min(tops.length, rowAt(to) + SPARE_ROWS),
  }
}
