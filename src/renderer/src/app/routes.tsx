import { createElement } from 'react'
import {
  createBrowserRouter,
  createHashRouter,
  createMemoryRouter,
  Navigate,
  type RouteObject,
} from 'react-router'
import { chatPage } from '@renderer/features/chat/feature'
import { Register } from '@renderer/features/signIn'
import { oauthCallbacks } from '@renderer/features/signIn/feature'
import { lazyPage } from '@renderer/services/workspace/lazyPage'
import type { RoutedPage, WorkspacePage } from '@renderer/services/workspace/workspacePage'
import { App } from './App'
import { SignedInWorkspace } from './WindowContent'
import { OVERLAYS, PAGES, pathsOf } from './pages'
import { RequireAuth } from './start/RequireAuth'
import { PageErrorBoundary, RouteErrorBoundary } from './start/RouteErrorBoundary'

const elementOf = ({ load }: RoutedPage) => createElement(lazyPage(load))

const Chat = lazyPage(chatPage.load)
const chat = <Chat />

/** What is loaded before the first frame shows in it. */
export const loadWorkspace = () => Promise.all([SignedInWorkspace.preload(), Chat.preload()])

function routesOf(page: WorkspacePage): RouteObject[] {
  const element = page === chatPage ? chat : elementOf(page)
  return pathsOf(page).map((path) => ({ path, element, errorElement: <PageErrorBoundary /> }))
}

const routes: RouteObject[] = [
  {
    path: '/',
    element: <App />,
    errorElement: <RouteErrorBoundary />,
    children: [
      { index: true, element: chat, errorElement: <PageErrorBoundary /> },
      { path: 'register', element: <Register /> },
      {
        element: <RequireAuth />,
        children: [
          ...PAGES.flatMap(routesOf),
          ...oauthCallbacks.map((page) => ({ path: page.path, element: elementOf(page) })),
          // The page behind them stays on screen.
          ...OVERLAYS.map(({ path }) => ({ path, element: null })),
        ],
      },
    ],
  },
  { path: '*', element: <Navigate replace to="/" /> },
]

if (import.meta.env.DEV) {
  routes.unshift({
    path: '/_kit',
    lazy: () => import('./kitPage/KitPage'),
    HydrateFallback: () => null,
  })
}

/** The program's pages come from files, so their place stands after the "#". */
export const createAppRouter = (isDesktop: boolean) =>
  isDesktop ? createHashRouter(routes) : createBrowserRouter(routes)

/** For a window with a single conversation, which shows that wherever it is sent. */
export const createChatWindowRouter = () =>
  createMemoryRouter([
    {
      element: <App />,
      errorElement: <RouteErrorBoundary />,
      children: [{ path: '*', element: chat }],
    },
  ])
