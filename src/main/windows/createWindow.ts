import type { HostLinks, HostWindow, HostWindows, WindowOptions } from '@loomwell/desktop-host'
import type { WindowBootstrap, WindowRole } from '@shared/bridge'
import { mainWindowMinSize } from '@shared/mainWindowSizes'
import { isUnstableRelease, releaseIdentity } from '@shared/releaseIdentity'
import type { Clock } from '@shared/time/clock'
import { DOCUMENT_WINDOW_MIN_SIZE } from '../windowState'
import { openLinksOutside } from './links'
import { sendToWindow } from './messages'
import type { Readiness } from './readiness'
import type { WindowRoles } from './roles'

/** A page that never says it is ready is shown all the same, this long after its first frame. */
const REVEAL_ANYWAY_MS = 1500

const title = isUnstableRelease ? releaseIdentity.productName : undefined

const KINDS: Record<
  WindowRole,
  Pick<WindowOptions, 'minWidth' | 'minHeight' | 'title' | 'titleBar'>
> = {
  main: {
    minWidth: mainWindowMinSize.width,
    minHeight: mainWindowMinSize.height,
    titleBar: 'hidden',
    title,
  },
  document: {
    minWidth: DOCUMENT_WINDOW_MIN_SIZE.width,
    minHeight: DOCUMENT_WINDOW_MIN_SIZE.height,
    titleBar: 'hidden',
    title,
  },
  chat: { minWidth: 380, minHeight: 320, titleBar: 'standard', title: 'Chat' },
}

export interface CreateWindowDeps {
  windows: HostWindows
  links: HostLinks
  clock: Clock
  roles: WindowRoles
  readiness: Readiness
}

/** Makes a window of the program, hidden until its page is ready. Its page is loaded separately. */
export type CreateWindow = (
  bootstrap: WindowBootstrap,
  bounds: Pick<WindowOptions, 'width' | 'height' | 'x' | 'y'>,
) => HostWindow

export const createWindowFactory =
  ({ windows, links, clock, roles, readiness }: CreateWindowDeps): CreateWindow =>
  (bootstrap, bounds) => {
    const window = windows.create({ ...KINDS[bootstrap.role], ...bounds })
    roles.registerWindowRole(window, bootstrap)
    readiness.follow(window)
    revealWhenReady(window, readiness, clock)
    window.onBegunAnew(() =>
      readiness.whenReady(window, () => sendToWindow(window, 'window:begun-anew')),
    )
    openLinksOutside(window, bootstrap.role, links)
    return window
  }

function revealWhenReady(window: HostWindow, readiness: Readiness, clock: Clock) {
  let isShown = false
  let cancelTimer = () => {}
  const reveal = () => {
    cancelTimer()
    if (isShown || window.isDestroyed) return
    isShown = true
    window.show()
  }
  readiness.whenReady(window, reveal)
  window.onFirstFrame(() => {
    if (!isShown) cancelTimer = clock.after(REVEAL_ANYWAY_MS, reveal)
  })
  window.onClosed(() => cancelTimer())
}
