import { isOverdue, withTimeLimit } from '../async/timeLimit'
import { parseJson } from '../json/records'
import { systemClock, type Clock } from '../time/clock'
import { readText } from './answerBytes'
import { parseLoomwellFailure, type LoomwellFailure } from './failure'
import { fetchFromDeployment } from './fetchFromDeployment'
import { buildJsonHeaders, type HeaderSource } from './headers'
import { detailOfStrayPage } from './strayPage'

/**
 * No conversation and no document comes near it. Understanding JSON of this length takes seconds at worst, in which
 * nothing else happens.
 */
export const MAX_ANSWER_BYTES = 32 * 1024 ** 2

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
  /** The longest time in which nothing comes. Without it the call waits for as long as the platform does. */
  timeoutMs?: number
  /** A longer answer is given up. */
  maxBytes?: number
  clock?: Clock
}

/** What each kind of failure becomes for the caller. */
export interface JsonRequestHooks {
  onTimeout(): Error
  onNetwork(cause: unknown): Error
  onHttp(failure: LoomwellFailure): Error
  onMalformed(status: number, detail?: unknown): Error
}

/** One attempt at a JSON exchange; resolves with undefined for a blank body. */
export async function performJsonRequest(
  call: JsonRequestCall,
  hooks: JsonRequestHooks,
): Promise<unknown> {
  const { signal, timeoutMs, clock = systemClock } = call
  const exchange =
    timeoutMs === undefined
      ? send(call, signal)
      : withTimeLimit(clock, timeoutMs, (...limits) => send(call, ...limits), signal)
  const { status, text, retryAfterMs } = await exchange.catch((failure: unknown) => {
    if (signal?.aborted) throw failure
    throw isOverdue(failure) ? hooks.onTimeout() : hooks.onNetwork(failure)
  })
  if (status < 200 || status > 299) {
    throw hooks.onHttp({ ...parseLoomwellFailure(status, text), retryAfterMs })
  }
  if (!text.trim()) return undefined
  const answer = parseJson(text)
  if (answer === undefined) throw hooks.onMalformed(status, detailOfStrayPage(text))
  return answer
}

async function send(call: JsonRequestCall, signal?: AbortSignal, onPiece?: () => void) {
  const { method, redirect, cache, maxBytes = MAX_ANSWER_BYTES } = call
  const headers = buildJsonHeaders(call.accessToken, call.headers)
  const body = call.jsonBody === undefined ? call.rawBody : JSON.stringify(call.jsonBody)
  const init = { method, headers, body, redirect, cache, signal }
  const response = await fetchFromDeployment(call.baseUrl + call.path, init)
  const text = await readText(response, maxBytes, onPiece)
  const seconds = Number(response.headers.get('Retry-After'))
  return { status: response.status, text, retryAfterMs: seconds > 0 ? seconds * 1000 : undefined }
}
