import { once } from 'node:events'
import { readFileSync, writeFileSync } from 'node:fs'
import { request, type ClientRequest, type IncomingMessage } from 'node:http'
import https, { type RequestOptions } from 'node:https'
import { connect, isIP, isIPv6, type Socket } from 'node:net'
import { networkInterfaces } from 'node:os'
import type { Duplex } from 'node:stream'
import { setTimeout as sleep } from 'node:timers/promises'
import { connect as connectSecurely } from 'node:tls'
import type { Way } from './chromium/way'

/** `findWay` of `chromium/way.ts`, where its answers are explained. */
type FindWay = (origin: string, hasAnswered: boolean) => Promise<Way | null | undefined>
type Open = (server: Server) => Promise<Socket>

interface Server {
  host: string
  port: number
}

interface Question {
  answer: Promise<Way | null>
  pauseMs: number
  /** Until then, the answer holds. */
  endsAt: number
}

/** A network that lets nobody out directly may just be silent. */
const SILENCE_MS = 2000
const CONNECT_MS = 10_000
/** Each question opens a page of the browser, so it is asked less and less often. */
const FIRST_PAUSE_MS = 5000
const LONGEST_PAUSE_MS = 5 * 60_000
/** After that, the browser may have stopped trusting a server. */
const TRUST_MS = 60 * 60_000

/**
 * Has `node:https` connect to secure servers directly and, where that leads nowhere, as the browser does: through a
 * proxy, and trusting whom the administrators of this machine trust. Returns the options with which `fetch` does the
 * same. The file keeps the proxies for the next start. Whom the browser trusts, it is asked anew.
 */
export function connectLikeBrowser(findWay: FindWay, file: string): object {
  const open = createConnector(findWay, file)
  https.globalAgent = new (class extends https.Agent {
    override createConnection(
      { host, port }: RequestOptions,
      done: (error: Error | null, socket: Duplex) => void,
    ) {
      open({ host: host ?? '', port: Number(port) }).then(
        (socket) => done(null, socket),
        done as (error: Error) => void,
      )
      return undefined
    }
  })()
  return fetchOptions(open)
}

/**
 * `fetch` takes an agent of the kind that it has itself, and Node.js shows only that one, under a name that it doesn't
 * document. None in a version without it: `fetch` connects directly there.
 */
function fetchOptions(open: Open): object {
  // The agent is made with the first use of anything around `fetch`.
  Reflect.get(globalThis, 'Headers')
  const agent = [1, 2]
    .map((version) => Reflect.get(globalThis, Symbol.for(`undici.globalDispatcher.${version}`)))
    .find((found) => found?.constructor.name === 'Agent')
  if (!agent) return {}
  const connect = (
    { protocol, hostname, port }: Record<'protocol' | 'hostname' | 'port', string>,
    done: (error: Error | null, socket?: Socket) => void,
  ) => {
    const isSecure = protocol === 'https:'
    const server = { host: hostname, port: Number(port) || (isSecure ? 443 : 80) }
    const opened = isSecure ? open(server) : openPlain(server)
    opened.then((socket) => done(null, socket), done)
  }
  return { dispatcher: new agent.constructor({ connect }) }
}

export function createConnector(findWay: FindWay, file: string): Open {
  const ways = readProxies(file)
  const questions = new Map<string, Question>()
  /** Servers that were reached directly in this network. When they are away, the browser would be of no help. */
  const direct = new Set<string>()
  let network = ''

  async function find(origin: string, hasAnswered: boolean): Promise<Way | null> {
    const way = await findWay(origin, hasAnswered)
    if (way === undefined) {
      questions.delete(origin)
      return null
    }
    if (way) {
      ways.set(origin, way)
      setTimeout(() => delete way.certificates, TRUST_MS).unref()
    } else ways.delete(origin)
    writeProxies(file, ways)
    return way
  }

  function ask(origin: string, hasAnswered: boolean): Promise<Way | null> {
    const last = questions.get(origin)
    if (last && performance.now() < last.endsAt) return last.answer
    const pauseMs = last ? Math.min(last.pauseMs * 2, LONGEST_PAUSE_MS) : FIRST_PAUSE_MS
    const answer = find(origin, hasAnswered).catch((error) => {
      console.warn(`[desktop-host] found no way to ${origin}:`, error)
      return null
    })
    questions.set(origin, { answer, pauseMs, endsAt: performance.now() + pauseMs })
    return answer
  }

  /** Connects as the browser does, once the first attempt has failed or stays silent. */
  async function openLikeBrowser(origin: string, server: Server, first: Promise<Socket>) {
    let hasAnswered = false
    try {
      const socket = await Promise.race([first, sleep(SILENCE_MS, null, { ref: false })])
      if (socket) return socket
    } catch (error) {
      hasAnswered = /CERT|LEAF/.test((error as NodeJS.ErrnoException).code ?? '')
    }
    if (direct.has(origin) && !hasAnswered) return first
    const known = ways.get(origin)
    const way = await ask(origin, hasAnswered)
    // The same once more would end the same.
    return way || known ? openSecure(server, way) : first
  }

  return async function open(server) {
    const current = JSON.stringify(networkInterfaces())
    if (current !== network) {
      network = current
      direct.clear()
      questions.clear()
    }
    const origin = `https://${placeOf(server)}`
    const first = openSecure(server, ways.get(origin))
    const second = openLikeBrowser(origin, server, first)
    const socket = await Promise.any([first, second]).catch(() => first)
    questions.delete(origin)
    // Another network may have come meanwhile.
    if (current === network && !ways.get(origin)?.proxy) direct.add(origin)
    for (const attempt of [first, second]) {
      attempt.then(
        (other) => other === socket || other.destroy(),
        () => {
          // The other one has come.
        },
      )
    }
    return socket
  }
}

function readProxies(file: string): Map<string, Way> {
  try {
    const proxies = JSON.parse(readFileSync(file, 'utf8')) as [string, Server | null][]
    return new Map(proxies.map(([origin, proxy]) => [origin, { proxy }]))
  } catch {
    return new Map()
  }
}

function writeProxies(file: string, ways: Map<string, Way>) {
  const proxies = Array.from(ways, ([origin, { proxy }]) => [origin, proxy])
  try {
    writeFileSync(file, JSON.stringify(proxies), { mode: 0o600 })
  } catch {
    // The browser knows them after the next start, too.
  }
}

const placeOf = ({ host, port }: Server) => `${isIPv6(host) ? `[${host}]` : host}:${port}`

/** Waits until the connection stands, and returns what the event tells. */
async function standing(connection: Socket | ClientRequest, event: string): Promise<unknown[]> {
  const silence = Object.assign(new Error('The server does not answer.'), { code: 'ETIMEDOUT' })
  const timer = setTimeout(() => connection.destroy(silence), CONNECT_MS)
  try {
    return await once(connection, event)
  } finally {
    clearTimeout(timer)
  }
}

/** Sets a connection up as Node.js does it for `fetch`. */
const tune = (socket: Socket) => socket.setNoDelay(true).setKeepAlive(true, 60_000)

async function openPlain({ host, port }: Server): Promise<Socket> {
  const socket = connect({ host, port })
  await standing(socket, 'connect')
  return tune(socket)
}

async function openSecure(server: Server, way?: Way | null): Promise<Socket> {
  const { host, port } = server
  const tunnel = way?.proxy && (await passProxy(way.proxy, server))
  const socket = connectSecurely({
    host,
    ...(tunnel ? { socket: tunnel } : { port }),
    servername: isIP(host) ? '' : host,
    ca: way?.certificates,
    ALPNProtocols: ['http/1.1'],
  })
  // It would be the proxy's. Where that leads to a name, nobody here can tell.
  if (tunnel) Object.defineProperty(socket, 'remoteAddress', { value: isIP(host) ? host : '' })
  await standing(socket, 'secureConnect')
  return tune(socket)
}

/** Has a proxy lead the connection on to the server. */
async function passProxy(proxy: Server, server: Server): Promise<Socket> {
  const path = placeOf(server)
  const options = { ...proxy, method: 'CONNECT', path, headers: { host: path }, agent: false }
  const answer = await standing(request(options).end(), 'connect')
  const [{ statusCode }, socket] = answer as [IncomingMessage, Socket]
  if (statusCode === 200) return socket
  socket.destroy()
  throw new Error(`The proxy answers ${statusCode}.`)
}
