// First of all: it sets the order of the layers that every other stylesheet belongs to.
import '@renderer/kit/styles/index.css'
import { StrictMode } from 'react'
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import type { WindowBootstrap } from '@shared/bridge'
import { withTimeLimit } from '@shared/async/timeLimit'
import { guardDoubleClicks } from '@renderer/kit/controls/doubleClicks'
import { openMenusByArrowKeys } from '@renderer/kit/controls/menuKeys'
import { holdFirstScreen } from '@renderer/kit/lib/firstScreen'
import { painted } from '@renderer/kit/lib/nextFrame'
import { Router } from '@renderer/kit/router/Router'
import { createBrowserHistory, createMemoryHistory } from '@renderer/kit/router/pageHistory'
import { App } from './App'
import { Chat } from './routes'
import { runWebCommand } from '@renderer/services/loomwell/webCommands'
import {
  createPagePlatform,
  PlatformContext,
  type PagePlatform,
} from '@renderer/services/session/platform'
import { keepPersonalValuesInProgram } from '@renderer/services/session/programValues'
import {
  ChatWindowContext,
  DocumentWindowContext,
} from '@renderer/services/session/windowBootstrap'
import { applyFontSize, getStoredFontSize } from '@renderer/services/workspace/textSize'
import { lazyPage } from '@renderer/services/workspace/lazyPage'
import { WindowErrorBoundary } from '@renderer/services/workspace/PageErrorBoundary'
import { guardAgainstStrayFiles } from './start/fileDrops'
import { guardTranslatedTexts } from './start/translation'
import { SignedInWorkspace } from './WindowContent'
import { isWorkspaceExpected } from './workspaceAhead'

/** The window shows itself without the typeface rather than late. */
const FONT_WAIT_MS = 300
/** On a slow network, its frame stands earlier than the workspace. */
const WORKSPACE_WAIT_MS = 500

/** A window that nobody sees paints nothing, and goes on all the same. */
const FIRST_SCREEN_MS = 500

/** All controls beside each other, for whoever works on them. */
const KitPage =
  import.meta.env.DEV && lazyPage(async () => (await import('./kitPage/KitPage')).KitPage)

const platform = createPagePlatform(runWebCommand)
applyFontSize(getStoredFontSize(), platform.bridge?.app)
guardAgainstStrayFiles(document)
// In the program nothing translates the page.
if (!platform.bridge) guardTranslatedTexts(document)
guardDoubleClicks(document)
openMenusByArrowKeys(document)
void mountRenderer(platform)

/** What this window was opened for. One that cannot say shows the whole program. */
async function readBootstrap({ bridge }: PagePlatform): Promise<WindowBootstrap | null> {
  try {
    return (await bridge?.documentWindow.getBootstrap()) ?? null
  } catch (error) {
    console.error('Unable to read document window bootstrap.', error)
    return null
  }
}

async function mountRenderer(platform: PagePlatform) {
  const root = document.getElementById('root')
  if (!root) throw new Error('The page has no place for the program.')
  const [bootstrap] = await Promise.all([
    readBootstrap(platform),
    platform.roster.read(),
    platform.bridge && keepPersonalValuesInProgram(platform.bridge.personalValues),
    loadTypeface(),
    isWorkspaceExpected() && loadWorkspaceAhead(),
  ])
  const chatWindow = bootstrap?.role === 'chat' ? bootstrap : null
  const history = chatWindow
    ? createMemoryHistory()
    : createBrowserHistory(platform.bridge !== undefined)

  // The others wait for what they were opened for, and a page on the web for its deployment.
  const showFirstScreen = bootstrap?.role === 'main' ? holdFirstScreen() : null
  // At once with what its effects change, so that nobody sees a screen that is not the right one.
  flushSync(() =>
    createRoot(root).render(
      <StrictMode>
        <PlatformContext value={platform}>
          <ChatWindowContext value={chatWindow}>
            <DocumentWindowContext value={bootstrap?.role === 'document' ? bootstrap : null}>
              <Router history={history}>
                <WindowErrorBoundary>
                  {KitPage && history.store.getState().pathname === '/_kit' ? <KitPage /> : <App />}
                </WindowErrorBoundary>
              </Router>
            </DocumentWindowContext>
          </ChatWindowContext>
        </PlatformContext>
      </StrictMode>,
    ),
  )
  void painted().then(() => platform.bridge?.app.signalReady())
  await showFirstScreen?.(() =>
    withTimeLimit(platform.clock, FIRST_SCREEN_MS, painted).catch(() => undefined),
  )
}

async function loadTypeface() {
  const font = () => document.fonts.load('13px "Inter Latin"')
  await withTimeLimit(platform.clock, FONT_WAIT_MS, font).catch(() => undefined)
}

/** Whatever is missing then is loaded by the workspace itself, which says so when it cannot be. */
async function loadWorkspaceAhead() {
  const load = () => Promise.all([SignedInWorkspace.preload(), Chat.preload()])
  await withTimeLimit(platform.clock, WORKSPACE_WAIT_MS, load).catch(() => undefined)
}
