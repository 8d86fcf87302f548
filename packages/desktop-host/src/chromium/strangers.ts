import { gather } from '../gather'
import type { Headers } from './admission'
import { readStream, type ProtocolSession } from './protocol'
import { navigate } from './window'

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
  content: string | Buffer | null,
  type = 'text/html;charset=utf-8',
): Promise<void> {
  await session.send('Fetch.fulfillRequest', {
    requestId,
    responseCode: content === null ? 404 : 200,
    responseHeaders: [
      { name: 'Content-Type', value: type },
      { name: 'Content-Security-Policy', value: policy },
      ...NO_LOCAL_NETWORK,
    ],
    body: Buffer.from(content ?? '').toString('base64'),
  })
}

/** Shows an empty page without the rights of the program's own, at an address that no server answers. */
export async function openStranger(page: ProtocolSession, address: string): Promise<void> {
  const stopAnswering = page.on('Fetch.requestPaused', ({ requestId }) => {
    serveStranger(page, requestId, 'sandbox allow-scripts', '').catch(() => {
      // The browser ended.
    })
  })
  await Promise.all([
    page.send('Page.enable'),
    page.send('Page.setLifecycleEventsEnabled', { enabled: true }),
    page.send('Fetch.enable', { patterns: [{ urlPattern: address }] }),
  ])
  await navigate(page, address)
  stopAnswering()
}

/** What the program's page keeps for a frame. Only who knows the key gets it. */
export async function readFramedPage(page: ProtocolSession, key: string): Promise<string | null> {
  const { result } = await page.send('Runtime.evaluate', {
    expression: `globalThis.framedPages?.get(${JSON.stringify(key)})`,
    returnByValue: true,
  })
  return typeof result.value === 'string' ? result.value : null
}

/** What the program's page holds at an address that exists for it alone. */
export async function readHeldFile(page: ProtocolSession, address: string): Promise<Buffer | null> {
  const { result } = await page.send('Runtime.evaluate', {
    expression: `fetch(${JSON.stringify(address)}).then((answer) => answer.blob())`,
    awaitPromise: true,
  })
  const { objectId, subtype } = result
  if (!objectId || subtype === 'error') return null
  try {
    const { uuid } = await page.send('IO.resolveBlob', { objectId })
    return await gather(readStream(page, `blob:${uuid}`))
  } finally {
    // The page would keep it for the program.
    await page.send('Runtime.releaseObject', { objectId })
  }
}
