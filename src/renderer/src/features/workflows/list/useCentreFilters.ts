import { useState } from 'react'
import { useLocation, useSearchParams } from '@renderer/kit/router/Router'

type Filter = 'q' | 'status' | 'view'

/** What is the same as no filter at all. */
const DEFAULTS = { q: '', status: 'all', view: 'workflows' }

/**
 * The filters of the list, which stand in its address: whoever comes back finds the same list. A field cannot
 * wait for the address, so its text is kept beside it.
 */
export function useCentreFilters() {
  const { key, state } = useLocation()
  const [params, setParams] = useSearchParams()
  const [search, setSearch] = useState(params.get('q') ?? '')
  const [seen, setSeen] = useState(key)
  if (key !== seen) {
    setSeen(key)
    if (state?.isTyped !== true) setSearch(params.get('q') ?? '')
  }

  function set(filter: Filter, value: string) {
    if (filter === 'q') setSearch(value)
    const next = new URLSearchParams(params)
    if (value && value !== DEFAULTS[filter]) next.set(filter, value)
    else next.delete(filter)
    setParams(next, { replace: true, state: { isTyped: true } })
  }

  return {
    search,
    status: params.get('status') ?? DEFAULTS.status,
    view: params.get('view') === 'log' ? ('log' as const) : ('workflows' as const),
    /** The address of the list as it is now. */
    back: `/workflows${params.size > 0 ? `?${params}` : ''}`,
    set,
    clear: () => setParams({}, { replace: true }),
  }
}
