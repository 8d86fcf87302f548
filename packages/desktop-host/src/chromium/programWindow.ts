import type { Unsubscribe, WindowOptions } from '../host'
import { HOST_CHANNELS } from '../wire'
import type { PipeBridge } from './bridge'
import type { Browser, OpenedWindow } from './browser'
import type { PageLink } from './pageLink'
import type { Neighbourhood } from './placement'
import type { ProtocolConnection, ProtocolSession } from './protocol'
import { createRecovery, endWhenStuck } from './recovery'
import {
  ruleRequests,
  type Requester,
  type RequestRules,
  type WindowDocument,
  type WindowRules,
} from './requests'
import { readFramedPage, readHeldFile } from './strangers'
import { ChromiumWindow, followLocale, navigate } from './window'

export interface ProgramWindowDeps {
  browser: Browser
  bridge: PipeBridge
  rules: RequestRules
  developerTools: boolean
  neighbourhood: Neighbourhood
  refuseShownDrawings(): void
}

const NO_BRIDGE_ONLY = 'Only a window without a bridge does that.'

/** A window with a page of the program, which reaches the program over the bridge. */
export class ProgramWindow extends ChromiumWindow {
  private readonly link: PageLink
  private readonly givenFiles = new Set<string>()
  private readonly mayReload = createRecovery()
  private firstUrl = this.url

  constructor(
    id: number,
    options: WindowOptions,
    private readonly deps: ProgramWindowDeps,
  ) {
    super(id, options, deps.neighbourhood)
    this.link = deps.bridge.link(this)
    this.open(deps.browser)
    if (options.title) this.setTitle(options.title)
  }

  protected async prepare({ page, protocol, targetId }: OpenedWindow) {
    let hasPage = false
    const stopWaiting = page.on('Page.lifecycleEvent', ({ name, frameId }) => {
      if (name !== 'firstPaint' || frameId !== targetId || !hasPage) return
      stopWaiting()
      this.events.firstFrame.emit()
    })
    page.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
      if (frameId === targetId) this.url = url
    })
    page.on('Inspector.targetCrashed', () => this.recover(page))
    const document: WindowDocument = {
      frameId: targetId,
      isWaiting: () => !hasPage,
      isExpected: ({ href }) => href === this.url.replace(/#.*/, ''),
      onStarted: async () => {
        hasPage = true
        this.link.expectNextDocument()
        this.events.loadStarted.emit()
        await this.opened
      },
      onRefused: (url) => this.requestOpening(url),
    }
    void endWhenStuck(page, protocol.browser, () => this.beginAnew())
    const script = this.deps.rules.pages().bridgeScript
    const rules: WindowRules = {
      ...this.deps.rules,
      readFramedPage: (key) => readFramedPage(page, key),
      readHeldFile: (address) => readHeldFile(page, address),
      letterFrames: new Set(),
    }
    await Promise.all([
      page.send('Inspector.enable'),
      // First, so that the relay is there when the program's script asks for it.
      this.link.attach(page, targetId),
      this.guard(page, protocol, rules, wrapScript(script, this.deps.developerTools), document),
    ])
  }

  /** A page that has ended comes back by itself; one that crashes again at once is left as it is. */
  private recover(page: ProtocolSession) {
    // The browser has forgotten that with its page.
    if (this.isClosing) return this.close()
    if (!this.mayReload()) return this.giveUp(page)
    navigate(page, this.url).catch(() => {
      // Its window closed with it.
    })
  }

  /** The browser shows a button there that loads it again. */
  protected giveUp(_page: ProtocolSession) {}

  /** What was on screen may have kept the page busy for ever, so the next one is that which the window began with. */
  private beginAnew() {
    this.url = this.firstUrl
    this.deps.refuseShownDrawings()
    this.events.begunAnew.emit()
  }

  /** Frames and workers in processes of their own get the same rules, and no way to the program. */
  private async guard(
    session: ProtocolSession,
    protocol: ProtocolConnection,
    rules: WindowRules,
    source: string,
    requester: Requester,
  ) {
    session.on('Page.windowOpen', ({ url, userGesture }) => {
      if (userGesture) this.requestOpening(url)
    })
    session.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      const inner = protocol.session(sessionId)
      const guarded =
        targetInfo.type === 'iframe'
          ? this.guardFrame(inner, protocol, rules, targetInfo.targetId)
          : ruleRequests(inner, rules, requester === 'frame' ? 'frame' : 'worker')
      guarded
        .catch(() => {
          // Not every worker makes requests of its own.
        })
        .then(() => inner.send('Runtime.runIfWaitingForDebugger'))
        .catch(() => {
          // It ended before it began.
        })
    })
    await Promise.all([
      session.send('Page.addScriptToEvaluateOnNewDocument', { source }),
      session.send('Target.setAutoAttach', {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
      }),
      ruleRequests(session, rules, requester),
    ])
  }

  private async guardFrame(
    frame: ProtocolSession,
    protocol: ProtocolConnection,
    rules: WindowRules,
    frameId: string,
  ) {
    const script = wrapScript(this.deps.rules.pages().bridgeScript, false)
    const requester = rules.letterFrames.has(frameId) ? 'letter' : 'frame'
    await Promise.all([
      frame.send('Page.enable'),
      // No script of a letter writes dates.
      requester === 'frame' && followLocale(frame),
    ])
    await this.guard(frame, protocol, rules, script, requester)
  }

  /** The program's own addresses exist in its windows only. */
  private requestOpening(url: string) {
    const { origin, pages } = this.deps.rules
    const { framedPages = {}, pdfs = [] } = pages()
    const own = [`${origin}/`, ...Object.keys(framedPages)].concat(pdfs)
    if (URL.canParse(url) && !own.some((address) => new URL(url).href.startsWith(address))) {
      this.events.openRequest.emit(url)
    }
  }

  async loadPage(path = '') {
    this.url = this.firstUrl = new URL(path, `${this.deps.rules.origin}/`).href
    // Asked for while the window is still being prepared; its answer waits for that.
    const window = await this.made
    if (!window) return
    try {
      await navigate(window.page, this.url)
    } catch (error) {
      // Whoever closes a window early does not miss its page.
      if (this.isClosing) return
      this.events.loadFailed.emit(error instanceof Error ? error.message : String(error))
      throw error
    }
  }

  send(channel: string, ...payload: unknown[]) {
    if (!this.isDestroyed) this.link.send(channel, payload)
  }

  setTitle(title: string) {
    const expression = `document.title = ${JSON.stringify(title)}`
    this.whenOpen(({ page }) => page.send('Runtime.evaluate', { expression }))
  }

  loadDocument(): Promise<void> {
    return Promise.reject(new Error(NO_BRIDGE_ONLY))
  }
  documentTitle(): Promise<string> {
    return Promise.reject(new Error(NO_BRIDGE_ONLY))
  }
  printToPdf(): Promise<Uint8Array> {
    return Promise.reject(new Error(NO_BRIDGE_ONLY))
  }
  showPdf(): void {
    throw new Error(NO_BRIDGE_ONLY)
  }
  onShortcut(): Unsubscribe {
    throw new Error(NO_BRIDGE_ONLY)
  }

  /** What the page's half of the bridge reports about itself. */
  hear(channel: string, value: unknown) {
    if (channel === HOST_CHANNELS.bounds) this.readBounds()
    else if (channel === HOST_CHANNELS.openRequest) this.requestOpening(String(value))
    else if (channel === HOST_CHANNELS.focus) {
      const wasFocused = this.isFocused
      this.isFocused = value === true
      if (this.isFocused === wasFocused) return
      const { focused, blurred } = this.events
      ;(this.isFocused ? focused : blurred).emit()
    }
  }

  async pickedFilePath(heldFile: unknown): Promise<string> {
    const path = await this.link.pathOfFile(Number(heldFile))
    if (!path) throw new Error('This file does not lie on the disk.')
    this.givenFiles.add(path)
    return path
  }

  wasGivenFile(path: string) {
    return this.givenFiles.has(path)
  }

  protected override end() {
    this.link.close()
    super.end()
  }
}

const wrapScript = (script: string, developerTools: boolean) =>
  `((desktopHostDeveloperTools) => {'use strict';
${script}
})(${developerTools})`
