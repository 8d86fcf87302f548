import type { HostClipboard, HostScreen, Rectangle } from '../host'
import type { Browser } from './browser'
import type { ProtocolSession } from './protocol'

export interface Desk {
  clipboard: HostClipboard
  screen: HostScreen
}

/** The browser knows every platform's clipboard and screens; a page that nobody sees asks it for them. */
export function createDesk(browser: Browser, origin: string): Desk {
  let page: Promise<ProtocolSession> | null = null

  function getPage(): Promise<ProtocolSession> {
    page ??= preparePage().catch((error: unknown) => {
      page = null
      throw error
    })
    return page
  }

  async function preparePage() {
    const session = await browser.openHiddenPage()
    session.onEnded(() => {
      page = null
    })
    // The clipboard opens to pages of the program only, so this one seems to be an empty one of them.
    session.on('Fetch.requestPaused', ({ requestId }) => {
      session.send('Fetch.fulfillRequest', { requestId, responseCode: 200 }).catch(() => {
        // The browser ended.
      })
    })
    await session.send('Fetch.enable')
    await session.send('Page.navigate', { url: origin })
    await session.send('Emulation.setFocusEmulationEnabled', { enabled: true })
    return session
  }

  async function evaluate(expression: string): Promise<unknown> {
    const session = await getPage()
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

  return {
    clipboard: {
      async writeText(text) {
        await evaluate(`navigator.clipboard.writeText(${JSON.stringify(text)})`)
      },
      readText: async () => String(await evaluate('navigator.clipboard.readText()')),
    },
    screen: {
      primaryWorkArea: async () =>
        (await evaluate(
          '({ x: screen.availLeft, y: screen.availTop, width: screen.availWidth, height: screen.availHeight })',
        )) as Rectangle,
    },
  }
}
