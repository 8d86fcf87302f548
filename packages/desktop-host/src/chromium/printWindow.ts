import { pathToFileURL } from 'node:url'
import type { Unsubscribe, WindowOptions } from '../host'
import type { Browser, OpenedWindow } from './browser'
import type { Neighbourhood } from './placement'
import type { ProtocolConnection, ProtocolSession } from './protocol'
import { fixedTitleScript, keyScript, PRESSED } from './printWindowScripts'
import { openPrintPage, type PrintPage } from './printPage'
import { ChromiumWindow, navigate } from './window'

/**
 * A window for a document that nobody vouches for, without any way to the program. The document is laid out
 * and printed unseen, in a browser without windows; the window then shows the PDF.
 */
export class PrintWindow extends ChromiumWindow {
  private readonly shortcuts = new Map<string, () => void>()
  private printPage: Promise<PrintPage> | null = null
  private title = ''

  constructor(
    id: number,
    options: WindowOptions,
    private readonly browser: Browser,
    neighbourhood: Neighbourhood,
  ) {
    super(id, options, neighbourhood)
    this.title = options.title ?? ''
  }

  loadPage(): Promise<void> {
    return Promise.reject(new Error('A window without a bridge shows documents only.'))
  }

  async loadDocument(html: string) {
    this.printPage ??= openPrintPage(this.browser)
    const page = await this.printPage
    await page.load(html)
  }

  async documentTitle(limitMs: number) {
    return (await this.loadedPage()).title(limitMs)
  }

  async printToPdf() {
    return (await this.loadedPage()).print()
  }

  private async loadedPage() {
    if (!this.printPage) throw new Error('There is no document to print.')
    return this.printPage
  }

  showPdf(path: string) {
    this.url = pathToFileURL(path).href
    this.show()
  }

  override show() {
    if (this.opened || this.isDestroyed) return super.show()
    this.open(this.browser)
    this.whenOpen(({ page }) => navigate(page, this.url))
    this.clearPage()
  }

  protected async prepare({ page, protocol, targetId }: OpenedWindow) {
    let hasFile = false
    page.on('Fetch.requestPaused', ({ requestId, request, frameId }) => {
      hasFile ||= request.url === this.url
      // The window's first address never gets an answer.
      if (!hasFile) return
      // A link in the file must not replace it.
      const isLink = frameId === targetId && request.url !== this.url
      const decided = isLink
        ? page.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
        : page.send('Fetch.continueRequest', { requestId })
      decided.catch(() => {
        // The window has closed.
      })
      if (isLink) this.events.openRequest.emit(request.url)
    })
    await Promise.all([
      page.send('Fetch.enable', { patterns: [{ resourceType: 'Document' }] }),
      this.takeOverFrames(page, protocol),
    ])
  }

  /** The viewer of printed files nests frames, and the keyboard may be in any of them. */
  private async takeOverFrames(session: ProtocolSession, protocol: ProtocolConnection) {
    session.on('Runtime.bindingCalled', ({ name, payload }) => {
      if (name === PRESSED) this.shortcuts.get(payload)?.()
    })
    session.on('Target.attachedToTarget', ({ sessionId }) => {
      const inner = protocol.session(sessionId)
      this.takeOverFrames(inner, protocol)
        .then(() => inner.send('Runtime.runIfWaitingForDebugger'))
        .catch(() => {
          // The frame ended before it began.
        })
    })
    await Promise.all([
      session.send('Page.enable'),
      session.send('Runtime.enable'),
      session.send('Runtime.addBinding', { name: PRESSED }),
      session.send('Page.addScriptToEvaluateOnNewDocument', {
        source: [
          keyScript([...this.shortcuts.keys()]),
          this.title && fixedTitleScript(this.title),
        ].join('\n'),
      }),
      session.send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
      }),
    ])
  }

  wasGivenFile() {
    return false
  }

  send() {
    // Messages to all windows come by here too; this one has no way to hear them.
  }

  setTitle(title: string) {
    this.title = title
    const expression = `document.title = ${JSON.stringify(title)}`
    this.whenOpen(({ page }) => page.send('Runtime.evaluate', { expression }))
  }

  onShortcut(keys: readonly string[], listener: () => void): Unsubscribe {
    for (const key of keys) this.shortcuts.set(key, listener)
    return () => {
      for (const key of keys) this.shortcuts.delete(key)
    }
  }

  override close() {
    if (this.opened) super.close()
    else this.end()
  }

  protected override end() {
    this.clearPage()
    super.end()
  }

  private clearPage() {
    this.printPage
      ?.then((page) => page.close())
      .catch(() => {
        // It never stood.
      })
    this.printPage = null
  }
}
