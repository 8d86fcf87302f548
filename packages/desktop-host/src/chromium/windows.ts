import type { HostWindow, HostWindows, PageSource, WindowOptions } from '../host'
import { HOST_CHANNELS } from '../wire'
import type { Surfaces } from '../surfaces'
import type { PipeBridge } from './bridge'
import type { Browser } from './browser'
import { createDrawingTrial } from './drawings'
import { createOverlay, UnseenWindow } from './overlay'
import { createPictureLoader, createRefusedPictures } from './pictures'
import type { Neighbourhood, Point } from './placement'
import { PrintWindow } from './printWindow'
import { ProgramWindow, type ProgramWindowDeps } from './programWindow'
import { kindOf, type ChromiumWindow } from './window'

export interface WindowsOptions {
  browser: Browser
  bridge: PipeBridge
  /** Where the program's own pages seem to come from. */
  origin: string
  developerTools: boolean
  connectSurfaces: () => Promise<Surfaces>
}

export interface ChromiumWindows extends HostWindows {
  /** The window behind a window that the program holds. */
  find(window: HostWindow | null | undefined): ChromiumWindow | null
  /** How the desktop's own dialogs know the window in front of which they belong; empty if nobody can tell. */
  handleOfFocused(): Promise<string>
  closeAll(): Promise<void>
}

export function createWindows(options: WindowsOptions): ChromiumWindows {
  const { browser, bridge, origin, developerTools } = options
  const windows = new Map<number, ChromiumWindow>()
  let pages: PageSource | null = null
  let admittedOrigins: () => readonly string[] = () => []
  let lastId = 0
  const { canBeDrawn, refuseShown } = createDrawingTrial(browser)
  const refusedPictures = createRefusedPictures()

  const lastPlaces = new Map<string, Point>()
  const neighbourhood: Neighbourhood = {
    taken: () => [...windows.values()].flatMap(({ position }) => (position ? [position] : [])),
    lastOf: (kind) => lastPlaces.get(kind),
  }
  const deps: ProgramWindowDeps = {
    browser,
    bridge,
    developerTools,
    neighbourhood,
    refuseShownDrawings: refuseShown,
    rules: {
      origin,
      admittedOrigins: () => admittedOrigins(),
      loadPicture: createPictureLoader(browser),
      canBeDrawn,
      refusedPictures,
      pages() {
        if (!pages) throw new Error('The program has not said where its pages are.')
        return pages
      },
    },
  }

  const find: ChromiumWindows['find'] = (window) => (window && windows.get(window.id)) ?? null
  const findPage = (window: HostWindow | null) => {
    const found = find(window)
    return found instanceof ProgramWindow ? found : null
  }
  for (const channel of [HOST_CHANNELS.focus, HOST_CHANNELS.bounds, HOST_CHANNELS.openRequest]) {
    bridge.on(channel, ({ window }, value) => findPage(window)?.hear(channel, value))
  }
  bridge.on(HOST_CHANNELS.colour, (_caller, colour) => browser.pageTheme.remember(colour))
  bridge.handle(HOST_CHANNELS.filePath, ({ window }, file) =>
    findPage(window)?.pickedFilePath(file),
  )

  /** The window of the program that has the keyboard. */
  async function findFocused({ focusedWindow }: Surfaces) {
    const focused = await focusedWindow()
    return focused && focused.processId === (await browser.processId()) ? focused : null
  }

  function keep(window: ChromiumWindow) {
    windows.set(window.id, window)
    window.onClosed(() => windows.delete(window.id))
  }

  return {
    servePages(source) {
      pages = source
    },
    admitOrigins(origins) {
      admittedOrigins = origins
    },
    create(windowOptions: WindowOptions) {
      const id = ++lastId
      const window =
        windowOptions.bridge === false
          ? new PrintWindow(id, windowOptions, browser, neighbourhood)
          : new ProgramWindow(id, windowOptions, deps)
      keep(window)
      window.onClosed(() => {
        if (window.position) lastPlaces.set(kindOf(windowOptions), window.position)
      })
      return window
    },
    async hasKeyboard() {
      const surfaces = await options.connectSurfaces().catch(() => null)
      // Elsewhere the pages have to be believed.
      if (!surfaces) return [...windows.values()].some(({ isFocused }) => isFocused)
      return (await findFocused(surfaces)) !== null
    },
    async programWithKeyboard() {
      const focused = options.connectSurfaces().then(({ focusedWindow }) => focusedWindow())
      return (await focused.catch(() => null))?.program ?? ''
    },
    async handleOfFocused() {
      const surfaces = await options.connectSurfaces().catch(() => null)
      const focused = surfaces && (await findFocused(surfaces))
      return focused ? `x11:${focused.id.toString(16)}` : ''
    },
    openAhead: (options) => browser.openAhead(kindOf(options), options),
    all: () => [...windows.values()].filter((window) => !(window instanceof UnseenWindow)),
    createOverlay(overlayOptions) {
      const surfaces = options.connectSurfaces()
      const window = new UnseenWindow(++lastId, deps, surfaces, overlayOptions.channels)
      keep(window)
      return createOverlay(window, surfaces, overlayOptions)
    },
    canBeDrawn,
    findRefusedPicture: refusedPictures.find,
    find,
    async closeAll() {
      await Promise.all(
        [...windows.values()].map((window) => {
          const closed = new Promise<void>((resolve) => window.onClosed(resolve))
          window.close()
          return closed
        }),
      )
    },
  }
}
