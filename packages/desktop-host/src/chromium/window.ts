import type { HostWindow, Rectangle, Unsubscribe, WindowOptions, WindowSize } from '../host'
import { createListeners } from '../listeners'
import type { Browser, OpenedWindow } from './browser'
import type { Bounds } from './frame'
import {
  centreOf,
  choosePlace,
  fit,
  isInside,
  keepInside,
  nearestWorkArea,
  roomForPages,
  TITLE_BAR_HEIGHT,
  type Neighbourhood,
  type Point,
} from './placement'
import type { ProtocolSession } from './protocol'
import { createRecovery } from './recovery'

/** The browser tells of many sizes while a person drags an edge. */
const SETTLED_MS = 150

/**
 * The part of the window's screen that windows may cover. The browser knows it without a page: there is none yet when
 * somebody keeps the window's first address from answering.
 */
export async function workAreaAround({ page, frame }: OpenedWindow): Promise<Rectangle> {
  const [{ screenInfos }, bounds] = await Promise.all([
    page.send('Emulation.getScreenInfos'),
    frame.bounds(),
  ])
  return nearestWorkArea(screenInfos, centreOf(rectangleOf(bounds)))
}

const rectangleOf = ({ left = 0, top = 0, width = 0, height = 0 }: Bounds): Rectangle => ({
  x: left,
  y: top,
  width,
  height,
})

/** A frame keeps to itself what has the focus in it. */
const TAKES_TEXT = `document.activeElement?.matches(':read-write, iframe') ?? false`

/** Windows are of the same kind when they may become equally small. */
export const kindOf = ({ width, height, minWidth = width, minHeight = height }: WindowOptions) =>
  `${minWidth}x${minHeight}`

const followingLocale = new Set<ProtocolSession>()

/**
 * Lets a page write dates and times as they are written where the person lives. By itself, the browser does so only in
 * languages that are installed with it: on Debian, everybody would read "3:00 PM". Pages of several windows can share a
 * process, which follows the locale only as long as the page that asked for it is there.
 */
export function followLocale(page: ProtocolSession): Promise<void> {
  followingLocale.add(page)
  page.onEnded(() => {
    followingLocale.delete(page)
    followingLocale.forEach(setLocale)
  })
  return setLocale(page)
}

async function setLocale(page: ProtocolSession) {
  const { LC_ALL, LC_TIME, LANG = '' } = process.env
  const [locale = ''] = (LC_ALL || LC_TIME || LANG).split(/[.@]/)
  if (!locale.includes('_')) return
  await page.send('Emulation.setLocaleOverride', { locale }).catch(() => {
    // The browser doesn't know this place, or another page of the process has asked before.
  })
}

/** What every window has, whatever it shows: a place on the screen, a size and an end. */
export abstract class ChromiumWindow implements HostWindow {
  isDestroyed = false
  isFocused = false
  /** What the browser has made, though its page may not be prepared yet. */
  protected made: Promise<OpenedWindow> | null = null
  /** Null until the window stands on the screen. */
  protected opened: Promise<OpenedWindow> | null = null
  /** What the window shows, to be found again after a crash. */
  protected url = 'about:blank'
  protected readonly events = {
    firstFrame: createListeners<[]>(),
    loadStarted: createListeners<[]>(),
    loadFailed: createListeners<[reason: string]>(),
    begunAnew: createListeners<[]>(),
    openRequest: createListeners<[url: string]>(),
    focused: createListeners<[]>(),
    blurred: createListeners<[]>(),
    resized: createListeners<[]>(),
    closed: createListeners<[]>(),
  }
  private bounds: Bounds
  /** The size that listeners know of. */
  private reported: WindowSize
  private minimum: WindowSize
  private settling: NodeJS.Timeout | undefined
  protected isClosing = false
  private readonly mayComeBack = createRecovery()

  constructor(
    readonly id: number,
    protected readonly options: WindowOptions,
    private readonly neighbourhood: Neighbourhood,
  ) {
    const { width, height, x, y, minWidth = 0, minHeight = 0 } = options
    this.bounds = { left: x, top: y === undefined ? y : y + TITLE_BAR_HEIGHT, width, height }
    this.reported = { width, height }
    this.minimum = { width: minWidth, height: minHeight }
  }

  abstract loadPage(path?: string): Promise<void>
  abstract loadDocument(html: string): Promise<void>
  abstract documentTitle(limitMs: number): Promise<string>
  abstract showPdf(path: string): void
  abstract send(channel: string, ...payload: unknown[]): void
  abstract wasGivenFile(path: string): boolean
  abstract printToPdf(): Promise<Uint8Array>
  abstract setTitle(title: string): void
  abstract onShortcut(keys: readonly string[], listener: () => void): Unsubscribe

  /** Prepares the page while it is held back, so that nothing of it runs unprepared. */
  protected abstract prepare(window: OpenedWindow): Promise<void>

  protected open(browser: Browser): void {
    const made = browser.openWindow(kindOf(this.options), this.size())
    const opened = made.then((window) => this.stand(browser, window))
    this.made = made
    this.opened = opened
    opened.catch(() => {
      const isBack = this.opened !== opened
      if (!isBack) this.comeBack(browser)
    })
  }

  /** Gives the window its place, and its page the word to go. */
  private async stand(browser: Browser, window: OpenedWindow): Promise<OpenedWindow> {
    const { page } = window
    page.onEnded((cause) => (cause === 'browser' ? this.comeBack(browser) : this.end()))
    page.on('Page.frameResized', () => this.readBounds())
    refuseDialogs(page)
    await Promise.all([
      page.send('Page.enable'),
      page.send('Page.setLifecycleEventsEnabled', { enabled: true }),
      followLocale(page),
      this.place(window),
      this.prepare(window),
      // Last, and at once: the page follows all that was said before.
      page.send('Runtime.runIfWaitingForDebugger'),
    ])
    return window
  }

  /** The browser crashed and took all windows along, which a person did not ask for. */
  private comeBack(browser: Browser) {
    if (this.isDestroyed) return
    if (this.isClosing || !this.mayComeBack()) return this.end()
    this.isFocused = false
    this.open(browser)
    this.whenOpen(({ page }) => navigate(page, this.url))
  }

  private async place(window: OpenedWindow) {
    const [room, { left = 0, top = 0 }] = await Promise.all([
      this.askRoom(window),
      window.frame.bounds(),
    ])
    const size = fit(this.size(), room)
    const { lastOf, taken } = this.neighbourhood
    const proposed = lastOf(kindOf(this.options)) ?? { x: left, y: top }
    const place = this.position ?? choosePlace(proposed, size, room, taken())
    this.bounds = { ...size, left: place.x, top: place.y }
    await window.frame.setBounds(this.bounds)
  }

  private async askRoom(window: OpenedWindow): Promise<Rectangle> {
    return roomForPages(await workAreaAround(window))
  }

  /** Where the window stands, once it does. */
  get position(): Point | null {
    const { left, top } = this.bounds
    return left === undefined || top === undefined ? null : { x: left, y: top }
  }

  /** Runs once the window stands; does nothing when it is gone by then. */
  protected whenOpen(run: (window: OpenedWindow) => unknown): void {
    this.opened?.then(run).catch(() => {
      // A window can close at any moment; nothing is left to be done to it.
    })
  }

  protected end(): void {
    if (this.isDestroyed) return
    this.isDestroyed = true
    this.isFocused = false
    clearTimeout(this.settling)
    this.events.closed.emit()
  }

  get isMinimised() {
    return this.bounds.windowState === 'minimized'
  }
  get isFullScreen() {
    return this.bounds.windowState === 'fullscreen'
  }

  show() {
    this.restore()
  }
  focus() {
    this.whenOpen(({ page }) => page.send('Page.bringToFront'))
  }
  restore() {
    this.whenOpen(async (window) => {
      const { frame } = window
      const { windowState } = await frame.bounds()
      if (windowState === 'minimized') await frame.setBounds({ windowState: 'normal' })
      // Some desktops leave a window where a screen was that is gone.
      const [area, bounds] = await Promise.all([workAreaAround(window), frame.bounds()])
      if (!isInside(centreOf(rectangleOf(bounds)), area)) this.resize(this.size(), 0)
    })
  }
  async insertText(text: string) {
    const window = await this.opened
    if (!window || this.isDestroyed) throw new Error('The window has closed.')
    const { result } = await window.page.send('Runtime.evaluate', { expression: TAKES_TEXT })
    // The browser would drop the text without a word.
    if (result.value !== true) throw new Error('No text field has the focus.')
    await window.page.send('Input.insertText', { text })
  }
  close() {
    this.isClosing = true
    this.whenOpen(({ page }) => page.send('Page.close'))
  }

  size(): WindowSize {
    const { width = 0, height = 0 } = this.bounds
    return { width, height }
  }
  setSize(size: WindowSize) {
    this.resize(this.atLeastMinimum(size), 1 / 2)
  }
  setMinSize({ width, height }: WindowSize) {
    this.minimum = { width, height }
  }

  onFirstFrame = (listener: () => void) => this.events.firstFrame.add(listener)
  onLoadStarted = (listener: () => void) => this.events.loadStarted.add(listener)
  onLoadFailed = (listener: (reason: string) => void) => this.events.loadFailed.add(listener)
  onBegunAnew = (listener: () => void) => this.events.begunAnew.add(listener)
  onOpenRequest = (listener: (url: string) => void) => this.events.openRequest.add(listener)
  onFocused = (listener: () => void) => this.events.focused.add(listener)
  onBlurred = (listener: () => void) => this.events.blurred.add(listener)
  onResized = (listener: () => void) => this.events.resized.add(listener)
  onClosed = (listener: () => void) => this.events.closed.add(listener)

  /** Follows what a person, the desktop or the program did to the window. */
  protected readBounds(): void {
    this.whenOpen(async ({ frame }) => {
      this.bounds = await frame.bounds()
      const { width, height } = this.size()
      if (width === this.reported.width && height === this.reported.height) return
      this.reported = { width, height }
      this.events.resized.emit()
      clearTimeout(this.settling)
      this.settling = setTimeout(() => this.keepMinimum(), SETTLED_MS)
    })
  }

  /** The browser knows no smallest size, so a window that was made too small grows back. */
  private keepMinimum() {
    const allowed = this.atLeastMinimum(this.size())
    const isTooSmall = allowed.width > this.size().width || allowed.height > this.size().height
    if (isTooSmall && this.bounds.windowState === 'normal') this.resize(allowed, 0)
  }

  /** Puts a share of what is added before the window's left and top edge, as far as the screen allows. */
  private resize(wish: WindowSize, share: number) {
    this.bounds = { ...this.bounds, ...wish }
    this.whenOpen(async (window) => {
      const [room, { left = 0, top = 0, ...before }] = await Promise.all([
        this.askRoom(window),
        window.frame.bounds(),
      ])
      const size = fit(wish, room)
      const { width = size.width, height = size.height } = before
      const wanted = {
        x: Math.round(left + (width - size.width) * share),
        y: Math.round(top + (height - size.height) * share),
      }
      const place = keepInside(wanted, size, room)
      await window.frame.setBounds({ ...size, left: place.x, top: place.y })
    })
  }

  private atLeastMinimum({ width, height }: WindowSize): WindowSize {
    return {
      width: Math.max(width, this.minimum.width),
      height: Math.max(height, this.minimum.height),
    }
  }
}

/**
 * Scripts of a page can ask for anything in the program's name, even those in a PDF. None of the program's own
 * questions come that way.
 */
function refuseDialogs(page: ProtocolSession) {
  page.on('Page.javascriptDialogOpening', ({ type }) => {
    // A page that is to close may do so.
    page.send('Page.handleJavaScriptDialog', { accept: type === 'beforeunload' }).catch(() => {
      // It closed with its page.
    })
  })
}

/** Navigates and waits until everything that the document names has loaded. */
export async function navigate(page: ProtocolSession, url: string): Promise<void> {
  const loaded = new Set<string>()
  let finish = () => {}
  const stopListening = page.on('Page.lifecycleEvent', ({ name, loaderId }) => {
    // A page that tries to leave while it loads never reports that it has loaded.
    if (name !== 'load' && name !== 'networkIdle') return
    loaded.add(loaderId)
    finish()
  })
  const stopWaiting = page.onEnded(() => finish())
  try {
    const { loaderId, errorText } = await page.send('Page.navigate', { url })
    if (errorText) throw new Error(errorText)
    if (!loaderId || loaded.has(loaderId)) return
    await new Promise<void>((resolve) => {
      finish = resolve
    })
  } finally {
    stopListening()
    stopWaiting()
  }
}
