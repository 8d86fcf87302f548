import { type ComponentType, createElement } from 'react'
import {
  createBrowserRouter,
  createHashRouter,
  createMemoryRouter,
  Navigate,
  type RouteObject,
} from 'react-router'
import { App } from './App'
import { Register } from '@renderer/features/signIn'
import { loadChat } from '@renderer/features/chat'
import { loadGoogleOAuthCallback, loadWorkspaceAppOAuthCallback } from '@renderer/features/signIn'
import { lazyPage } from '@renderer/services/lazyPage'
import { RequireAuth } from './start/RequireAuth'
import { RouteErrorBoundary } from './start/RouteErrorBoundary'

type ComingPages = typeof import('./coming')

const page = (load: () => Promise<ComponentType>) => createElement(lazyPage(load))

const coming = (name: keyof ComingPages) => page(async () => (await import('./coming'))[name])

const chat = page(loadChat)
const workflows = coming('Workflows')

const openPages: RouteObject[] = [
  { index: true, element: chat },
  { path: 'chat', element: chat },
  { path: 'dashboard/:dashboardId', element: chat },
  { path: 'files', element: coming('FileBrowser') },
  { path: 'recordings', element: coming('Recordings') },
  { path: 'register', element: <Register /> },
]

/** Settings and administration have no page of their own: they lie over the one behind them. */
const signedInPages: RouteObject[] = [
  { path: 'settings', element: null },
  { path: 'admin', element: null },
  { path: 'inbox', element: coming('Inbox') },
  { path: 'agents', element: coming('Agents') },
  { path: 'calendar', element: coming('Calendar') },
  { path: 'schedules', element: coming('Schedules') },
  { path: 'workflows', element: workflows },
  { path: 'workflows/:workflowId', element: workflows },
  { path: 'workflows/:workflowId/runs/:runId', element: workflows },
  { path: 'file-drop', element: coming('FileDrop') },
  {
    path: 'oauth/google/callback',
    element: page(loadGoogleOAuthCallback),
  },
  {
    path: 'oauth/workspace-app/callback',
    element: page(loadWorkspaceAppOAuthCallback),
  },
]

const routes: RouteObject[] = [
  {
    path: '/',
    element: <App />,
    errorElement: <RouteErrorBoundary />,
    children: [...openPages, { element: <RequireAuth />, children: signedInPages }],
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
