import type { PanelWidth } from '@renderer/kit/controls/useResizablePanel'

const clamp = (value: number, min: number, max: number) => Math.min(max, Math.max(min, value))

const SIDEBAR_MIN = 325
const SIDEBAR_MAX = 500
/** What dragging leaves to the page. */
const ROOM_BESIDE_SIDEBAR = 520

/** The rail and the list beside it: that of the chats, and on other pages theirs. */
export const chatSidebarWidth: PanelWidth = {
  storageKey: 'loomwell.chatSidebarWidth',
  fallbackStorageKey: 'loomwell.sidebarWidth',
  cssVariable: '--chat-sidebar-width',
  defaultWidth: SIDEBAR_MIN,
  normalize: (width) => clamp(width, SIDEBAR_MIN, SIDEBAR_MAX),
  widthAt(clientX, windowWidth) {
    const max = clamp(windowWidth - ROOM_BESIDE_SIDEBAR, SIDEBAR_MIN, SIDEBAR_MAX)
    return clamp(clientX, SIDEBAR_MIN, max)
  },
  edgeAt: (width) => width,
}

const READER_MIN = 280
const READER_MAX = 900
const ROOM_BESIDE_READER = 420

/** For whatever stands at the right of the page. */
export const documentReaderWidth: PanelWidth = {
  storageKey: 'loomwell.documentReaderWidth',
  cssVariable: '--document-reader-width',
  defaultWidth: 360,
  widthAt(clientX, windowWidth) {
    const max = clamp(windowWidth - ROOM_BESIDE_READER, READER_MIN, READER_MAX)
    return clamp(windowWidth - clientX, READER_MIN, max)
  },
  edgeAt: (width, windowWidth) => windowWidth - width,
}
