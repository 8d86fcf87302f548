import type { PageSource } from '../host'
import { admittedHeaders, isScripted, preflightAnswer, redirectTarget } from './admission'
import type { CanBeDrawn } from './drawings'
import { answerFromFolder, isPlace } from './pages'
import {
  answerWithPicture,
  fetchForLetter,
  LOOKS,
  pictureIn,
  type LoadPicture,
  type RefusedPictures,
} from './pictures'
import type { ProtocolEvent, ProtocolSession } from './protocol'
import { serveStranger } from './strangers'

type Paused = ProtocolEvent<'Fetch.requestPaused'>

export interface RequestRules {
  /** The program's own pages live here; no server answers for it. */
  origin: string
  pages(): PageSource
  admittedOrigins(): readonly string[]
  loadPicture: LoadPicture
  canBeDrawn: CanBeDrawn
  refusedPictures: RefusedPictures
}

/** The rules for one window. */
export interface WindowRules extends RequestRules {
  readFramedPage(key: string): Promise<string | null>
  readHeldFile(address: string): Promise<Buffer | null>
  /** The frames that show letters, whichever process draws them. */
  letterFrames: Set<string>
}

/** The document that fills a window. */
export interface WindowDocument {
  frameId: string
  /** The window is still empty. */
  isWaiting(): boolean
  /** The program asked for this page, or the window shows it already. */
  isExpected(url: URL): boolean
  /** The page is about to be replaced by a page of the program, which may come once this is over. */
  onStarted(): Promise<void>
  /** The page wanted to go elsewhere and stays. */
  onRefused(url: string): void
}

/**
 * Whose requests a session shows: those of a window, of a letter or another page that it frames, which answer for
 * themselves, or of a worker.
 */
export type Requester = WindowDocument | 'letter' | 'frame' | 'worker'

/**
 * The browser tells of a request with all that it carries. A page with scripts could send so much that no window is
 * answered any more, so only the pages of the program's own addresses are asked for here.
 */
const OWN_PAGES = [{ urlPattern: 'http://*.localhost/*', resourceType: 'Document' as const }]

/**
 * Stands between a page and the network: serves the program's own origin, keeps the window on it, and lets
 * the program's pages read the answers of the admitted origins.
 */
export async function ruleRequests(
  session: ProtocolSession,
  rules: WindowRules,
  requester: Requester,
): Promise<void> {
  session.on('Fetch.requestPaused', (paused) => {
    decide(session, rules, paused, requester).catch(() => {
      // The page is gone, or gave the request up.
    })
  })
  const patterns = requester === 'frame' ? OWN_PAGES : [{ urlPattern: '*' }]
  await session.send('Fetch.enable', { patterns })
}

async function decide(
  session: ProtocolSession,
  rules: WindowRules,
  paused: Paused,
  requester: Requester,
): Promise<void> {
  const { requestId, request, resourceType, frameId } = paused
  const url = new URL(request.url)
  const { developmentServer } = rules.pages()
  // An answer of the development server comes by under its own address.
  const isOwn =
    url.origin === rules.origin ||
    (hasAnswer(paused) && developmentServer !== undefined && url.href.startsWith(developmentServer))
  const window = typeof requester === 'object' && requester.frameId === frameId ? requester : null
  const framed = window ? null : findFramedPage(rules.pages(), url)
  let isReady: Promise<void> | undefined

  if (window && resourceType === 'Document' && !hasAnswer(paused)) {
    if (!isOwn && window.isWaiting()) return
    if (!isOwn || !(isPlace(url) || window.isExpected(url))) {
      // The page stays as it is.
      await session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
      window.onRefused(request.url)
      return
    }
    isReady = window.onStarted()
  }
  const isAdmitted = rules.admittedOrigins().includes(url.origin)
  if (resourceType === 'Document') {
    if (framed?.isLetter) rules.letterFrames.add(frameId)
    else rules.letterFrames.delete(frameId)
  }
  const isLetter = rules.letterFrames.has(frameId)
  const isText = isLetter || typeof requester === 'object'
  if (framed) {
    const { policy, key } = framed
    await serveStranger(session, requestId, policy, await rules.readFramedPage(key))
  } else if (`${url.origin}/` === rules.pages().pdfs) {
    const [, key] = url.pathname.split('/')
    const pdf = await rules.readHeldFile(`blob:${rules.origin}/${key}`)
    await serveStranger(session, requestId, '', pdf, 'application/pdf')
  } else if (isOwn) {
    await servePage(session, rules.pages(), paused, url, isReady)
  } else if (isText && resourceType === 'Image' && !isAdmitted) {
    // Texts from elsewhere name images, and what answers in private networks may do more than send one.
    await answerWithPicture(session, rules, paused, rules.loadPicture(url.href))
  } else if (isLetter && isAdmitted && LOOKS.has(resourceType)) {
    // A letter has no origin that an answer could name.
    await answerWithPicture(session, { ...rules, origin: '*' }, paused, fetchForLetter(url))
  } else if (isText && resourceType === 'Image' && hasAnswer(paused) && !redirectTarget(paused)) {
    // The logo of a deployment stands in every window.
    await answerWithPicture(session, rules, paused, pictureIn(session, paused))
  } else if (isText && resourceType === 'Image') {
    await session.send('Fetch.continueRequest', { requestId, interceptResponse: true })
  } else if (isScripted(paused) && isAdmitted) {
    await admit(session, rules, paused)
  } else {
    await session.send('Fetch.continueRequest', { requestId })
  }
}

function findFramedPage({ framedPages = {}, letters }: PageSource, { origin, pathname }: URL) {
  const slash = pathname.lastIndexOf('/') + 1
  const key = pathname.slice(slash)
  const address = origin.replace(`//${key}.`, '//*.') + pathname.slice(0, slash)
  const policy = framedPages[address]
  return policy === undefined ? null : { policy, key, isLetter: address === letters }
}

const hasAnswer = ({ responseStatusCode, responseErrorReason }: Paused) =>
  responseStatusCode !== undefined || responseErrorReason !== undefined

async function servePage(
  session: ProtocolSession,
  source: PageSource,
  paused: Paused,
  url: URL,
  isReady?: Promise<void>,
) {
  const { requestId, resourceType } = paused
  if (source.developmentServer) {
    await isReady
    await serveFromDevelopmentServer(session, source, source.developmentServer, paused, url)
    return
  }
  const isDocument = resourceType === 'Document'
  const { status, headers, body } = answerFromFolder(source, url, isDocument)
  await isReady
  await session.send('Fetch.fulfillRequest', {
    requestId,
    responseCode: status,
    responseHeaders: Object.entries(headers).map(([name, value]) => ({ name, value })),
    body: body.toString('base64'),
  })
}

async function serveFromDevelopmentServer(
  session: ProtocolSession,
  source: PageSource,
  server: string,
  paused: Paused,
  { pathname, search }: URL,
) {
  const { requestId, resourceType, responseStatusCode, responseErrorReason, responseHeaders } =
    paused
  if (responseErrorReason) {
    await session.send('Fetch.failRequest', { requestId, errorReason: responseErrorReason })
    return
  }
  if (responseStatusCode === undefined) {
    const interceptResponse = resourceType === 'Document'
    const url = new URL(pathname + search, server).href
    await session.send('Fetch.continueRequest', { requestId, url, interceptResponse })
    return
  }
  await session.send('Fetch.continueResponse', {
    requestId,
    responseCode: responseStatusCode,
    responseHeaders: [
      ...(responseHeaders ?? []),
      // The server writes scripts of its own into the page.
      {
        name: 'Content-Security-Policy',
        value: source.contentSecurityPolicy.replace('script-src', "$& 'unsafe-inline'"),
      },
    ],
  })
}

/** The same-origin policy stays on; an admitted answer only says that this page may read it. */
async function admit(session: ProtocolSession, rules: RequestRules, paused: Paused) {
  const { requestId, request, responseStatusCode, responseErrorReason, responseHeaders } = paused
  if (responseErrorReason) {
    await session.send('Fetch.failRequest', { requestId, errorReason: responseErrorReason })
  } else if (responseStatusCode !== undefined) {
    const target = redirectTarget(paused)
    // A password or a token must not follow to another server, not even to an admitted one.
    if (target && target.origin !== new URL(request.url).origin) {
      await session.send('Fetch.failRequest', { requestId, errorReason: 'AccessDenied' })
      return
    }
    await session.send('Fetch.continueResponse', {
      requestId,
      responseCode: responseStatusCode,
      responseHeaders: admittedHeaders(rules.origin, responseHeaders),
    })
  } else if (request.method === 'OPTIONS') {
    await session.send('Fetch.fulfillRequest', {
      requestId,
      responseCode: 204,
      responseHeaders: preflightAnswer(rules.origin, request.headers),
    })
  } else {
    await session.send('Fetch.continueRequest', { requestId, interceptResponse: true })
  }
}
