import { join } from 'node:path'
import type { HostScreen, HostWindow, Rectangle, WindowSize } from '@loomwell/desktop-host'
import { mainWindowMinSize } from '@shared/mainWindowSizes'
import type { Clock } from '@shared/time/clock'
import { createSizeMemory, type SizeMemory } from './sizeMemory'

const DOCUMENT_WINDOW_SIZE: WindowSize = { width: 1000, height: 760 }
export const DOCUMENT_WINDOW_MIN_SIZE: WindowSize = { width: 720, height: 480 }

const CASCADE_STEP = 32
const CASCADE_LENGTH = 8

/** How large windows were when they were last used, and where the next document goes. */
export interface WindowState {
  readonly main: SizeMemory
  /** The sign-in screens make the main window smaller; such sizes are not remembered. */
  setMainWindowStatePersistence(isOn: boolean): void
  followMainWindow(window: HostWindow): void
  /** Returns whether a remembered size was there to give back. */
  restoreMainWindowState(window: HostWindow): boolean

  documentWindowBounds(): Promise<Rectangle>
  followDocumentWindow(window: HostWindow): void
}

export function createWindowState(deps: {
  dataDirectory: string
  screen: HostScreen
  clock: Clock
}): WindowState {
  const { dataDirectory, clock } = deps
  const main = createSizeMemory({
    path: join(dataDirectory, 'main-window-state.json'),
    smallest: mainWindowMinSize,
    clock,
    settleMs: 400,
    failure: 'Unable to persist Loomwell window state.',
  })
  const documents = createSizeMemory({
    path: join(dataDirectory, 'document-window-state.json'),
    smallest: DOCUMENT_WINDOW_MIN_SIZE,
    clock,
    settleMs: 350,
    failure: 'Unable to persist document window state.',
  })
  let isMainRemembered = false
  let documentsOpened = 0

  return {
    main,
    setMainWindowStatePersistence(isOn) {
      isMainRemembered = isOn
    },
    followMainWindow: (window) => main.follow(window, () => isMainRemembered),
    restoreMainWindowState(window) {
      const size = main.read()
      if (!size || window.isDestroyed) return false
      window.setSize(size)
      return true
    },
    async documentWindowBounds() {
      const size = documents.read() ?? DOCUMENT_WINDOW_SIZE
      const step = documentsOpened % CASCADE_LENGTH
      documentsOpened += 1
      return { ...cascadePosition(await deps.screen.primaryWorkArea(), size, step), ...size }
    },
    followDocumentWindow: (window) => documents.follow(window),
  }
}

/** Each window a step further right and down, but never beyond the work area's far edges. */
export function cascadePosition(area: Rectangle, size: WindowSize, step: number) {
  const along = (start: number, length: number, needed: number) =>
    start + Math.min(step * CASCADE_STEP, Math.max(0, length - needed))
  return {
    x: along(area.x, area.width, size.width),
    y: along(area.y, area.height, size.height),
  }
}
