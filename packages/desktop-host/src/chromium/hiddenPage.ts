import type { Browser } from './browser'
import type { ProtocolSession } from './protocol'

export interface HiddenPage {
  get(): Promise<ProtocolSession>
  /** Whoever needs it next gets another one. */
  close(): void
}

/** A page that nobody sees. It is made when it is first needed, and again after it has ended. */
export function createHiddenPage(
  browser: Browser,
  prepare: (page: ProtocolSession) => Promise<unknown>,
  next?: 'own origin',
): HiddenPage {
  let current: Promise<ProtocolSession> | null = null

  async function open() {
    const page = await browser.openHiddenPage(next)
    await prepare(page)
    return page
  }

  return {
    get() {
      if (current) return current
      const opened = open()
      const forget = () => {
        if (current === opened) current = null
      }
      opened.then((page) => {
        page.onEnded(forget)
        // It would stay, and answer nobody.
        page.on('Inspector.targetCrashed', () => end(page))
      }, forget)
      return (current = opened)
    },
    close() {
      current?.then(end, () => {
        // It has never been there.
      })
      current = null
    },
  }
}

function end(page: ProtocolSession) {
  page.send('Page.close').catch(() => {
    // It has ended by itself.
  })
}
