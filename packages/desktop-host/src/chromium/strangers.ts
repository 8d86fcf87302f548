import type { Headers } from './admission'
import type { ProtocolSession } from './protocol'

/**
 * Keeps a page from this machine and its neighbours by every way, however their addresses are called: the
 * browser judges the address that it really connects to. Without the second header it might ask the person.
 */
const NO_LOCAL_NETWORK: Headers = [
  { name: 'Content-Security-Policy', value: 'treat-as-public-address' },
  {
    name: 'Permissions-Policy',
    value: 'local-network-access=(), local-network=(), loopback-network=()',
  },
]

/** Answers with a page that nobody here vouches for. */
export async function serveStranger(
  session: ProtocolSession,
  requestId: string,
  policy: string,
  html: string | null,
): Promise<void> {
  await session.send('Fetch.fulfillRequest', {
    requestId,
    responseCode: html === null ? 404 : 200,
    responseHeaders: [
      { name: 'Content-Type', value: 'text/html;charset=utf-8' },
      { name: 'Content-Security-Policy', value: policy },
      ...NO_LOCAL_NETWORK,
    ],
    body: Buffer.from(html ?? '').toString('base64'),
  })
}

/** What the program's page keeps for a frame. Only who knows the key gets it. */
export async function readFramedPage(page: ProtocolSession, key: string): Promise<string | null> {
  const { result } = await page.send('Runtime.evaluate', {
    expression: `globalThis.framedPages?.get(${JSON.stringify(key)})`,
    returnByValue: true,
  })
  return typeof result.value === 'string' ? result.value : null
}
