import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { Unsubscribe, WindowOptions } from '../host'
import type { Browser, OpenedWindow } from './browser'
import type { Point } from './placement'
import type { ProtocolConnection, ProtocolSession } from './protocol'
import { printPage } from './programWindow'
import { ChromiumWindow, navigate } from './window'

interface Stage {
  page: ProtocolSession
  close(): Promise<void>
}

const PRESSED = 'pressedShortcut'

/** Copying, selecting, finding, zooming and closing stay with the viewer. */
const VIEWER_KEYS = ['a', 'c', 'f', 'g', 'w', '+', '-', '=', '0']

/**
 * A window for a file of this machine, without any way to the program. Until it is shown, its page
 * lives in a browser without windows, where it can be laid out and printed unseen.
 */
export class FileWindow extends ChromiumWindow {
  private readonly shortcuts = new Map<string, () => void>()
  private stage: Promise<Stage> | null = null
  private url = 'about:blank'
  private title = ''

  constructor(
    id: number,
    options: WindowOptions,
    private readonly browser: Browser,
    neighbours: () => readonly Point[],
  ) {
    super(id, options, neighbours)
    this.title = options.title ?? ''
  }

  loadPage(): Promise<void> {
    return Promise.reject(new Error('A window without a bridge shows files only.'))
  }

  async loadFile(path: string) {
    this.url = pathToFileURL(path).href
    try {
      const page = (await this.opened)?.page ?? (await this.backstage()).page
      // Printed files are for the viewer of the window itself.
      if (this.opened || !path.endsWith('.pdf')) await navigate(page, this.url)
    } catch (error) {
      this.events.loadFailed.emit(error instanceof Error ? error.message : String(error))
      throw error
    }
  }

  async printToPdf() {
    const window = await this.opened
    return printPage(window?.page ?? (await this.backstage()).page)
  }

  private backstage(): Promise<Stage> {
    this.stage ??= openStage(this.browser, (title) => this.onTitle(title))
    return this.stage
  }

  override show() {
    if (this.opened || this.isDestroyed) return super.show()
    this.open(this.browser)
    this.setTitle(this.title)
    this.whenOpen(({ page }) => navigate(page, this.url))
    this.clearStage()
  }

  protected async prepare({ page, protocol }: OpenedWindow) {
    await this.takeKeys(page, protocol)
  }

  /** The viewer of printed files nests frames, and the keyboard may be in any of them. */
  private async takeKeys(session: ProtocolSession, protocol: ProtocolConnection) {
    session.on('Runtime.bindingCalled', ({ payload }) => this.shortcuts.get(payload)?.())
    session.on('Target.attachedToTarget', ({ sessionId }) => {
      const inner = protocol.session(sessionId)
      this.takeKeys(inner, protocol)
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
        source: keyScript([...this.shortcuts.keys()]),
      }),
      session.send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
      }),
    ])
  }

  send() {
    throw new Error('A window without a bridge hears nothing.')
  }

  /** The file's own title never replaces one that the program gave. */
  setTitle(title: string) {
    this.title = title
    this.whenOpen(({ page }) => page.send('Runtime.evaluate', { expression: titleScript(title) }))
  }

  protected override onTitle(title: string) {
    if (this.opened && this.title && title !== this.title) this.setTitle(this.title)
    super.onTitle(title)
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
    this.clearStage()
    super.end()
  }

  private clearStage() {
    this.stage
      ?.then((stage) => stage.close())
      .catch(() => {
        // It never stood.
      })
    this.stage = null
  }
}

async function openStage(browser: Browser, onTitle: (title: string) => void): Promise<Stage> {
  const profile = await mkdtemp(join(tmpdir(), 'page-'))
  const { protocol, close } = await browser.startHeadless(profile)
  const { targetId } = await protocol.browser.send('Target.createTarget', { url: 'about:blank' })
  const { sessionId } = await protocol.browser.send('Target.attachToTarget', {
    targetId,
    flatten: true,
  })
  const page = protocol.session(sessionId)
  protocol.browser.on('Target.targetInfoChanged', ({ targetInfo }) => {
    if (targetInfo.targetId === targetId) onTitle(targetInfo.title)
  })
  await Promise.all([
    protocol.browser.send('Target.setDiscoverTargets', { discover: true }),
    page.send('Page.enable'),
    page.send('Page.setLifecycleEventsEnabled', { enabled: true }),
  ])
  return {
    page,
    async close() {
      await close()
      await rm(profile, { recursive: true, force: true })
    },
  }
}

const titleScript = (title: string) => `document.title = ${JSON.stringify(title)}`

const keyScript = (taken: readonly string[]) => `addEventListener('keydown', (event) => {
  const key = event.key.toLowerCase()
  if (!event.ctrlKey && !event.metaKey) return
  if (${JSON.stringify(VIEWER_KEYS)}.includes(key)) return
  event.preventDefault()
  event.stopImmediatePropagation()
  if (${JSON.stringify(taken)}.includes(key)) ${PRESSED}(key)
}, true)`
