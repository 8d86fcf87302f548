import type { ActivityBubbleRow } from '../activities/rowList'

/** A row, or a run of searches, which is folded into one line. */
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
    if (row.iconKey === 'search' && last?.rows[0].iconKey === 'search') {
      last.rows.push(row)
    } else if (row.iconKey === 'search') {
      const earlier = runs.get(row.label) ?? 0
      runs.set(row.label, earlier + 1)
      groups.push({ key: `search-run-${row.label}-${earlier}`, rows: [row] })
    } else {
      groups.push({ key: `${row.iconKey}-${row.label}-${index}`, rows: [row] })
    }
  }
  return groups
}
