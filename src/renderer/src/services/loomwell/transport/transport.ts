import { isOverdue, withTimeLimit } from '@shared/async/timeLimit'
import { untilAborted } from '@shared/async/untilAborted'
import { LW_ERROR_MARKER, type LoomwellBridge } from '@shared/bridge'
import { parseJson, type JsonRecord } from '@shared/json/records'
import {
  assetContentOf,
  buildBearerHeaders,
  detailOfStrayPage,
  fetchFromDeployment,
  MAX_ANSWER_BYTES,
  MAX_FILE_BYTES,
  performJsonRequest,
  type AssetContent,
  type HeaderSource,
  type JsonRequestHooks,
  readBytes,
} from '@shared/loomwellProtocol'
import { changesPages, type CommandName } from '@shared/loomwellProtocol/commands'
import type { Session } from '@shared/session'
import type { Clock } from '@shared/time/clock'
import { firstPaint } from '@renderer/kit/lib/firstScreen'
import { hasNewerToken } from '../../session/refusedToken'
import { watchReturns } from '../../session/returns'
import { isUnreachable } from './errorWording'
import {
  httpErrorFromFailure,
  isLwErrorMarker,
  isRefusal,
  LoomwellHttpError,
  parseLoomwellHttpError,
  rehydrateIpcError,
} from './errors'

/** Where requests go and for whom: a `Session`, or a deployment that nobody has signed in to yet. */
export type Destination = Pick<Session, 'apiBase'> &
  Partial<Pick<Session, 'accessToken' | 'replaceToken' | 'signal'>>

export interface JsonOptions {
  /** GET when left out. */
  method?: string
  /** Sent as JSON; undefined is no body. */
  jsonBody?: unknown
  headers?: HeaderSource
  cache?: 'no-store'
  signal?: AbortSignal
  /** For a request that belongs to nobody, also while somebody is signed in. */
  isPublic?: boolean
  /** Pages show the same after it, although it is no GET. */
  changesNoPage?: boolean
}

interface FormOptions {
  /** POST when left out. */
  method?: string
  /** An authorization among them wins over the session's token. */
  headers?: HeaderSource
  signal?: AbortSignal
}

/**
 * How a page reaches one deployment for one person. Every request carries the newest token of its
 * session to the deployment of its session. When the session ends, every wait ends with an
 * "AbortError"; what was sent already takes its course, and nothing more is sent.
 */
export interface LoomwellTransport {
  readonly apiBase: string
  /** Runs a named command in the main process, on the web by the routes of the web page. */
  runCommand(command: CommandName, args: JsonRecord, signal?: AbortSignal): Promise<unknown>
  /** The same for a service that knows itself how a web page does the work. */
  runCommandOr(
    command: CommandName,
    args: JsonRecord,
    webInvoke: () => Promise<unknown>,
    signal?: AbortSignal,
  ): Promise<unknown>
  /** Asks the deployment itself, on the desktop too. Returns undefined for a blank body. */
  fetchLoomwellJson(path: string, options?: JsonOptions): Promise<unknown>
  fetchLoomwellForm(path: string, body: FormData, options?: FormOptions): Promise<unknown>
  /** Reads a file from a whole address. Only the session's own deployment sees the token. */
  fetchLoomwellFile(url: string, options?: Pick<JsonOptions, 'cache'>): Promise<AssetContent>
}

/** Does the work of a named command from a web page. */
export type WebCommands = (
  transport: LoomwellTransport,
  command: string,
  args: JsonRecord,
  signal?: AbortSignal,
) => Promise<unknown>

export interface TransportPlatform {
  /** Absent on the web. */
  bridge?: Pick<LoomwellBridge, 'invoke'>
  webCommands: WebCommands
  clock: Clock
  /** Called when a request goes out that changes what pages show, and again when it has ended. */
  onChange?(): void
}

/** On a connection that the network has dropped without a word, a browser waits for a quarter of an hour. */
const READ_TIMEOUT_MS = 30_000
const UPLOAD_TIMEOUT_MS = 120_000

const jsonHooks: JsonRequestHooks = {
  onTimeout: () => new LoomwellHttpError('Loomwell request timed out', 'backend_error'),
  onNetwork: (cause) => (cause instanceof Error ? cause : new Error(String(cause))),
  onHttp: httpErrorFromFailure,
  onMalformed: (_status, detail) =>
    Object.assign(new SyntaxError('Loomwell returned malformed JSON'), { detail }),
}

export function createLoomwellTransport(
  destination: Destination,
  { bridge, webCommands, clock, onChange }: TransportPlatform,
): LoomwellTransport {
  const { apiBase, signal: ended } = destination
  const newestToken = () => destination.accessToken?.() || undefined
  const tellReached = watchReturns(apiBase, clock)

  /** A request whose token is refused has done nothing: it goes out once more with a newer one. */
  async function withToken<T>(send: (accessToken?: string) => Promise<T>): Promise<T> {
    const accessToken = newestToken()
    try {
      const answer = await send(accessToken)
      tellReached(true)
      return answer
    } catch (failure) {
      if (isAway(failure)) tellReached(false)
      else if (isRefusal(failure)) tellReached(true)
      const isRefused = failure instanceof LoomwellHttpError && failure.httpStatus === 401
      if (!accessToken || !isRefused) throw failure
      if (!(await hasNewerToken({ session: destination, clock }, accessToken))) throw failure
      ended?.throwIfAborted()
      return send(newestToken())
    }
  }

  /** Sends nothing for a session that has ended, and then ends the wait for what was sent. */
  async function whileSignedIn<T>(send: () => Promise<T>, signal?: AbortSignal): Promise<T> {
    const paint = newestToken() && firstPaint()
    if (paint) await paint
    ended?.throwIfAborted()
    return untilAborted(send(), ended, signal)
  }

  /** A read that was under way meanwhile may have missed the change: it is told at both ends. */
  async function whileChanging<T>(isChange: boolean, send: () => Promise<T>): Promise<T> {
    if (!isChange) return send()
    onChange?.()
    return send().finally(onChange)
  }

  const transport: LoomwellTransport = {
    apiBase,

    runCommand: (command, args, signal) =>
      transport.runCommandOr(
        command,
        args,
        () => webCommands(transport, command, args, signal),
        signal,
      ),

    runCommandOr(command, args, webInvoke, signal) {
      if (!bridge) return whileSignedIn(webInvoke)
      const ask = (accessToken?: string) =>
        askMainProcess(bridge, command, accessToken ? { ...args, accessToken } : args)
      const send = () => whileChanging(changesPages(command), () => withToken(ask))
      return whileSignedIn(send, signal)
    },

    fetchLoomwellJson(path, { method = 'GET', isPublic, changesNoPage, ...options } = {}) {
      const timeoutMs = method === 'GET' ? READ_TIMEOUT_MS : undefined
      const call = { ...options, baseUrl: apiBase, method, path, timeoutMs }
      const send = (accessToken?: string) => performJsonRequest({ ...call, accessToken }, jsonHooks)
      const isChange = method !== 'GET' && !isPublic && !changesNoPage
      return whileSignedIn(() =>
        whileChanging(isChange, () => (isPublic ? send() : withToken(send))),
      )
    },

    fetchLoomwellForm(path, body, { method = 'POST', headers, signal } = {}) {
      const send = (accessToken?: string) =>
        withTimeLimit(
          clock,
          UPLOAD_TIMEOUT_MS,
          (either) =>
            sendForm(apiBase + path, {
              method,
              body,
              headers: buildBearerHeaders(accessToken, headers),
              signal: either,
            }),
          signal,
        ).catch((failure: unknown) => {
          if (signal?.aborted || !isOverdue(failure)) throw failure
          throw new LoomwellHttpError('The upload timed out — please try again.', 'backend_error')
        })
      return whileSignedIn(() => whileChanging(true, () => withToken(send)))
    },

    fetchLoomwellFile(url, options) {
      const isOwn = new URL(url).origin === new URL(apiBase).origin
      const read = (accessToken?: string) =>
        readFile(url, { ...options, headers: buildBearerHeaders(accessToken) })
      return whileSignedIn(() => (isOwn ? withToken(read) : read()))
    },
  }
  return transport
}

/** Neither the deployment nor whatever stands for it while it starts again has anything to say. */
const isAway = (failure: unknown) =>
  isUnreachable(failure) || (failure instanceof LoomwellHttpError && failure.httpStatus >= 502)

async function askMainProcess(
  bridge: Pick<LoomwellBridge, 'invoke'>,
  command: CommandName,
  args: JsonRecord,
): Promise<unknown> {
  let reply: unknown
  try {
    reply = await bridge.invoke(command, args)
  } catch (failure) {
    throw rehydrateIpcError(failure instanceof Error ? failure.message : String(failure))
  }
  if (!isLwErrorMarker(reply)) return reply
  throw rehydrateIpcError(`${LW_ERROR_MARKER}:${reply[LW_ERROR_MARKER]}`)
}

async function sendForm(url: string, init: RequestInit): Promise<unknown> {
  const response = await fetchFromDeployment(url, init)
  const text = new TextDecoder().decode(await readBytes(response, MAX_ANSWER_BYTES))
  if (!response.ok) throw parseLoomwellHttpError(text, response.status)
  if (!text.trim()) return undefined
  const answer = parseJson(text)
  if (answer === undefined) throw jsonHooks.onMalformed(response.status, detailOfStrayPage(text))
  return answer
}

async function readFile(url: string, init: RequestInit): Promise<AssetContent> {
  const response = await fetchFromDeployment(url, init)
  if (!response.ok) throw parseLoomwellHttpError(await response.text(), response.status)
  return assetContentOf(response.headers, await readBytes(response, MAX_FILE_BYTES))
}
