import { useState } from 'react'
import { useLocation, useSearchParams } from '@renderer/kit/router/Router'

interface ListQuery {
  search: string
  status: string
  /** How many have been loaded. */
  pages: number
}

const AT_FIRST: ListQuery = { search: '', status: 'all', pages: 1 }

/**
 * What a list shows stands in its address: whoever comes back finds it as it was. A field cannot wait for the address,
 * so its text is kept beside it.
 */
export function useListQuery(names: Readonly<Record<keyof ListQuery, string>>) {
  const { key, pathname, search: query, state } = useLocation()
  const [params, setParams] = useSearchParams()
  const [search, setSearch] = useState(params.get(names.search) ?? '')
  const [seen, setSeen] = useState(key)
  if (key !== seen) {
    setSeen(key)
    if (state?.isTyped !== true) setSearch(params.get(names.search) ?? '')
  }

  /** Another search or status begins with the first page. */
  function set(change: Partial<ListQuery>) {
    if (change.search !== undefined) setSearch(change.search)
    const wanted = { search, status, pages: 1, ...change }
    const next = new URLSearchParams(params)
    for (const part of ['search', 'status', 'pages'] as const) {
      if (wanted[part] === AT_FIRST[part]) next.delete(names[part])
      else next.set(names[part], String(wanted[part]))
    }
    setParams(next, { replace: true, state: { isTyped: true } })
  }

  const status = params.get(names.status) || AT_FIRST.status
  const pages = Number(params.get(names.pages)) || AT_FIRST.pages
  return {
    search,
    status,
    pages,
    set,
    /** The address of the list as it is now. */
    back: pathname + query,
  }
}
