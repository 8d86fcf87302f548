import { parseJson } from '../json/records'
import { systemClock, type Clock } from '../time/clock'
import { parseLoomwellFailure, type LoomwellFailure } from './failure'
import { buildJsonHeaders, type HeaderSource } from './headers'

export interface JsonRequestCall {
  /** The deployment's API base; the path is appended to it as it is. */
  baseUrl: string
  method: string
  path: string
  /** Sent as JSON; null is a body too. Wins over `rawBody`. */
  jsonBody?: unknown
  /** A body that the caller wrote itself. */
  rawBody?: string
  accessToken?: string
  headers?: HeaderSource
  redirect?: 'follow' | 'error'
  cache?: 'default' | 'no-store'
  signal?: AbortSignal
  /** Without it the call waits for as long as the platform does. */
  timeoutMs?: number
  clock?: Clock
}

/** What each kind of failure becomes for the caller. */
export interface JsonRequestHooks {
  onTimeout(): Error
  onNetwork(cause: unknown): Error
  onHttp(failure: LoomwellFailure): Error
  onMalformed(status: number): Error
}

/** One attempt at a JSON exchange; answers undefined for a blank body. */
export async function performJsonRequest(
  call: JsonRequestCall,
  hooks: JsonRequestHooks,
): Promise<unknown> {
  const limit = limitOf(call)
  let status: number
  let text: string
  try {
    const response = await fetch(call.baseUrl + call.path, {
      ...requestInit(call),
      signal: limit.signal,
    })
    status = response.status
    text = await response.text()
  } catch (failure) {
    if (call.signal?.aborted) throw failure
    throw limit.signal.aborted ? hooks.onTimeout() : hooks.onNetwork(failure)
  } finally {
    limit.end()
  }
  if (status < 200 || status > 299) throw hooks.onHttp(parseLoomwellFailure(status, text))
  if (!text.trim()) return undefined
  const answer = parseJson(text)
  if (answer === undefined) throw hooks.onMalformed(status)
  return answer
}

const requestInit = (call: JsonRequestCall) => ({
  method: call.method,
  headers: buildJsonHeaders(call.accessToken, call.headers),
  body: call.jsonBody === undefined ? call.rawBody : JSON.stringify(call.jsonBody),
  redirect: call.redirect,
  cache: call.cache,
})

/** A signal that fires with the caller's or when the time is over; `end` leaves nothing behind. */
function limitOf({ signal, timeoutMs, clock = systemClock }: JsonRequestCall) {
  const controller = new AbortController()
  const cancel = () => controller.abort(signal?.reason)
  if (signal?.aborted) cancel()
  signal?.addEventListener('abort', cancel)
  const stopTimer =
    timeoutMs === undefined ? undefined : clock.after(timeoutMs, () => controller.abort())
  return {
    signal: controller.signal,
    end() {
      stopTimer?.()
      signal?.removeEventListener('abort', cancel)
    },
  }
}
