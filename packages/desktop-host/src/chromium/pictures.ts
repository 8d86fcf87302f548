import { randomUUID } from 'node:crypto'
import { gather } from '../gather'
import { admittedHeaders, redirectTarget } from './admission'
import type { Browser } from './browser'
import type { CanBeDrawn } from './drawings'
import { createHiddenPage } from './hiddenPage'
import { readStream, type ProtocolEvent, type ProtocolSession } from './protocol'
import { openStranger } from './strangers'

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
  const stranger = createHiddenPage(browser, async (page) => {
    await openStranger(page, ADDRESS)
    page.on('Fetch.requestPaused', (paused) => {
      decide(page, paused).catch(() => {
        // The browser ended.
      })
    })
    await page.send('Fetch.enable', { patterns: [{ requestStage: 'Response' }] })
  })
  /** Whoever waits for a picture, by the end of its address, which no server gets to see. */
  const waiting = new Map<string, (picture: Picture | null) => void>()

  async function decide(page: ProtocolSession, paused: ProtocolEvent<'Fetch.requestPaused'>) {
    const { requestId, request } = paused
    if (redirectTarget(paused)) {
      await page.send('Fetch.continueRequest', { requestId })
    } else {
      waiting.get(request.urlFragment ?? '')?.(await pictureIn(page, paused))
      await page.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    }
  }

  return async (url) => {
    const page = await stranger.get()
    const address = new URL(url)
    address.hash = randomUUID()
    const options = { mode: 'no-cors', credentials: 'omit', referrerPolicy: 'no-referrer' }
    const picture = new Promise<Picture | null>((resolve) => waiting.set(address.hash, resolve))
    // It ends with a failure, also when the picture has come.
    const ended = page.send('Runtime.evaluate', {
      expression: `fetch(${JSON.stringify(address)}, ${JSON.stringify(options)}).catch(() => {})`,
      awaitPromise: true,
    })
    try {
      return await Promise.race([picture, ended.then(() => null)])
    } finally {
      waiting.delete(address.hash)
    }
  }
}

/** What has come of a request for a picture. */
export async function pictureIn(
  page: ProtocolSession,
  { requestId, responseErrorReason, responseHeaders = [] }: ProtocolEvent<'Fetch.requestPaused'>,
): Promise<Picture | null> {
  const type = responseHeaders.find(({ name }) => name.toLowerCase() === 'content-type')
  const bytes = responseErrorReason ? null : await gather(bodyOf(page, requestId))
  return bytes && { type: type?.value ?? '', bytes }
}

async function* bodyOf(page: ProtocolSession, requestId: string) {
  const { stream } = await page.send('Fetch.takeResponseBodyAsStream', { requestId })
  yield* readStream(page, stream)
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
  const bytes = answer.ok && answer.body ? await gather(answer.body) : null
  return bytes && { type: answer.headers.get('content-type') ?? '', bytes }
}

/** Pictures that no page can show, by their addresses. People can still save them. */
export interface RefusedPictures {
  keep(url: string, picture: Picture): void
  find(url: string): Picture | undefined
}

const MAX_REFUSED = 16

export function createRefusedPictures(): RefusedPictures {
  const kept = new Map<string, Picture>()
  return {
    keep(url, picture) {
      kept.delete(url)
      kept.set(url, picture)
      const [oldest = ''] = kept.keys()
      if (kept.size > MAX_REFUSED) kept.delete(oldest)
    },
    find(url) {
      const { origin, pathname, search } = new URL(url)
      return kept.get(origin + pathname + search)
    },
  }
}

interface PictureRules {
  origin: string
  canBeDrawn: CanBeDrawn
  refusedPictures: RefusedPictures
}

export async function answerWithPicture(
  session: ProtocolSession,
  { origin, canBeDrawn, refusedPictures }: PictureRules,
  { requestId, request }: ProtocolEvent<'Fetch.requestPaused'>,
  loading: Promise<Picture | null>,
): Promise<void> {
  const picture = await loading.catch(() => null)
  const isRefused = picture !== null && !(await canBeDrawn(picture))
  if (isRefused) refusedPictures.keep(request.url, picture)
  if (!picture || isRefused) {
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
