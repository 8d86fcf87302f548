import { createElement, type ReactNode, useContext } from 'react'
import { chatPage } from '@renderer/features/chat/feature'
import { oauthCallbacks } from '@renderer/features/signIn/feature'
import { PageRouter, Redirect, type Route, Routes } from '@renderer/kit/router/Router'
import { ChatWindowContext } from '@renderer/services/session/windowBootstrap'
import { lazyPage } from '@renderer/services/workspace/lazyPage'
import { PageErrorBoundary } from '@renderer/services/workspace/PageErrorBoundary'
import type { WorkspacePage } from '@renderer/services/workspace/workspacePage'
import { OVERLAYS, PAGES, pathsOf } from './pages'
import { RequireAuth } from './start/RequireAuth'

export const Chat = lazyPage(chatPage.load)

const guarded = (path: string, element: ReactNode): Route => ({
  path,
  element: <RequireAuth>{element}</RequireAuth>,
})

function routesOf(page: WorkspacePage): Route[] {
  const element = createElement(lazyPage(page.load))
  return pathsOf(page).map((path) => guarded(path, element))
}

const routes: readonly Route[] = [
  // One page at all of its addresses: whoever reads a chat goes on reading there.
  ...['', ...pathsOf(chatPage)].map((path) => ({ path, element: <Chat /> })),
  ...PAGES.filter((page) => page !== chatPage).flatMap(routesOf),
  ...oauthCallbacks.map(({ path, load }) => guarded(path, createElement(lazyPage(load)))),
  // The page behind them stays on screen.
  ...OVERLAYS.map(({ path }) => guarded(path, null)),
]

/** The page of an address. A window with a single conversation shows that wherever it is sent. */
export function PageAt() {
  const isChatWindow = useContext(ChatWindowContext) !== null
  return (
    <PageRouter>
      <PageErrorBoundary>
        {isChatWindow ? <Chat /> : <Routes routes={routes} otherwise={<Redirect to="/" />} />}
      </PageErrorBoundary>
    </PageRouter>
  )
}
