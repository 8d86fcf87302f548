import { LW_ERROR_MARKER, type ErrorEnvelope } from '@shared/bridge'
import { isRecord, parseJson, textOf } from '@shared/json/records'
import {
  LoomwellProtocolError,
  NOT_OFFERED,
  parseLoomwellFailure,
  prefixedFailureMessage,
  type LoomwellErrorCode,
  type LoomwellFailure,
} from '@shared/loomwellProtocol'

/** A request that a deployment refused, or that the main process could not make. */
export class LoomwellHttpError extends Error {
  override readonly name = 'LoomwellHttpError'

  constructor(
    /** Begins with the code and ": " where the deployment worded it; `formatLoomwellError` shows it. */
    message: string,
    readonly code?: LoomwellErrorCode,
    /** 0 when no answer is known. */
    readonly httpStatus = 0,
    readonly detail?: unknown,
    /** How long the deployment asks to be left alone. */
    readonly retryAfterMs?: number,
  ) {
    super(message)
  }

  /** The name that the errors of the main process and of the shared protocol give it. */
  get status(): number {
    return this.httpStatus
  }
}

/** Whether one record of many is not there, or no longer. */
export const isNotFound = (failure: unknown): failure is LoomwellHttpError =>
  failure instanceof LoomwellHttpError && failure.httpStatus === 404

/** Whether the deployment lacks the whole thing that it was asked for, as older ones do. */
export const isNotOffered = (failure: unknown): failure is LoomwellHttpError =>
  failure instanceof LoomwellHttpError && NOT_OFFERED.includes(failure.httpStatus)

/** Whether something has changed meanwhile, so that the deployment does not take what was sent. */
export const isConflict = (failure: unknown): failure is LoomwellHttpError =>
  failure instanceof LoomwellHttpError && failure.httpStatus === 409

/** Whether the deployment has said no: what was sent has changed nothing. */
export const isRefusal = (failure: unknown): failure is LoomwellHttpError =>
  failure instanceof LoomwellHttpError && failure.httpStatus >= 400 && failure.httpStatus < 500

/**
 * Whether a change that failed may have taken effect all the same: nobody answered, the deployment broke off, or
 * its answer makes no sense.
 */
export const isOutcomeUnknown = (failure: unknown): boolean => !isRefusal(failure)

export const httpErrorFromFailure = (failure: LoomwellFailure): LoomwellHttpError =>
  new LoomwellHttpError(
    prefixedFailureMessage(failure),
    failure.code,
    failure.status,
    failure.detail,
    failure.retryAfterMs,
  )

export const parseLoomwellHttpError = (raw: string, status: number): LoomwellHttpError =>
  httpErrorFromFailure(parseLoomwellFailure(status, raw))

/** Puts a request together; what the shared protocol refuses fails like a request, though none is sent. */
export function withHttpErrors<T>(build: () => T): T {
  try {
    return build()
  } catch (failure) {
    if (!(failure instanceof LoomwellProtocolError)) throw failure
    throw new LoomwellHttpError(failure.message, failure.code, failure.status, failure.detail)
  }
}

/** Whether a reply of the main process stands for a failed request. */
export const isLwErrorMarker = (value: unknown): value is ErrorEnvelope =>
  isRecord(value) && typeof value[LW_ERROR_MARKER] === 'string'

const ENVELOPE_IN_TEXT = new RegExp(`${LW_ERROR_MARKER}:(\\{.*\\})`, 's')

/** The failure in a text that crossed the bridge; the platform may have put words of its own in front. */
export function rehydrateIpcError(raw: string): LoomwellHttpError {
  const failure = parseJson(ENVELOPE_IN_TEXT.exec(raw)?.[1] ?? '')
  if (!isRecord(failure)) return new LoomwellHttpError(raw)
  const code = textOf(failure.code) || undefined
  const message = String(failure.message ?? 'Loomwell request failed')
  return new LoomwellHttpError(
    code ? `${code}: ${message}` : message,
    code,
    typeof failure.status === 'number' ? failure.status : 0,
    failure.details ?? failure.detail,
    typeof failure.retryAfterMs === 'number' ? failure.retryAfterMs : undefined,
  )
}
