import {
  performJsonRequest,
  type HeaderSource,
  type JsonRequestCall,
  type JsonRequestHooks,
} from '@shared/loomwellProtocol'
import type { Clock } from '@shared/time/clock'
import {
  clientErrorFromFailure,
  LoomwellClientError,
  requestFailed,
  requestTimedOut,
} from './errors'

export const DEFAULT_TIMEOUT_MS = 5000
/**
 * The program itself asks for short things, and while it reads JSON no window is answered. Only what a person has asked
 * for may be longer.
 */
export const MAX_UNASKED_BYTES = 4 * 1024 ** 2

export interface HttpJsonOptions {
  body?: unknown
  accessToken?: string
  headers?: HeaderSource
  redirect?: JsonRequestCall['redirect']
  timeoutMs?: number
  maxBytes?: number
  clock?: Clock
}

const jsonHooks: JsonRequestHooks = {
  onTimeout: requestTimedOut,
  onNetwork: requestFailed,
  onHttp: clientErrorFromFailure,
  onMalformed: (status, detail) =>
    new LoomwellClientError('backend_error', 'Loomwell returned malformed JSON', status, detail),
}

/** One attempt at a JSON request. Returns null for a blank body. */
export async function httpJson(
  baseUrl: string,
  method: string,
  path: string,
  {
    body,
    timeoutMs = DEFAULT_TIMEOUT_MS,
    maxBytes = MAX_UNASKED_BYTES,
    ...options
  }: HttpJsonOptions = {},
): Promise<unknown> {
  const call = { ...options, baseUrl, method, path, jsonBody: body, timeoutMs, maxBytes }
  return (await performJsonRequest(call, jsonHooks)) ?? null
}
