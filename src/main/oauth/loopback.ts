import { createHash, randomBytes } from 'node:crypto'
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import { listenOnBothAddresses } from '@loomwell/desktop-host'
import { isRecord, textOf } from '@shared/json/records'
import type { Clock } from '@shared/time/clock'
import { LoomwellClientError } from '../loomwellClient/transport'
import { isWebLink } from '../windows/links'
import { focusWindow } from '../windows/messages'
import { openConsentPage } from './openConsentPage'
import type { FlowDeps, FlowOptions } from './polledFlow'

const CALLBACK_TIMEOUT_MS = 300_000
const REQUEST_LIMIT_MS = 5_000
const MAX_CONNECTIONS = 16

const CALLBACK_RESPONSE_BODY = `<!doctype html>
<meta charset="utf-8">
<body style="font-family: sans-serif; padding: 24px">You can close this window.</body>
`

interface LoopbackProvider {
  name: string
  callbackPath: string
}

interface Grant {
  code: string
  state: string
}

export interface LoopbackFlow extends Pick<FlowOptions, 'win'> {
  provider: LoopbackProvider
  /** Asks the deployment for the address of the page on which the user decides. */
  getAuthUrl(redirectUri: string, challenge: string): Promise<unknown>
  exchange(grant: Grant & { redirectUri: string; verifier: string }): Promise<unknown>
}

/** Sends the user to the browser, which comes back to this machine with a code for the deployment. */
export async function runLoopbackConnect(
  { provider, win, getAuthUrl, exchange }: LoopbackFlow,
  { links, clock }: FlowDeps,
): Promise<unknown> {
  const verifier = randomBytes(72).toString('base64url')
  const challenge = createHash('sha256').update(verifier).digest('base64url')
  const listener = await listenForCallback(provider, clock)
  try {
    const { redirectUri } = listener
    const answer = await getAuthUrl(redirectUri, challenge)
    const url = isRecord(answer) ? textOf(answer.url) : undefined
    if (!url || !isWebLink(url)) {
      throw failure(`${provider.name} authorization URL must be an HTTP or HTTPS URL.`)
    }
    const grant = listener.waitFor(new URL(url).searchParams.get('state'))
    await openConsentPage(links, url)
    const result = await exchange({ ...(await grant), redirectUri, verifier })
    focusWindow(win)
    return result
  } finally {
    listener.close()
  }
}

const failure = (message: string) => new LoomwellClientError('backend_error', message)

/** Waits on a port of this machine for the browser to come back. Only its first return counts. */
async function listenForCallback({ name, callbackPath }: LoopbackProvider, clock: Clock) {
  // The browser looks for "localhost" at ::1 first, where another user of this machine could listen.
  const servers = [createCallbackServer(), createCallbackServer()] as const
  let cancelTimer = () => {}
  /** Any program of this machine, and any page in the browser, can bring an answer of its own. */
  let isOurs = (_state: string | null) => false
  const grant = new Promise<Grant>((resolve, reject) => {
    cancelTimer = clock.after(CALLBACK_TIMEOUT_MS, () =>
      reject(failure(`${name} sign-in timed out. Please try again.`)),
    )
    const answer = (request: IncomingMessage, response: ServerResponse) => {
      const target = parseTarget(request)
      const query = target?.pathname === callbackPath ? target.searchParams : null
      if (!query || !isOurs(query.get('state'))) {
        response.writeHead(404, { Connection: 'close' }).end()
        return
      }
      const [error, code, state] = ['error', 'code', 'state'].map((key) => query.get(key))
      response
        .writeHead(200, { 'Content-Type': 'text/html; charset=utf-8', Connection: 'close' })
        .end(CALLBACK_RESPONSE_BODY)
      cancelTimer()
      if (error) reject(failure(`${name} authorization failed: ${error}`))
      else if (code && state) resolve({ code, state })
      else reject(failure(`${name} authorization did not return the expected callback parameters.`))
    }
    for (const server of servers) server.on('request', answer)
  })
  grant.catch(() => {
    // It can fail before anybody waits for it, while the deployment is still asked for the address.
  })
  const close = () => {
    cancelTimer()
    for (const server of servers) server.close()
  }

  try {
    const port = await listenOnBothAddresses(servers)
    return {
      redirectUri: `http://localhost:${port}${callbackPath}`,
      /** Only an answer with the state that the user was sent away with counts, if there was any. */
      waitFor(expected: string | null) {
        isOurs = (state) => expected === null || state === expected
        return grant
      },
      close,
    }
  } catch (error) {
    close()
    const reason = error instanceof Error ? error.message : String(error)
    throw failure(`Failed to run ${name} callback listener: ${reason}`)
  }
}

/** Anyone on this machine may connect; whoever then says nothing is soon sent away. */
function createCallbackServer(): Server {
  const server = createServer({
    headersTimeout: REQUEST_LIMIT_MS,
    requestTimeout: REQUEST_LIMIT_MS,
    connectionsCheckingInterval: REQUEST_LIMIT_MS,
  })
  server.maxConnections = MAX_CONNECTIONS
  return server
}

/** Null for what no address can be made of, which any program on this machine may send. */
function parseTarget({ url = '' }: IncomingMessage): URL | null {
  const base = 'http://localhost'
  return URL.canParse(url, base) ? new URL(url, base) : null
}
