import type { Session } from '@shared/session'
import { useLayoutEffect, useRef, useState } from 'react'
import { useNavigate, usePageLocation } from '@renderer/kit/router/Router'
import { sessionScopeKey } from '@renderer/services/session/scopeKeys'
import { isOverlayPath, pageAt } from '../pages'

/**
 * Where to go on when another person or deployment takes the place of the one before. The page stays, but an
 * address below it names a record that only one of them has. `own` is where this session was last.
 */
export function addressAfterChange(pathname: string, own: string | undefined): string | null {
  if (isOverlayPath(pathname)) return null
  const { path, deeperPaths } = pageAt(pathname)
  if (!deeperPaths) return null
  const ownPath = own?.split('?', 1)[0]
  if (own && ownPath && pageAt(ownPath).path === path) return own
  return pathname === `/${path}` ? null : `/${path}`
}

/** Each session keeps its own address while the window shows another. */
export function useAddressOfSession(session: Session | null): void {
  const { pathname, search } = usePageLocation()
  const navigate = useNavigate()
  const [addresses] = useState(() => new Map<string, string>())
  const shown = useRef<string | null>(null)
  const key = session && sessionScopeKey(session)

  useLayoutEffect(() => {
    if (key === null) return
    const hasChanged = shown.current !== null && shown.current !== key
    shown.current = key
    const next = hasChanged ? addressAfterChange(pathname, addresses.get(key)) : null
    if (next !== null) navigate(next, { replace: true, behindSettings: true })
    // Settings and administration close with a switch; nobody is led back into them.
    else if (!isOverlayPath(pathname)) addresses.set(key, pathname + search)
  }, [key, pathname, search, addresses, navigate])
}
