import type { ActivityBubbleRow } from '../activities/rowList'

/** A row, or a run of searches in the same place, which is folded into one line. */
export interface ActivityRowGroup {
  key: string
  rows: readonly [ActivityBubbleRow, ...ActivityBubbleRow[]]
}

/** A run keeps its key while it grows, so that one that was opened stays open. */
export function groupSearches(rows: readonly ActivityBubbleRow[]): readonly ActivityRowGroup[] {
  const groups: { key: string; rows: [ActivityBubbleRow, ...ActivityBubbleRow[]] }[] = []
  const runs = new Map<string, number>()
  for (const [index, row] of rows.entries()) {
    const last = groups.at(-1)
    const isSearch = row.iconKey === 'search' || row.iconKey === 'globe'
    if (isSearch && last?.rows[0].iconKey === row.iconKey) {
      last.rows.push(row)
    } else if (isSearch) {
      const earlier = runs.get(row.label) ?? 0
      runs.set(row.label, earlier + 1)
      groups.push({ key: `search-run-${row.label}-${earlier}`, rows: [row] })
    } else {
      groups.push({ key: `${row.iconKey}-${row.label}-${index}`, rows: [row] })
    }
  }
  return groups
}
