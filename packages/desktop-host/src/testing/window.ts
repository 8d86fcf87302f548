import type { HostWindow, WindowOptions, WindowSize } from '../host'
import { createListeners } from '../listeners'
import type { CallLog } from './calls'

/** A window without a screen. Its page, its person and its desktop are played by the test. */
export interface TestWindow extends HostWindow {
  readonly options: WindowOptions
  readonly isShown: boolean
  readonly title: string
  /** The page or PDF file that was loaded last; "document" for a document to be printed. */
  readonly location: string | null
  /** Messages to the page, in order. */
  readonly sent: [channel: string, ...payload: unknown[]][]
  /** What its page prints as; a failure when it is an error. */
  pdf: Uint8Array | Error
  /** Makes the next loads fail. */
  loadFailure: Error | null

  // The page
  /** Asks the program over the bridge, and returns what its handler does. */
  request(channel: string, ...args: unknown[]): Promise<unknown>
  note(channel: string, ...args: unknown[]): void
  paint(): void
  reload(): void
  getStuck(): void
  askToOpen(url: string): void

  // The person and the desktop
  /** Picks the file in the page. */
  giveFile(path: string): void
  press(key: string): void
  resize(size: WindowSize): void
  minimise(): void
  receiveFocus(): void
  loseFocus(): void
}

export interface TestPage {
  request(window: TestWindow, channel: string, args: unknown[]): Promise<unknown>
  note(window: TestWindow, channel: string, args: unknown[]): void
  copy(value: unknown[]): unknown[]
}

export function createTestWindow(
  id: number,
  options: WindowOptions,
  page: TestPage,
  log: CallLog,
): TestWindow {
  const firstFrame = createListeners<[]>()
  const loadStarted = createListeners<[]>()
  const loadFailed = createListeners<[reason: string]>()
  const begunAnew = createListeners<[]>()
  const resized = createListeners<[]>()
  const closed = createListeners<[]>()
  const openRequest = createListeners<[url: string]>()
  const focused = createListeners<[]>()
  const blurred = createListeners<[]>()
  const shortcuts = new Map<string, () => void>()
  const givenFiles = new Set<string>()
  const sent: TestWindow['sent'] = []
  const state = {
    isDestroyed: false,
    isMinimised: false,
    isFullScreen: false,
    isFocused: false,
    isShown: false,
    title: options.title ?? '',
    location: null as string | null,
    size: { width: options.width, height: options.height },
  }

  function load(location: string): Promise<void> {
    state.location = location
    loadStarted.emit()
    if (!window.loadFailure) return Promise.resolve()
    loadFailed.emit(window.loadFailure.message)
    return Promise.reject(window.loadFailure)
  }

  const window: TestWindow = {
    id,
    options,
    sent,
    pdf: new Uint8Array(),
    loadFailure: null,
    get isDestroyed() {
      return state.isDestroyed
    },
    get isMinimised() {
      return state.isMinimised
    },
    get isFullScreen() {
      return state.isFullScreen
    },
    get isFocused() {
      return state.isFocused
    },
    get isShown() {
      return state.isShown
    },
    get title() {
      return state.title
    },
    get location() {
      return state.location
    },

    loadPage: (path = '') => load(path),
    loadDocument: () => load('document'),
    documentTitle: async () => 'Document',
    showPdf(path) {
      state.location = path
      window.show()
    },
    send(channel, ...payload) {
      if (!state.isDestroyed && options.bridge !== false)
        sent.push([channel, ...page.copy(payload)])
    },
    printToPdf: () =>
      window.pdf instanceof Error ? Promise.reject(window.pdf) : Promise.resolve(window.pdf),
    show() {
      state.isShown = true
      log.record('window.show', id)
    },
    focus() {
      log.record('window.focus', id)
      window.receiveFocus()
    },
    restore() {
      state.isMinimised = false
    },
    async insertText(text) {
      log.record('window.insertText', id, text)
    },
    close() {
      if (state.isDestroyed) return
      state.isDestroyed = true
      state.isFocused = false
      closed.emit()
    },
    size: () => ({ ...state.size }),
    setSize: (size) => window.resize(size),
    setMinSize: (size) => log.record('window.setMinSize', id, size),
    setTitle(title) {
      state.title = title
    },

    onFirstFrame: firstFrame.add,
    onLoadStarted: loadStarted.add,
    onLoadFailed: loadFailed.add,
    onBegunAnew: begunAnew.add,
    onResized: resized.add,
    onClosed: closed.add,
    onOpenRequest: openRequest.add,
    onFocused: focused.add,
    onBlurred: blurred.add,
    onShortcut(keys, listener) {
      for (const key of keys) shortcuts.set(key, listener)
      return () => {
        for (const key of keys) shortcuts.delete(key)
      }
    },

    request: (channel, ...args) => page.request(window, channel, args),
    note: (channel, ...args) => page.note(window, channel, args),
    paint: firstFrame.emit,
    reload: loadStarted.emit,
    getStuck() {
      begunAnew.emit()
      loadStarted.emit()
    },
    askToOpen: openRequest.emit,

    wasGivenFile: (path) => givenFiles.has(path),
    giveFile: (path) => void givenFiles.add(path),
    press: (key) => shortcuts.get(key)?.(),
    resize(size) {
      state.size = { ...size }
      resized.emit()
    },
    minimise() {
      state.isMinimised = true
    },
    receiveFocus() {
      state.isFocused = true
      focused.emit()
    },
    loseFocus() {
      state.isFocused = false
      blurred.emit()
    },
  }
  return window
}
