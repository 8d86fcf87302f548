/*
 * Starts the page: draws the router into the root element, in strict mode.
 */
import { StrictMode } from 'react'
import { createRoot } from 'react-dom/client'
import { createBrowserRouter, RouterProvider, type RouteObject } from 'react-router'
import './styles/index.css'

const routes: RouteObject[] = []
if (import.meta.env.DEV) {
  // Added before the router is created from the list. The page's code loads when somebody goes
  // there.
  routes.push({
    path: '/_kit',
    lazy: () => import('./pages/kit/KitPage'),
    HydrateFallback: () => null,
  })
}

const root = document.getElementById('root')
if (root) {
  createRoot(root).render(
    <StrictMode>
      <RouterProvider router={createBrowserRouter(routes)} />
    </StrictMode>,
  )
}
