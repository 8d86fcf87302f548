import type {
  HostClipboard,
  HostNotification,
  HostNotifications,
  HostScreen,
  Rectangle,
} from '../host'
import type { Browser } from './browser'
import { createHiddenPage } from './hiddenPage'
import { nearestWorkArea, type Point } from './placement'
import type { ProtocolSession } from './protocol'

export interface BrowserServices {
  clipboard: HostClipboard
  screen: HostScreen
  /** In the browser's name, for systems where the program has no way of its own. */
  notifications: HostNotifications
}

const WORK_AREA =
  '({ x: screen.availLeft, y: screen.availTop, width: screen.availWidth, height: screen.availHeight })'

/** The browser knows every platform's clipboard and screens; a page that nobody sees asks it for them. */
export function createBrowserServices(
  browser: Browser,
  origin: string,
  /** In the pixels of the screen; fails where the desktop does not tell. */
  findPointer: () => Promise<Point>,
): BrowserServices {
  const clicks = new Map<number, (() => void) | undefined>()
  let lastNotification = 0

  const page = createHiddenPage(browser, prepare, 'own origin')
  async function prepare(session: ProtocolSession) {
    session.on('Runtime.bindingCalled', ({ payload }) => clicks.get(Number(payload))?.())
    // The clipboard opens to pages of the program only, so this one seems to be an empty one of them.
    session.on('Fetch.requestPaused', ({ requestId }) => {
      session.send('Fetch.fulfillRequest', { requestId, responseCode: 200 }).catch(() => {
        // The browser ended.
      })
    })
    // All at once: what is for the page itself is answered when it has its address.
    await Promise.all([
      session.send('Runtime.enable'),
      session.send('Runtime.addBinding', { name: 'clicked' }),
      session.send('Fetch.enable'),
      session.send('Page.navigate', { url: origin }),
      session.send('Emulation.setFocusEmulationEnabled', { enabled: true }),
    ])
  }

  async function evaluate(expression: string): Promise<unknown> {
    const session = await page.get()
    const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
      expression,
      awaitPromise: true,
      returnByValue: true,
      userGesture: true,
    })
    if (exceptionDetails) {
      throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    }
    return result.value
  }

  function show({ title, onClick, onFailed, ...options }: HostNotification): () => void {
    const id = ++lastNotification
    clicks.set(id, onClick)
    const notification = `${JSON.stringify(title)}, ${JSON.stringify({ ...options, tag: id })}`
    const shown = evaluate(`(() => {
      const shown = new Notification(${notification})
      shown.onclick = () => clicked('${id}')
      ;(globalThis.notifications ??= new Map()).set(${id}, shown)
    })()`)
    shown.catch((error) => {
      console.warn('[desktop-host] no notification was shown:', error)
      onFailed?.()
    })
    return () => {
      clicks.delete(id)
      evaluate(`notifications.get(${id})?.close(), notifications.delete(${id})`).catch(() => {
        // It was never shown.
      })
    }
  }

  async function workAreaNear(place: 'pointer' | Point): Promise<Rectangle> {
    const session = await page.get()
    const { screenInfos } = await session.send('Emulation.getScreenInfos')
    let point: Point | null = place === 'pointer' ? null : place
    if (!point) {
      const scale = Number(await evaluate('devicePixelRatio')) || 1
      const found = await findPointer().catch(() => ({ x: 0, y: 0 }))
      point = { x: found.x / scale, y: found.y / scale }
    }
    return nearestWorkArea(screenInfos, point)
  }

  return {
    notifications: { isSupported: true, show },
    clipboard: {
      async writeText(text) {
        await evaluate(`navigator.clipboard.writeText(${JSON.stringify(text)})`)
      },
      readText: async () => String(await evaluate('navigator.clipboard.readText()')),
    },
    screen: {
      primaryWorkArea: async () => (await evaluate(WORK_AREA)) as Rectangle,
      workAreaNear,
    },
  }
}
