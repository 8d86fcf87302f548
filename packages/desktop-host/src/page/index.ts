/** The page's half of the bridge, for the script that a program runs before its pages. */
import { HOST_CHANNELS } from '../wire'
import { turnLinksIntoRequests } from './links'
import { connectPort, type PagePort } from './port'
import { keepContextMenuToFields, swallowBrowserShortcuts } from './shortcuts'

/** Given by the host: whether the browser's shortcuts for its developer tools keep working. */
declare const desktopHostDeveloperTools: boolean

export interface PageHost extends Omit<PagePort, 'holdFile'> {
  /** Fails for a file that was made in memory. */
  pathOfFile(file: File): Promise<string>
  /** 1 is the page's own size. */
  setZoom(factor: number): void
}

const MOVE_CHECK_MS = 500

/** Call it once, first thing. Returns null in frames inside the page, which must not reach the program. */
export function connectPage(): PageHost | null {
  const port = connectPort()
  swallowBrowserShortcuts(port !== null && desktopHostDeveloperTools)
  keepContextMenuToFields()
  if (!port) return null

  turnLinksIntoRequests((url) => port.note(HOST_CHANNELS.openRequest, url))
  reportAttention(port)
  reportMoves(port)
  reportColour(port)
  return {
    ...port,
    pathOfFile: filePathLookup(port),
    setZoom(factor) {
      document.documentElement.style.zoom = factor === 1 ? '' : String(factor)
    },
  }
}

function reportAttention(port: PagePort) {
  const reportFocus = () => port.note(HOST_CHANNELS.focus, document.hasFocus())
  addEventListener('focus', reportFocus)
  // The keyboard may have moved into a frame of this page, which a moment later counts as focus.
  addEventListener('blur', () => setTimeout(reportFocus))
  document.addEventListener('DOMContentLoaded', reportFocus)
  document.addEventListener('visibilitychange', () => port.note(HOST_CHANNELS.bounds))
}

/** A page is not told that a person moved its window, so it has to look, as long as the window can be seen. */
function reportMoves(port: PagePort) {
  let last = [screenX, screenY]
  let timer: ReturnType<typeof setInterval> | undefined
  const look = () => {
    if (screenX === last[0] && screenY === last[1]) return
    last = [screenX, screenY]
    port.note(HOST_CHANNELS.bounds)
  }
  const follow = () => {
    clearInterval(timer)
    if (!document.hidden) timer = setInterval(look, MOVE_CHECK_MS)
  }
  follow()
  document.addEventListener('visibilitychange', follow)
}

/** Pages change their theme with an attribute of the root element. */
function reportColour(port: PagePort) {
  const report = () => {
    const { backgroundColor } = getComputedStyle(document.body)
    port.note(HOST_CHANNELS.colour, backgroundColor)
  }
  addEventListener('load', () => {
    report()
    new MutationObserver(report).observe(document.documentElement, { attributes: true })
  })
}

const filePathLookup =
  (port: PagePort): PageHost['pathOfFile'] =>
  async (file) =>
    String(await port.request(HOST_CHANNELS.filePath, port.holdFile(file)))
