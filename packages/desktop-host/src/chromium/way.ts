import { setTimeout as sleep } from 'node:timers/promises'
import type { Browser } from './browser'
import type { ProtocolEvent, ProtocolSession } from './protocol'

/** How the browser gets to a server. */
export interface Way {
  /** Of the server or, if the port is another one than the server's, of a proxy. */
  address: string
  port: number
  /** By these the browser trusts the server. */
  certificates: string[]
}

const PATIENCE_MS = 10_000

/**
 * Follows the browser to a server. It knows the proxies of this network, and whom the administrators of this machine
 * trust. Null when it doesn't get there either, or doesn't trust what it finds. Fails while there is no browser.
 */
export async function findWay(browser: Browser, origin: string, path: string): Promise<Way | null> {
  if (!(await browser.isThere())) throw new Error('There is no browser yet.')
  const page = await browser.openHiddenPage()
  try {
    return await Promise.race([
      follow(page, origin, path),
      sleep(PATIENCE_MS, null, { ref: false }),
    ])
  } finally {
    page.send('Page.close').catch(() => {
      // The browser ended.
    })
  }
}

async function follow(page: ProtocolSession, origin: string, path: string): Promise<Way | null> {
  const answers: ProtocolEvent<'Network.responseReceived'>['response'][] = []
  page.on('Network.responseReceived', ({ response }) => answers.push(response))
  await Promise.all([
    page.send('Network.enable'),
    page.send('Emulation.setScriptExecutionDisabled', { value: true }),
  ])
  const { errorText } = await page.send('Page.navigate', { url: origin + path })
  const [answer] = answers
  if (errorText || answer?.securityState !== 'secure') {
    console.warn(`[desktop-host] the browser does not reach ${origin} either:`, errorText)
    return null
  }
  // None when the server has sent the browser elsewhere.
  const { tableNames } = await page.send('Network.getCertificate', { origin })
  const { remoteIPAddress, remotePort: port } = answer
  const address = remoteIPAddress?.replace(/[[\]]/g, '')
  const isKnown = address && port && tableNames.length > 0
  return isKnown ? { address, port, certificates: tableNames.map(asPem) } : null
}

const asPem = (certificate: string) =>
  `-----BEGIN CERTIFICATE-----\n${certificate}\n-----END CERTIFICATE-----`
