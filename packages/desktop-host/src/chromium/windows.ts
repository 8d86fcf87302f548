import type { HostWindows, PageSource, WindowOptions } from '../host'
import { HOST_CHANNELS } from '../wire'
import type { BridgeServer } from './bridge'
import type { Browser } from './browser'
import { FileWindow } from './fileWindow'
import { ProgramWindow, type ProgramWindowDeps } from './programWindow'
import type { ChromiumWindow } from './window'

export interface WindowsOptions {
  browser: Browser
  bridge: BridgeServer
  /** Where the program's own pages seem to come from. */
  origin: string
  developerTools: boolean
}

export interface ChromiumWindows extends HostWindows {
  all(): readonly ChromiumWindow[]
}

export function createWindows(options: WindowsOptions): ChromiumWindows {
  const { browser, bridge, origin, developerTools } = options
  const windows = new Map<number, ChromiumWindow>()
  let pages: PageSource | null = null
  let admittedOrigins: () => readonly string[] = () => []
  let lastId = 0

  const deps: ProgramWindowDeps = {
    browser,
    bridge,
    developerTools,
    rules: {
      origin,
      admittedOrigins: () => admittedOrigins(),
      pages() {
        if (!pages) throw new Error('The program has not said where its pages are.')
        return pages
      },
    },
  }

  const pageOf = (id: number | undefined) => {
    const window = id === undefined ? undefined : windows.get(id)
    return window instanceof ProgramWindow ? window : null
  }
  for (const channel of [
    HOST_CHANNELS.focus,
    HOST_CHANNELS.visibility,
    HOST_CHANNELS.openRequest,
  ]) {
    bridge.on(channel, ({ window }, value) => pageOf(window?.id)?.hear(channel, value))
  }
  bridge.handle(HOST_CHANNELS.filePath, ({ window }) => pageOf(window?.id)?.pickedFilePath())

  return {
    servePages(source) {
      pages = source
      browser.warmUp()
    },
    admitOrigins(origins) {
      admittedOrigins = origins
    },
    create(windowOptions: WindowOptions) {
      const id = ++lastId
      const window =
        windowOptions.bridge === false
          ? new FileWindow(id, windowOptions, browser)
          : new ProgramWindow(id, windowOptions, deps)
      windows.set(id, window)
      window.onClosed(() => windows.delete(id))
      return window
    },
    all: () => [...windows.values()],
  }
}
