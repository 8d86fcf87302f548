import { admittedHeaders } from './admission'
import type { Browser } from './browser'
import type { ProtocolEvent, ProtocolSession } from './protocol'
import { serveStranger } from './strangers'
import { navigate } from './window'

export interface Picture {
  type: string
  bytes: Buffer
}
/** Null when there is none, or none that a stranger may have. */
export type LoadPicture = (url: string) => Promise<Picture | null>

/** No server answers here, and the program's own pages live elsewhere. */
const ADDRESS = 'http://stranger.localhost/'

/**
 * Loads pictures that texts name. The program's pages may reach deployments in private networks, so an unseen
 * page without that right does it for them.
 */
export function createPictureLoader(browser: Browser): LoadPicture {
  let stranger: Promise<{ page: ProtocolSession; frameId: string }> | null = null

  async function openStranger() {
    const page = await browser.openHiddenPage()
    page.onEnded(() => (stranger = null))
    page.on('Fetch.requestPaused', ({ requestId }) => {
      serveStranger(page, requestId, 'sandbox', '').catch(() => {
        // The browser ended.
      })
    })
    await Promise.all([
      page.send('Page.enable'),
      page.send('Page.setLifecycleEventsEnabled', { enabled: true }),
      page.send('Fetch.enable', { patterns: [{ urlPattern: ADDRESS }] }),
    ])
    await navigate(page, ADDRESS)
    const { frameTree } = await page.send('Page.getFrameTree')
    return { page, frameId: frameTree.frame.id }
  }

  return async (url) => {
    stranger ??= openStranger()
    stranger.catch(() => (stranger = null))
    const { page, frameId } = await stranger
    const options = { disableCache: false, includeCredentials: false }
    const { resource } = await page.send('Network.loadNetworkResource', { frameId, url, options })
    const { success, stream, headers = {} } = resource
    if (!success || !stream) return null
    const type = Object.entries(headers).find(([name]) => name.toLowerCase() === 'content-type')
    return { type: String(type?.[1] ?? ''), bytes: await readAll(page, stream) }
  }
}

async function readAll(page: ProtocolSession, handle: string): Promise<Buffer> {
  const pieces: Buffer[] = []
  try {
    for (;;) {
      const { data, base64Encoded, eof } = await page.send('IO.read', { handle, size: 1_000_000 })
      pieces.push(Buffer.from(data, base64Encoded ? 'base64' : 'utf8'))
      if (eof) return Buffer.concat(pieces)
    }
  } finally {
    await page.send('IO.close', { handle })
  }
}

/** What gives a letter its looks. */
export const LOOKS = new Set<ProtocolEvent<'Fetch.requestPaused'>['resourceType']>([
  'Image',
  'Font',
  'Stylesheet',
])

/**
 * The browser lets no letter near a private address, and many deployments have one. The program fetches for it,
 * without a token, and follows no answer elsewhere.
 */
export async function fetchForLetter(url: URL): Promise<Picture | null> {
  const answer = await fetch(url, { redirect: 'error' })
  if (!answer.ok) return null
  const type = answer.headers.get('content-type') ?? ''
  return { type, bytes: Buffer.from(await answer.arrayBuffer()) }
}

export async function answerWithPicture(
  session: ProtocolSession,
  origin: string,
  requestId: string,
  loading: Promise<Picture | null>,
): Promise<void> {
  const picture = await loading.catch(() => null)
  if (!picture) {
    await session.send('Fetch.failRequest', { requestId, errorReason: 'AccessDenied' })
    return
  }
  await session.send('Fetch.fulfillRequest', {
    requestId,
    responseCode: 200,
    responseHeaders: admittedHeaders(origin, [{ name: 'Content-Type', value: picture.type }]),
    body: picture.bytes.toString('base64'),
  })
}
