import { randomUUID } from 'node:crypto'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { WindowSize } from '../host'
import { findBrowser } from './executable'
import { browserFlags } from './flags'
import { findFrame, type WindowFrame } from './frame'
import { findSocket, handOver, startBrowserProcess, type BrowserProcess } from './process'
import { withPatience } from '../patience'
import { createPageTheme, type PageTheme } from './pageTheme'
import { isNewProfile, makePassingProfile, prepareProfile } from './profile'
import type { ProtocolConnection, ProtocolEvent, ProtocolSession } from './protocol'
import { openSilentPort, type SilentPort } from './silentPort'

export interface BrowserOptions {
  /** Groups the program's windows on the desktop. */
  windowClass: string
  profileDirectory: () => string
  productName: string
  /** Where the program's own pages seem to come from. */
  origin: string
  /** Of the program's main window. */
  mainKind: string
  /** No browser can be started: none is installed, or the display is not there or has gone. */
  onLost: (cause: unknown) => void
  /** Whether a person may look into the pages. */
  developerTools: boolean
  dialogIcon?: string
  executable?: string
  extraArguments?: readonly string[]
}

/** A new window; its page is held back until it is released. */
export interface OpenedWindow {
  targetId: string
  frame: WindowFrame
  page: ProtocolSession
  protocol: ProtocolConnection
}

export interface Browser {
  readonly pageTheme: PageTheme
  readonly dialogIcon?: string
  processId(): Promise<number>
  /**
   * The window is empty and waits for its first document. The browser remembers a place on the screen
   * for each kind of window.
   */
  openWindow(kind: string, size: WindowSize): Promise<OpenedWindow>
  /** Opens a window while no other opens, so that `hide` can tell which one it is. */
  openUnseen(kind: string, hide: HideWindow): Promise<OpenedWindow>
  /**
   * Starts the browser with a window that the next opening of this kind gets. It has the size that its
   * kind had last, or the given one when there was none.
   */
  openAhead(kind: string, firstSize: WindowSize): void
  /**
   * A page that nobody sees. The browser makes one only after it has opened a window. One that is led to the program's
   * own origin next needs no second process for that.
   */
  openHiddenPage(next?: 'own origin'): Promise<ProtocolSession>
  /** The empty page of a browser that shows nothing and has a profile of its own. Both go when it is closed. */
  startHeadless(): Promise<{ page: ProtocolSession; close(): Promise<void> }>
  /** Whether it runs already. Waits for a window that is just being opened. */
  isThere(): Promise<boolean>
  close(): Promise<void>
}

/** Hides the window that the process opens meanwhile. */
type HideWindow = (
  processId: number,
  openWindow: () => Promise<OpenedWindow>,
) => Promise<OpenedWindow>

/** Only a person can change that. */
export class NoBrowserError extends Error {}

const OPEN_MS = 15_000
const RESTART_STEP_MS = 1_000
/** A browser that ran this long does not crash whenever it starts. */
const STEADY_MS = 30_000

/**
 * One browser process draws all windows. It outlives the last of them, and is started again when it
 * crashed.
 */
export function createBrowser(options: BrowserOptions): Browser {
  /** New windows by the secret end of their address, which other pages cannot guess. */
  const openings = new Map<string, (window: OpenedWindow) => void>()
  let silentPort: Promise<SilentPort> | null = null
  const pageTheme = createPageTheme(() => join(options.profileDirectory(), 'page-theme'))
  let running: Promise<BrowserProcess> | null = null
  let restart: NodeJS.Timeout | undefined
  let crashesInARow = 0
  let isClosing = false
  /** What runs. Its file may have gone since, and it opens windows all the same. */
  let program = ''
  /** Where it hears of windows to open. */
  let socket: string | null = null
  let ahead: { kind: string; window: Promise<OpenedWindow> } | null = null
  const opening = new Set<Promise<unknown>>()
  let unseen: Promise<unknown> = Promise.resolve()

  function executable(): string {
    const path = options.executable || findBrowser()
    if (path) return path
    throw new NoBrowserError('No browser of the Chromium family was found.')
  }

  const flagsFor = (profile: string) => [
    ...browserFlags(options.windowClass, profile),
    ...(options.extraArguments ?? []),
  ]
  const flags = () => flagsFor(options.profileDirectory())

  function start(): Promise<BrowserProcess> {
    if (running) return running
    const started = launch()
    running = started
    const forget = () => {
      if (running === started) running = null
    }
    started.then(
      ({ protocol }) => {
        const startedAt = performance.now()
        protocol.browser.onEnded(() => {
          forget()
          if (!isClosing) startAgain(performance.now() - startedAt)
        })
      },
      (cause) => {
        forget()
        if (isClosing) return
        isClosing = true
        options.onLost(cause)
      },
    )
    return started
  }

  function startAgain(ranForMs: number) {
    crashesInARow = ranForMs < STEADY_MS ? crashesInARow + 1 : 0
    const wait = Math.min(crashesInARow * RESTART_STEP_MS, STEADY_MS)
    clearTimeout(restart)
    restart = setTimeout(() => void start(), wait)
  }

  async function launch(): Promise<BrowserProcess> {
    if (isClosing) throw new Error('The program ends, and its windows with it.')
    prepareProfile(options.profileDirectory(), new URL(options.origin).hostname)
    const isDark = pageTheme.current() === 'dark'
    // Started with a window, the browser would end with its last one.
    const allFlags = [...flags(), '--no-startup-window']
    program = executable()
    const started = await startBrowserProcess(program, allFlags, { isDark, greet: takePages })
    socket = findSocket(options.profileDirectory())
    return started
  }

  /** From now on each new page comes here first, and waits. */
  function takePages(protocol: ProtocolConnection) {
    protocol.browser.on('Target.attachedToTarget', (page) => void receivePage(protocol, page))
    return protocol.browser.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'page' }],
    })
  }

  /** Windows that nobody here asked for come from a page or from the browser; none of them stays. */
  async function receivePage(
    protocol: ProtocolConnection,
    { sessionId, targetInfo }: ProtocolEvent<'Target.attachedToTarget'>,
  ) {
    const { type, targetId, url } = targetInfo
    if (type !== 'page') return
    const { browser } = protocol
    const page = protocol.session(sessionId)
    const opened = openings.get(url.slice(url.lastIndexOf('#') + 1))
    try {
      if (opened) {
        opened({ targetId, frame: findFrame(browser, targetId), page, protocol })
      } else if (options.developerTools && url.startsWith('devtools:')) {
        await page.send('Runtime.runIfWaitingForDebugger')
      } else {
        await browser.send('Target.closeTarget', { targetId })
      }
    } catch {
      // The page closed by itself in the meantime.
    }
  }

  /**
   * The main window waits on the host of its pages, which saves it a process. The others have an address without
   * dots, for which the browser knows places at once and not only after a restart.
   */
  const waitingHost = (kind: string) =>
    kind === options.mainKind ? options.origin : 'http://localhost'

  async function waitingPort(): Promise<number> {
    silentPort ??= openSilentPort()
    return (await silentPort).number
  }

  async function open(
    kind: string,
    size: WindowSize | null,
    host = waitingHost(kind),
  ): Promise<OpenedWindow> {
    // The browser takes longer to start than anything else, so it comes first.
    const started = start()
    const id = randomUUID()
    const opened = new Promise<OpenedWindow>((resolve) => openings.set(id, resolve))
    // While its first page is awaited, the window shows this address in its title bar.
    const path = `${encodeURIComponent(options.productName)}/${kind}`
    const app = `--app=${host}:${await waitingPort()}/${path}#${id}`
    const sizeFlag = size ? [`--window-size=${size.width},${size.height}`] : []
    let stopWatching = () => {}
    try {
      const { protocol } = await started
      const failed = new Promise<never>((_resolve, reject) => {
        stopWatching = protocol.browser.onEnded(() => reject(new Error('The browser ended.')))
        const launch = { executable: program, flags: [...flags(), app, ...sizeFlag] }
        handOver(socket, launch, protocol).catch(reject)
      })
      const ask = () => protocol.browser.send('Browser.getVersion')
      const window = Promise.race([opened, failed])
      return await withPatience(window, OPEN_MS, ask, 'The browser opened no window.')
    } finally {
      openings.delete(id)
      stopWatching()
    }
  }

  async function openSeen(kind: string, size: WindowSize | null): Promise<OpenedWindow> {
    await unseen
    const window = open(kind, size)
    const stands = window.then(({ frame }) => frame.bounds()).catch(() => null)
    opening.add(stands)
    void stands.then(() => opening.delete(stands))
    return window
  }

  async function openHidden(kind: string, hide: HideWindow): Promise<OpenedWindow> {
    while (opening.size > 0) await Promise.all(opening)
    let window: Promise<OpenedWindow> | undefined
    try {
      // Its place does not matter.
      return await hide(await processId(), () => (window = open(kind, null, options.origin)))
    } catch (error) {
      // It would stand on the screen, empty.
      window
        ?.then(({ protocol, targetId }) =>
          protocol.browser.send('Target.closeTarget', { targetId }),
        )
        .catch(() => undefined)
      throw error
    }
  }

  async function processId(): Promise<number> {
    const { protocol } = await start()
    const { processInfo } = await protocol.browser.send('SystemInfo.getProcessInfo')
    return processInfo.find(({ type }) => type === 'browser')?.id ?? 0
  }

  return {
    pageTheme,
    dialogIcon: options.dialogIcon,
    processId,
    openUnseen(kind, hide) {
      const window = unseen.then(() => openHidden(kind, hide))
      unseen = window.catch(() => null)
      return window
    },
    openWindow(kind, size) {
      if (ahead?.kind !== kind) return openSeen(kind, size)
      const { window } = ahead
      ahead = null
      return window
    },
    openAhead(kind, firstSize) {
      const window = openSeen(kind, isNewProfile(options.profileDirectory()) ? firstSize : null)
      window.catch(() => {
        // Whoever gets the window hears of it.
      })
      ahead = { kind, window }
    },
    async openHiddenPage(next) {
      const { protocol } = await start()
      // What opens now may be the first window, say of an overlay that wants to know the screen.
      await Promise.all([unseen, ...opening])
      const { targetId } = await protocol.browser.send('Target.createTarget', {
        url: next ? `${options.origin}:${await waitingPort()}` : 'about:blank',
        hidden: true,
      })
      const { sessionId } = await protocol.browser.send('Target.attachToTarget', {
        targetId,
        flatten: true,
      })
      return protocol.session(sessionId)
    },
    async startHeadless() {
      const profile = await makePassingProfile(options.profileDirectory())
      // Any other window has an address bar, and the browser loads pages of its own for that: half of its work.
      const ownFlags = [...flagsFor(profile), '--headless', '--app=data:,']
      const { protocol, close } = await startBrowserProcess(executable(), ownFlags)
      const { sessionId } = await protocol.browser.send('Target.attachToTarget', {
        targetId: await findPage(protocol.browser),
        flatten: true,
      })
      return {
        page: protocol.session(sessionId),
        async close() {
          await close()
          await rm(profile, { recursive: true, force: true, maxRetries: 5 })
        },
      }
    },
    async isThere() {
      await Promise.all(opening)
      return running !== null
    },
    async close() {
      isClosing = true
      clearTimeout(restart)
      const browser = await running?.catch(() => null)
      await browser?.close()
      ;(await silentPort)?.close()
    },
  }
}

/** The one page that the browser opens when it starts, maybe in a moment. */
function findPage(browser: ProtocolSession): Promise<string> {
  return new Promise((resolve, reject) => {
    browser.onEnded(() => reject(new Error('The browser ended.')))
    browser.on('Target.targetCreated', ({ targetInfo }) => resolve(targetInfo.targetId))
    browser
      .send('Target.setDiscoverTargets', { discover: true, filter: [{ type: 'page' }] })
      .catch(reject)
  })
}
