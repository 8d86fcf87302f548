import type { HostOverlay, HostWindow, OverlayOptions, Rectangle } from '../host'
import { createListeners } from '../listeners'
import type { PointerEvent, Surface, Surfaces } from '../surfaces'
import type { OpenedWindow } from './browser'
import { centreOf, keepInside, nearestWorkArea } from './placement'
import { ProgramWindow, type ProgramWindowDeps } from './programWindow'
import type { ProtocolSession } from './protocol'

/** Painting costs more when the window is larger while its page begins. */
const UNSEEN_SIZE = { width: 400, height: 200 }
/** A page that paints nothing for this long is at rest. Slow animations paint six times a second. */
const REST_MS = 250
/** The browser hears of a new screen later than the display, and so do the desktop's panels. */
const SCREENS_SETTLED_MS = 1000
const NOWHERE = { taken: () => [], lastOf: () => undefined }
const LEFT = { button: 'left', clickCount: 1 } as const

/** A window that nobody sees. Its page paints all the same. */
export class UnseenWindow extends ProgramWindow {
  private readonly pages = createListeners<[page: ProtocolSession]>()

  constructor(
    id: number,
    deps: ProgramWindowDeps,
    surfaces: Promise<Surfaces>,
    channels: readonly string[],
  ) {
    const openWindow = async () => {
      const { keepUnseen } = await surfaces
      return deps.browser.openUnseen('overlay', keepUnseen)
    }
    const browser = { ...deps.browser, openWindow }
    const link = (window: HostWindow) => deps.bridge.link(window, channels)
    const bridge = { ...deps.bridge, link }
    super(id, UNSEEN_SIZE, { ...deps, browser, bridge, neighbourhood: NOWHERE })
  }

  /** Also hears of the page that comes after a crash. */
  onPage = this.pages.add

  onLost = (listener: () => void) =>
    this.onClosed(() => {
      if (!this.isClosing) listener()
    })

  /** Nobody could press that button here. Whoever needs the overlay again makes another one. */
  protected override giveUp(page: ProtocolSession) {
    page.send('Page.close').catch(ignoreEnd)
  }

  protected override async prepare(window: OpenedWindow) {
    await super.prepare(window)
    this.pages.emit(window.page)
  }
}

/**
 * The browser's own windows always have a frame and a ground. So the page of an overlay lives in a window that
 * nobody sees, and its picture is shown on a surface of the desktop.
 */
export function createOverlay(
  window: UnseenWindow,
  surfaces: Promise<Surfaces>,
  { width, height, takesPointer = false }: OverlayOptions,
): HostOverlay {
  const moved = createListeners<[bounds: Rectangle]>()
  let bounds: Rectangle = { x: 0, y: 0, width, height }
  let isShown = false
  let page: ProtocolSession | null = null
  let scale = 1
  /** Where on the picture a person holds it. */
  let grip: { x: number; y: number } | null = null
  let pointerEvents = Promise.resolve()

  const surface = surfaces.then(({ open }) => open(takesPointer ? queuePointerEvent : undefined))
  surface.catch((error: unknown) =>
    console.warn('[desktop-host] nothing can be shown above other programs:', error),
  )
  const onSurface = (run: (surface: Surface) => unknown) => {
    surface.then(run).catch(ignoreEnd)
  }

  window.onPage((opened) => {
    page = opened
    let lastPicture = ''
    let resting: NodeJS.Timeout | undefined
    opened.on('Page.screencastFrame', ({ data, sessionId }) => {
      opened.send('Page.screencastFrameAck', { sessionId }).catch(ignoreEnd)
      if (data === lastPicture) return
      lastPicture = data
      onSurface(async ({ draw }) => {
        // Loaded by now only if there was an overlay before: the first window does not wait for it.
        const { PNG } = await import('pngjs')
        await draw(PNG.sync.read(Buffer.from(data, 'base64')))
      })
      // While this process is busy, the browser leaves pictures out: the last one, too.
      clearTimeout(resting)
      resting = setTimeout(() => restartScreencast().catch(ignoreEnd), REST_MS)
    })
    // What a page paints first, a screencast that is older than the page may miss.
    opened.on('Page.lifecycleEvent', ({ name }) => {
      if (name === 'firstPaint') restartScreencast().catch(ignoreEnd)
    })
    const color = { r: 0, g: 0, b: 0, a: 0 }
    opened.send('Emulation.setDefaultBackgroundColorOverride', { color }).catch(ignoreEnd)
    paint().catch(ignoreEnd)
  })
  const following = surfaces.then(({ onScreensChanged }) =>
    onScreensChanged(() => setTimeout(() => bringBack().catch(ignoreEnd), SCREENS_SETTLED_MS)),
  )
  following.catch(ignoreEnd)
  window.onClosed(() => {
    isShown = false
    onSurface(({ close }) => close())
    following.then((stop) => stop()).catch(ignoreEnd)
  })

  /** The screen that it stood on may be gone. */
  async function bringBack() {
    if (!page) return
    const { screenInfos } = await page.send('Emulation.getScreenInfos')
    const area = nearestWorkArea(screenInfos, centreOf(bounds))
    bounds = { ...bounds, ...keepInside(bounds, bounds, area) }
    placeSurface()
  }

  const evaluate = async (expression: string): Promise<unknown> =>
    (await page?.send('Runtime.evaluate', { expression }))?.result.value

  async function paint() {
    await page?.send('Emulation.setDeviceMetricsOverride', {
      width: bounds.width,
      height: bounds.height,
      deviceScaleFactor: 0,
      mobile: false,
    })
    scale = Number(await evaluate('devicePixelRatio')) || 1
    placeSurface()
    await restartScreencast()
  }

  /** A running screencast may miss a change; a new one begins with a picture of the page as it is. */
  async function restartScreencast() {
    await page?.send('Page.stopScreencast')
    await page?.send('Page.startScreencast', { format: 'png' })
  }

  function placeSurface() {
    const scaled = (length: number) => Math.round(length * scale)
    const place = {
      x: scaled(bounds.x),
      y: scaled(bounds.y),
      width: scaled(bounds.width),
      height: scaled(bounds.height),
    }
    onSurface((shown) => shown.place(place))
  }

  function queuePointerEvent(event: PointerEvent) {
    pointerEvents = pointerEvents.then(() => handOnPointer(event)).catch(ignoreEnd)
  }

  async function handOnPointer({ kind, x, y, screenX, screenY }: PointerEvent) {
    const at = { x: x / scale, y: y / scale }
    if (kind === 'moved' && grip) {
      const left = Math.round(screenX / scale - grip.x)
      const top = Math.round(screenY / scale - grip.y)
      bounds = { ...bounds, x: left, y: top }
      placeSurface()
    } else if (kind === 'moved') {
      await page?.send('Input.dispatchMouseEvent', { type: 'mouseMoved', ...at })
    } else if (kind === 'left') {
      await page?.send('Input.dispatchMouseEvent', { type: 'mouseMoved', x: -1, y: -1 })
    } else if (kind === 'pressed') {
      if (await evaluate(isHandle(at))) grip = at
      await page?.send('Input.dispatchMouseEvent', { type: 'mousePressed', ...at, ...LEFT })
    } else {
      const wasHeld = grip !== null
      grip = null
      await page?.send('Input.dispatchMouseEvent', { type: 'mouseReleased', ...at, ...LEFT })
      if (wasHeld) moved.emit(bounds)
    }
  }

  return {
    get isDestroyed() {
      return window.isDestroyed
    },
    get isShown() {
      return isShown
    },
    isSupported: () =>
      surface.then(
        () => true,
        () => false,
      ),
    loadPage: (path) => window.loadPage(path),
    send: (channel, ...payload) => window.send(channel, ...payload),
    bounds: () => bounds,
    setBounds(next) {
      const isResized = next.width !== bounds.width || next.height !== bounds.height
      bounds = next
      placeSurface()
      if (isResized) paint().catch(ignoreEnd)
    },
    show() {
      if (window.isDestroyed) return
      isShown = true
      onSurface((shown) => shown.show())
    },
    hide() {
      isShown = false
      onSurface((shown) => shown.hide())
    },
    close: () => window.close(),
    onMoved: moved.add,
    // Where nothing can be shown, the next one would be lost at once, too.
    onLost: (listener) => window.onLost(() => void surface.then(listener, ignoreEnd)),
  }
}

const isHandle = ({ x, y }: { x: number; y: number }) =>
  `getComputedStyle(document.elementFromPoint(${x}, ${y})).getPropertyValue('app-region') === 'drag'`

const ignoreEnd = () => {
  // The page can close at any moment, and the display with it.
}
