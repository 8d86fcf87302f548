import { inspect } from 'node:util'
import {
  LoomwellProtocolError,
  NOT_OFFERED,
  parseLoomwellFailure,
  readText,
  type LoomwellErrorCode,
  type LoomwellFailure,
} from '@shared/loomwellProtocol'

const CODE = /^[a-z_]{1,40}$/

/** A failed request to a deployment; it reaches the window that asked with its code and status. */
export class LoomwellClientError extends Error {
  override readonly name = 'LoomwellClientError'
  readonly #detail: unknown

  constructor(
    readonly code: LoomwellErrorCode,
    message: string,
    /** Present exactly when the deployment answered. */
    readonly status?: number,
    detail?: unknown,
    readonly retryAfterMs?: number,
  ) {
    super(message)
    this.#detail = detail
  }

  get detail(): unknown {
    return this.#detail
  }

  /**
   * Logs print this. A deployment's words may repeat the request, secrets and all, so of an answer they get
   * the status and a code that is one.
   */
  [inspect.custom](): string {
    if (this.status === undefined) return `${this.name}: ${this.message}`
    return `${this.name}: ${CODE.test(this.code) ? this.code : 'error'} (${this.status})`
  }
}

/** Whether one record of many is not there, or no longer. */
export const isNotFound = (failure: unknown): boolean =>
  failure instanceof LoomwellClientError && failure.status === 404

/** Whether the deployment lacks the whole thing that it was asked for, as older ones do. */
export const isNotOffered = (failure: unknown): boolean =>
  failure instanceof LoomwellClientError && NOT_OFFERED.includes(failure.status ?? 0)

/** An upload in which nothing moved for too long, or which took longer than it may. */
export class UploadStallError extends Error {
  override readonly name = 'UploadStallError'
}

const RETRYABLE_ERROR_CODES = new Set([
  'ECONNREFUSED',
  'ENOTFOUND',
  'EAI_AGAIN',
  'ETIMEDOUT',
  'ECONNRESET',
  'EPIPE',
])

const systemCode = (failure: Error) =>
  'code' in failure && typeof failure.code === 'string' ? failure.code : ''

/** Whether an upload step may be tried once more: the connection failed, not the deployment. */
export function isRetryableTransportError(failure: unknown): boolean {
  if (failure instanceof UploadStallError) return true
  if (!(failure instanceof Error)) return false
  return RETRYABLE_ERROR_CODES.has(systemCode(failure)) || /socket hang up/i.test(failure.message)
}

/**
 * The reason of a transport failure. The platform's `fetch` tells it only in the cause; the words in
 * front are those of a browser, by which the user interface knows an unreachable deployment.
 */
export function describeFailure(failure: unknown): string {
  if (!(failure instanceof Error)) return String(failure)
  if (failure.cause instanceof Error) return `Failed to fetch: ${describeFailure(failure.cause)}`
  return failure.message || systemCode(failure) || failure.name
}

export const requestTimedOut = () =>
  new LoomwellClientError('backend_error', 'Loomwell request timed out')

export const requestFailed = (cause: unknown) =>
  new LoomwellClientError('backend_error', `Loomwell request failed: ${describeFailure(cause)}`)

/** The client's form of whatever ended an upload step. */
export function toLoomwellClientError(failure: unknown): LoomwellClientError {
  if (failure instanceof LoomwellClientError) return failure
  if (failure instanceof UploadStallError) {
    return new LoomwellClientError('backend_error', failure.message)
  }
  return requestFailed(failure)
}

export const clientErrorFromFailure = (failure: LoomwellFailure): LoomwellClientError => {
  const { code, message, status, detail, retryAfterMs } = failure
  return new LoomwellClientError(code, message, status || undefined, detail, retryAfterMs)
}

export function clientErrorFromStatusAndText(status: number, text: string): LoomwellClientError {
  return clientErrorFromFailure(parseLoomwellFailure(status, text))
}

/** What goes wrong is said in a few words. */
const MAX_FAILURE_BYTES = 1024 ** 2

/** The same for an answer whose body is still to be read. */
export const parseResponseError = async (response: Response): Promise<LoomwellClientError> =>
  clientErrorFromStatusAndText(
    response.status,
    await readText(response, MAX_FAILURE_BYTES).catch(() => ''),
  )

const clientErrorFromProtocol = (error: LoomwellProtocolError): LoomwellClientError =>
  new LoomwellClientError(error.code, error.message, error.status || undefined, error.detail)

/** Rethrows a refusal of the shared protocol as the client's own error, everything else as it is. */
export function rethrowAsClientError(failure: unknown): never {
  throw failure instanceof LoomwellProtocolError ? clientErrorFromProtocol(failure) : failure
}
