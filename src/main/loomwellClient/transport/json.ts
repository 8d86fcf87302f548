import {
  performJsonRequest,
  type HeaderSource,
  type JsonRequestCall,
  type JsonRequestHooks,
} from '@shared/loomwellProtocol'
import type { Clock } from '@shared/time/clock'
import { LoomwellClientError, requestFailed, requestTimedOut } from './errors'

export const DEFAULT_TIMEOUT_MS = 5000

export interface HttpJsonOptions {
  body?: unknown
  accessToken?: string
  headers?: HeaderSource
  redirect?: JsonRequestCall['redirect']
  timeoutMs?: number
  clock?: Clock
}

const jsonHooks: JsonRequestHooks = {
  onTimeout: requestTimedOut,
  onNetwork: requestFailed,
  onHttp: ({ code, message, status, detail }) =>
    new LoomwellClientError(code, message, status, detail),
  onMalformed: (status) =>
    new LoomwellClientError('backend_error', 'Loomwell returned malformed JSON', status),
}

/** One attempt at a JSON request. Returns null for a blank body. */
export async function httpJson(
  baseUrl: string,
  method: string,
  path: string,
  { body, timeoutMs = DEFAULT_TIMEOUT_MS, ...options }: HttpJsonOptions = {},
): Promise<unknown> {
  const call = { ...options, baseUrl, method, path, jsonBody: body, timeoutMs }
  return (await performJsonRequest(call, jsonHooks)) ?? null
}
