/*
 * Keeps the filters and the open view in the query of the address, replacing the current history
 * entry when the view changes or the filters are cleared.
 */
import { useListQuery } from '@renderer/features/workflowRuns'
import { useSearchParams } from '@renderer/kit/router/Router'

const NAMES = { search: 'q', status: 'status', pages: 'pages' }

/** The filters of the list, and which of the two views is open. */
export function useCentreFilters() {
  const [params, setParams] = useSearchParams()
  return {
    ...useListQuery(NAMES),
    view: params.get('view') === 'log' ? ('log' as const) : ('workflows' as const),
    show(view: string) {
      // A copy, so that the filters survive a change of view. The list is the view without a
      // parameter.
      const next = new URLSearchParams(params)
      if (view === 'log') next.set('view', view)
      else next.delete('view')
      setParams(next, { replace: true })
    },
    // Drops the whole query, the view included.
    clear: () => setParams({}, { replace: true }),
  }
}
