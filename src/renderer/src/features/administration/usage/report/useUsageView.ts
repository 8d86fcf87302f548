/*
 * Holds the state shared by a usage report's controls, list and history: the question asked, the
 * search, page and sorting, and the user looked at. A new question goes through useResource to the
 * reader passed in, and its answer comes back as `report`; searching, sorting and paging only
 * change local state and leave `asked` alone. The setters that can change which rows are listed
 * also go back to page 1.
 */
import { useState } from 'react'
import type { UsageQuery } from '@renderer/services/loomwell/admin/usageReports'
import { useResource } from '@renderer/services/reading/useResource'
import { queryFor } from '../time/timeRanges'
import type { Sorting } from '../users/userList'

interface View<Field> {
  query: UsageQuery
  /** Counts the questions: the same one asked again brings a new report. */
  asked: number
  search: string
  page: number
  sorting: Sorting<Field>
  /** The user whose history somebody has looked at, and whether they still do. */
  selectedKey: string | null
  isOpen: boolean
}

export type UsageView<Report, Field> = ReturnType<typeof useUsageView<Report, Field>>
export type ReportView<Report> = Pick<
  UsageView<Report, string>,
  'query' | 'report' | 'loading' | 'error' | 'refresh' | 'ask' | 'clear'
>
export type UserListView<Field> = Pick<
  UsageView<unknown, Field>,
  'search' | 'searchFor' | 'sorting' | 'sortBy' | 'goTo' | 'open'
>

/** A report of the deployment, and how somebody looks at it. */
export function useUsageView<Report, Field>(
  read: (query: UsageQuery, signal: AbortSignal) => Promise<Report>,
  sortedBy: Field,
) {
  const [view, setView] = useState<View<Field>>({
    query: queryFor('today'),
    asked: 0,
    search: '',
    page: 1,
    sorting: { field: sortedBy, isDescending: true },
    selectedKey: null,
    isOpen: false,
  })
  const { query, asked, sorting } = view
  // Merges into the view of this render, so a handler should put all its changes in one call: a
  // second call in the same render starts from the old view and drops the first.
  const change = (next: Partial<View<Field>>) => setView({ ...view, ...next })
  // The key is the counter, not the query, so asking for "today" twice goes from 0 to 1 and counts
  // as a new question. The remembered name holds field and query, as in `usage by combined_tokens
  // {"timeRange":"today","groupBy":"day"}`, which keeps the token and turns reports apart.
  const { data, ...report } = useResource((signal) => read(query, signal), {
    key: asked,
    remembered: `usage by ${String(sortedBy)} ${JSON.stringify(query)}`,
  })
  return {
    ...view,
    ...report,
    report: data,
    ask: (next: UsageQuery) => change({ query: next, asked: asked + 1, page: 1 }),
    clear: () => change({ query: queryFor('today'), asked: asked + 1, page: 1, search: '' }),
    searchFor: (search: string) => change({ search, page: 1 }),
    sortBy(field: Field) {
      // Another field starts descending; the current one flips, so descending becomes ascending
      // and then descending again.
      const isDescending = field !== sorting.field || !sorting.isDescending
      change({ sorting: { field, isDescending }, page: 1 })
    },
    goTo: (page: number) => change({ page }),
    open: (selectedKey: string) => change({ selectedKey, isOpen: true }),
    close: () => change({ isOpen: false }),
  }
}
