import {
  type ComponentProps,
  createContext,
  type MouseEvent,
  type ReactNode,
  use,
  useEffect,
} from 'react'
import { useStore } from 'zustand'
import { providedValue } from '../lib/providedValue'
import { matchPath, type PathParams } from './matchPath'
import type { Navigate, NavigateOptions, PageHistory, PageLocation } from './pageHistory'

const [HistoryProvider, useHistory] = providedValue<PageHistory>('the history of the window')
export const [LocationProvider, useLocation] = providedValue<PageLocation>('an address')
const ParamsContext = createContext<PathParams>({})

export function Router({ history, children }: { history: PageHistory; children?: ReactNode }) {
  return (
    <HistoryProvider value={history}>
      <LocationProvider value={useStore(history.store)}>{children}</LocationProvider>
    </HistoryProvider>
  )
}

/** For the page, which settings may lie over: it stays at its own address, and leads nobody out of them. */
export const PageRouter = ({ children }: { children: ReactNode }) => (
  <Router history={useHistory().page}>{children}</Router>
)

export const usePageLocation = (): PageLocation => useStore(useHistory().page.store)

/** Stays the same for as long as the window is open. */
export const useNavigate = (): Navigate => useHistory().navigate

/** What the address holds for the ":names" in the path of the page. */
export const useParams = (): PathParams => use(ParamsContext)

/** The query of the address, and a way to replace all of it as long as the page is the one that the window shows. */
export function useSearchParams() {
  const { pathname, search } = useLocation()
  const { store, navigate } = useHistory()
  function setParams(next: URLSearchParams | Record<string, string>, options?: NavigateOptions) {
    // Nobody who has gone on is led back.
    if (store.getState().pathname === pathname)
      navigate(`${pathname}?${new URLSearchParams(next)}`, options)
  }
  return [new URLSearchParams(search), setParams] as const
}

export interface Route {
  /** "workflows/:workflowId"; one parameter fills one place between two slashes. */
  path: string
  element: ReactNode
}

interface RoutesProps {
  routes: readonly Route[]
  /** For an address that no route has. */
  otherwise?: ReactNode
}

/** The page that belongs to the address. */
export function Routes({ routes, otherwise = null }: RoutesProps) {
  const { pathname } = useLocation()
  for (const { path, element } of routes) {
    const params = matchPath(path, pathname)
    if (params) return <ParamsContext value={params}>{element}</ParamsContext>
  }
  return otherwise
}

/** Leads to another page instead of the one that would stand here. */
export function Redirect({ to }: { to: string }) {
  const navigate = useNavigate()
  useEffect(() => navigate(to, { replace: true }), [navigate, to])
  return null
}

/** A link within the window. With a key held down, the browser does what it does with any other. */
export function Link({ to, ...props }: Omit<ComponentProps<'a'>, 'href'> & { to: string }) {
  const { navigate, hrefOf } = useHistory()
  function follow(event: MouseEvent) {
    const { altKey, ctrlKey, metaKey, shiftKey } = event
    if (event.button !== 0 || altKey || ctrlKey || metaKey || shiftKey) return
    event.preventDefault()
    navigate(to)
  }
  return <a {...props} href={hrefOf(to)} onClick={follow} />
}
