import { withPatience } from '../patience'
import type { Browser } from './browser'
import type { ProtocolEvent, ProtocolSession } from './protocol'

/** How the browser gets to a server. */
export interface Way {
  /** Leads there where the network lets nobody out directly. */
  proxy: { host: string; port: number } | null
  /** By these the browser trusts the server. */
  certificates: string[]
}

const PATIENCE_MS = 10_000

/**
 * Follows the browser to a server. It knows the proxies of this network, and whom the administrators of this machine
 * trust. Null when it doesn't trust what it finds. Fails when it finds nothing. Undefined while there is no browser.
 */
export async function findWay(
  browser: Browser,
  origin: string,
  path: string,
): Promise<Way | null | undefined> {
  if (!(await browser.isThere())) return undefined
  const page = await browser.openHiddenPage()
  const ask = () => page.send('Browser.getVersion')
  try {
    return await withPatience(follow(page, origin, path), PATIENCE_MS, ask, 'It takes too long.')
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
  const { errorText = '' } = await page.send('Page.navigate', { url: origin + path })
  if (errorText.includes('ERR_CERT')) return null
  // None when the server has sent the browser elsewhere.
  const { tableNames } = await page.send('Network.getCertificate', { origin })
  const { remoteIPAddress: host, remotePort: port, securityState } = answers[0] ?? {}
  if (!host || !port || securityState !== 'secure' || tableNames.length === 0) {
    throw new Error(`The browser does not get there either. ${errorText}`)
  }
  const isServer = port === Number(new URL(origin).port || 443)
  return {
    proxy: isServer ? null : { host: host.replace(/[[\]]/g, ''), port },
    certificates: tableNames.map(asPem),
  }
}

const asPem = (certificate: string) =>
  `-----BEGIN CERTIFICATE-----\n${certificate}\n-----END CERTIFICATE-----`
