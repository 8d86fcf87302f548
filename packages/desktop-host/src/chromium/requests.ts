import type { PageSource } from '../host'
import { admittedHeaders, isScripted, preflightAnswer, redirectTarget } from './admission'
import { answerFromFolder } from './pages'
import type { ProtocolEvent, ProtocolSession } from './protocol'

type Paused = ProtocolEvent<'Fetch.requestPaused'>

export interface RequestRules {
  /** The program's own pages live here; no server answers for it. */
  origin: string
  pages(): PageSource
  admittedOrigins(): readonly string[]
}

export interface Navigation {
  /** The window is still empty. */
  isWaiting(): boolean
  /** The page is about to be replaced by a page of the program. */
  onStarted(): void
  /** The page wanted to go elsewhere and stays. */
  onRefused(url: string): void
}

/**
 * Stands between a page and the network: serves the program's own origin, keeps the window on it,
 * and lets the program's pages read the answers of the admitted origins. `navigation` is given for
 * a window's own document and left out for frames and workers inside it.
 */
export async function ruleRequests(
  session: ProtocolSession,
  rules: RequestRules,
  navigation?: Navigation & { frameId: string },
): Promise<void> {
  session.on('Fetch.requestPaused', (paused) => {
    decide(session, rules, paused, navigation).catch(() => {
      // The page is gone, or gave the request up.
    })
  })
  await session.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] })
}

async function decide(
  session: ProtocolSession,
  rules: RequestRules,
  paused: Paused,
  navigation?: Navigation & { frameId: string },
): Promise<void> {
  const { requestId, request, resourceType, frameId } = paused
  const url = new URL(request.url)
  const { developmentServer } = rules.pages()
  // An answer of the development server comes by under its own address.
  const isOwn =
    url.origin === rules.origin ||
    (hasAnswer(paused) && developmentServer !== undefined && url.href.startsWith(developmentServer))
  const isWindowDocument = resourceType === 'Document' && frameId === navigation?.frameId

  if (isWindowDocument && !isOwn) {
    if (navigation.isWaiting()) return
    await session.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    navigation.onRefused(request.url)
  } else if (isOwn) {
    if (isWindowDocument && !hasAnswer(paused)) navigation.onStarted()
    await servePage(session, rules.pages(), paused, url)
  } else if (isScripted(paused) && rules.admittedOrigins().includes(url.origin)) {
    await admit(session, rules, paused)
  } else {
    await session.send('Fetch.continueRequest', { requestId })
  }
}

const hasAnswer = ({ responseStatusCode, responseErrorReason }: Paused) =>
  responseStatusCode !== undefined || responseErrorReason !== undefined

async function servePage(session: ProtocolSession, source: PageSource, paused: Paused, url: URL) {
  const { requestId, resourceType } = paused
  if (source.developmentServer) {
    await serveFromDevelopmentServer(session, source, source.developmentServer, paused, url)
    return
  }
  const { status, headers, body } = await answerFromFolder(source, url)
  if (status !== 200 && resourceType === 'Document') {
    await session.send('Fetch.failRequest', { requestId, errorReason: 'Failed' })
    return
  }
  await session.send('Fetch.fulfillRequest', {
    requestId,
    responseCode: status,
    responseHeaders: Object.entries(headers).map(([name, value]) => ({ name, value })),
    body: Buffer.from(body.buffer, body.byteOffset, body.byteLength).toString('base64'),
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
      { name: 'Content-Security-Policy', value: source.contentSecurityPolicy },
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
    if (target && !rules.admittedOrigins().includes(target.origin)) {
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
