import { withPatience } from '../patience'
import type { Browser } from './browser'
import type { ProtocolEvent, ProtocolSession } from './protocol'

/** How the browser gets to a server. */
export interface Way {
  /** Leads there where the network lets nobody out directly. */
  proxy: { host: string; port: number } | null
  /** By these the browser trusts the server. Without them, Node.js judges it. */
  certificates?: string[]
}

const PATIENCE_MS = 10_000

/**
 * Follows the browser to a server. It knows the proxies of this network, and whom the administrators of this machine
 * trust. Null when it doesn't trust what it finds. Fails when it finds nothing. Undefined while no browser runs: one is
 * started only for a server that has answered.
 */
export async function findWay(
  browser: Browser,
  address: string,
  hasAnswered: boolean,
): Promise<Way | null | undefined> {
  const isThere = await browser.isThere()
  if (!isThere && !hasAnswered) return undefined
  const { page, close } = isThere ? await openPage(browser) : await browser.startHeadless()
  const ask = () => page.send('Browser.getVersion')
  try {
    return await withPatience(follow(page, address), PATIENCE_MS, ask, 'It takes too long.')
  } finally {
    close().catch(() => {
      // The browser ended.
    })
  }
}

async function openPage(browser: Browser) {
  const page = await browser.openHiddenPage()
  return { page, close: () => page.send('Page.close') }
}

async function follow(page: ProtocolSession, address: string): Promise<Way | null> {
  const { origin, port: serverPort } = new URL(address)
  const answers: ProtocolEvent<'Network.responseReceived'>['response'][] = []
  page.on('Network.responseReceived', ({ response }) => answers.push(response))
  await Promise.all([
    page.send('Network.enable'),
    page.send('Emulation.setScriptExecutionDisabled', { value: true }),
  ])
  const { errorText = '' } = await page.send('Page.navigate', { url: address })
  if (errorText.includes('ERR_CERT')) return null
  // None when the server has sent the browser elsewhere.
  const { tableNames } = await page.send('Network.getCertificate', { origin })
  // The page may still have been loading something else.
  const answer = answers.find(({ url }) => url.startsWith(`${origin}/`))
  const { remoteIPAddress: host, remotePort: port, securityState } = answer ?? {}
  if (!host || !port || securityState !== 'secure' || tableNames.length === 0) {
    throw new Error(`The browser does not get there either. ${errorText}`)
  }
  const isServer = port === Number(serverPort || 443)
  return {
    proxy: isServer ? null : { host: host.replace(/[[\]]/g, ''), port },
    certificates: tableNames.map(asPem),
  }
}

const asPem = (certificate: string) =>
  `-----BEGIN CERTIFICATE-----\n${certificate}\n-----END CERTIFICATE-----`
