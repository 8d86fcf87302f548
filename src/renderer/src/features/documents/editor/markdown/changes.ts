import { diffArrays } from 'diff'

/** Where a list has other items than the one that it comes from. */
export interface Change {
  /** In the old list. */
  from: number
  to: number
  /** In the new one. */
  newFrom: number
  newTo: number
}

interface Options<Item> {
  isSame?: (a: Item, b: Item) => boolean
  /** In milliseconds; a comparison that takes longer has no result. */
  timeLimit?: number
}

export function changesBetween<Item>(
  old: readonly Item[],
  changed: readonly Item[],
  { isSame = Object.is, timeLimit }: Options<Item> = {},
): Change[] | undefined {
  const parts = diffArrays([...old], [...changed], {
    comparator: isSame,
    timeout: timeLimit ?? Infinity,
  })
  if (!parts) return undefined
  const changes: Change[] = []
  let at = 0
  let newAt = 0
  for (const { added, removed, count } of parts) {
    if (!added && !removed) {
      at += count
      newAt += count
      continue
    }
    let last = changes.at(-1)
    if (!last || last.to !== at || last.newTo !== newAt) {
      last = { from: at, to: at, newFrom: newAt, newTo: newAt }
      changes.push(last)
    }
    if (removed) last.to = at += count
    else last.newTo = newAt += count
  }
  return changes
}
