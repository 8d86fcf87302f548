import { encodeSegment, performJsonRequest, type JsonRequestHooks } from '@shared/loomwellProtocol'
import { type JsonRecord, recordOf, textOf } from '@shared/json/records'
import type { Clock } from '@shared/time/clock'

const SUBMISSION_TIMEOUT_MS = 30_000
const TIMEOUT_MS = 5000

/** Where an attempt may be sent now. */
export interface BackendAccess {
  baseUrl: string
  accessToken: string
}

/** What a deployment tells of an attempt. */
export interface RemoteAttempt {
  status: string
  conversationId?: string
  turnId?: string
  message?: string
  result?: string
  summary?: string
  actionPoints?: string
  title?: string
}

export class SummaryRequestError extends Error {
  override readonly name = 'SummaryRequestError'
  constructor(
    message: string,
    /** Absent or 0 when the deployment has not answered. */
    readonly status?: number,
    /** The deployment knows nothing of the request. */
    readonly wasNeverSent = false,
  ) {
    super(message)
  }
}

export const hasStatus = (error: unknown, ...statuses: number[]): error is SummaryRequestError =>
  error instanceof SummaryRequestError && statuses.includes(error.status ?? 0)

const WITHOUT_CONNECTION: ReadonlySet<unknown> = new Set([
  'ENOTFOUND',
  'EAI_AGAIN',
  'ECONNREFUSED',
  'ENETDOWN',
  'ENETUNREACH',
  'EHOSTUNREACH',
  'UND_ERR_CONNECT_TIMEOUT',
])

function hadNoConnection(failure: unknown): boolean {
  if (!(failure instanceof Error)) return false
  return (
    ('code' in failure && WITHOUT_CONNECTION.has(failure.code)) || hadNoConnection(failure.cause)
  )
}

const HOOKS: JsonRequestHooks = {
  onTimeout: () => new SummaryRequestError('Loomwell request timed out'),
  onNetwork: (cause) =>
    new SummaryRequestError('Loomwell request failed', undefined, hadNoConnection(cause)),
  onHttp: ({ message, status }) => new SummaryRequestError(message, status, status === 0),
  onMalformed: (status) => new SummaryRequestError('Loomwell returned malformed JSON', status),
}

export interface SummaryRequests {
  submit(access: BackendAccess, body: JsonRecord): Promise<RemoteAttempt>
  read(access: BackendAccess, attemptId: string): Promise<RemoteAttempt>
  remove(access: BackendAccess, attemptId: string): Promise<void>
}

export function createSummaryRequests(clock: Clock): SummaryRequests {
  const send = (
    access: BackendAccess,
    method: string,
    path: string,
    options: { jsonBody?: JsonRecord; timeoutMs?: number } = {},
  ) =>
    performJsonRequest({ timeoutMs: TIMEOUT_MS, ...access, method, path, clock, ...options }, HOOKS)
  const pathOf = (attemptId: string) => `/recording-summaries/attempts/${encodeSegment(attemptId)}`
  return {
    submit: async (access, jsonBody) =>
      parseAttempt(
        await send(access, 'POST', '/recording-summaries', {
          jsonBody,
          timeoutMs: SUBMISSION_TIMEOUT_MS,
        }),
      ),
    read: async (access, attemptId) => parseAttempt(await send(access, 'GET', pathOf(attemptId))),
    async remove(access, attemptId) {
      await send(access, 'DELETE', pathOf(attemptId))
    },
  }
}

function parseAttempt(answer: unknown): RemoteAttempt {
  const { status, conversation_id, turn_id, ...rest } = recordOf(answer)
  if (typeof status !== 'string' || !status) {
    throw new SummaryRequestError('The answer tells nothing of the summary.')
  }
  return {
    status,
    conversationId: textOf(conversation_id) || undefined,
    turnId: textOf(turn_id) || undefined,
    message: textOf(rest.message)?.trim() || undefined,
    result: textOf(rest.result),
    summary: textOf(rest.summary),
    actionPoints: textOf(rest.action_points),
    title: textOf(rest.title),
  }
}
