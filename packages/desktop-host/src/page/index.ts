/**
 * The page's half of the bridge, for the script that a program runs before its pages. The host
 * wraps that script in a function and hands it the connection, where no other script sees it.
 */
import { HOST_CHANNELS, PICKED_FILE, type PageConnection } from '../wire'
import { turnLinksIntoRequests } from './links'
import { keepContextMenuToFields, swallowBrowserShortcuts } from './shortcuts'
import { connectSocket, type PageSocket } from './socket'

/** Given by the host in the top frame of a window with a bridge, null in every other frame. */
declare const desktopHostConnection: PageConnection | null

export interface PageHost extends PageSocket {
  /** Fails for a file that was made in memory. */
  pathOfFile(file: File): Promise<string>
  /** 1 is the page's own size. */
  setZoom(factor: number): void
}

const MOVE_CHECK_MS = 500

/** Call it once, first thing. Answers null in frames inside the page, which must not reach the program. */
export function connectPage(): PageHost | null {
  const connection = desktopHostConnection
  swallowBrowserShortcuts(connection?.developerTools ?? false)
  keepContextMenuToFields()
  if (!connection) return null

  const socket = connectSocket(connection.address)
  turnLinksIntoRequests((url) => socket.note(HOST_CHANNELS.openRequest, url))
  reportAttention(socket)
  reportMoves(socket)
  reportColour(socket)
  return {
    ...socket,
    pathOfFile: filePathLookup(socket),
    setZoom(factor) {
      document.documentElement.style.zoom = factor === 1 ? '' : String(factor)
    },
  }
}

function reportAttention(socket: PageSocket) {
  const reportFocus = () => socket.note(HOST_CHANNELS.focus, document.hasFocus())
  addEventListener('focus', reportFocus)
  // The keyboard may have moved into a frame of this page, which a moment later counts as focus.
  addEventListener('blur', () => setTimeout(reportFocus))
  document.addEventListener('DOMContentLoaded', reportFocus)
  document.addEventListener('visibilitychange', () => socket.note(HOST_CHANNELS.bounds))
}

/** A page is not told that a person moved its window, so it has to look. */
function reportMoves(socket: PageSocket) {
  let last = [screenX, screenY]
  setInterval(() => {
    if (screenX === last[0] && screenY === last[1]) return
    last = [screenX, screenY]
    socket.note(HOST_CHANNELS.bounds)
  }, MOVE_CHECK_MS)
}

/** Pages change their theme with an attribute of the root element. */
function reportColour(socket: PageSocket) {
  const report = () => {
    const { backgroundColor } = getComputedStyle(document.body)
    socket.note(HOST_CHANNELS.colour, backgroundColor)
  }
  addEventListener('load', () => {
    report()
    new MutationObserver(report).observe(document.documentElement, { attributes: true })
  })
}

/** The browser tells a file's path only from outside the page, so the page holds it up for a moment. */
function filePathLookup(socket: PageSocket): PageHost['pathOfFile'] {
  let last: Promise<unknown> = Promise.resolve()
  async function lookUp(file: File) {
    Object.defineProperty(window, PICKED_FILE, { value: file, configurable: true })
    try {
      return String(await socket.request(HOST_CHANNELS.filePath))
    } finally {
      Reflect.deleteProperty(window, PICKED_FILE)
    }
  }
  return (file) => {
    const path = last.then(() => lookUp(file))
    last = path.catch(() => undefined)
    return path
  }
}
