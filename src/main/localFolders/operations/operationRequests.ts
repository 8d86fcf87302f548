import { anySignal } from '@shared/async/anySignal'
import { having, flag, text } from '@shared/json/checks'
import { isRecord, parseJson, type JsonRecord } from '@shared/json/records'
import { encodeIdentifier, fetchFromDeployment, MAX_ANSWER_BYTES } from '@shared/loomwellProtocol'
import type { Clock } from '@shared/time/clock'
import { httpJson, sendUploadOnce } from '../../loomwellClient/transport'
import type { FolderConnection, FolderConnections, FolderOwners } from '../connections'
import { isLocalOperation, refusal, type LocalOperation, type OperationResult } from './operation'
import type { FileTransfers } from './runOperation'

const INLINE_TIMEOUT_MS = 120_000
const STREAM_TIMEOUT_MS = 300_000
const MAX_STREAM_BYTES = 150 * 1024 ** 2

interface OperationPage {
  items: LocalOperation[]
  /** Where the next page begins; null on the last one. */
  next: string | null
}

/** Whoever reports what became of an operation: a connection, or what the journal kept of one. */
export interface Reporter {
  baseUrl: string
  accessToken: string
  hostToken: string
}

interface Report {
  operationId: string
  proof: string
  /** Without one nobody knows what has happened. */
  result?: JsonRecord
}

/** What is said between the program and a deployment about operations. */
export interface OperationRequests {
  isActive(connection: FolderConnection): boolean
  list(connection: FolderConnection, after: string | undefined): Promise<OperationPage>
  advance(
    connection: FolderConnection,
    operationId: string,
    step: 'claim' | 'start',
    proof: string,
  ): Promise<LocalOperation>
  /** Also heard when the connection has ended. */
  report(reporter: Reporter, report: Report): Promise<unknown>
  reporterOf(connection: FolderConnection): Reporter
  transfers(connection: FolderConnection, operationId: string, proof: string): FileTransfers
}

const unavailable = () => new Error('local_host_unavailable')
const stepPath = (operationId: string, step: string) =>
  `/local-bridge/operations/${encodeIdentifier(operationId)}/${step}`
const isPage = having({ items: Array.isArray }, { has_more: flag })

export function createOperationRequests(
  connections: Pick<FolderConnections, 'find'>,
  owners: FolderOwners,
  clock: Clock,
): OperationRequests {
  const isActive = (connection: FolderConnection) =>
    connections.find(connection.conversationId) === connection

  function reporterOf({ hostToken, owner }: FolderConnection): Reporter {
    const accessToken = owners.tokenOf(owner)
    if (!accessToken) throw unavailable()
    return { baseUrl: owner.baseUrl, accessToken, hostToken }
  }
  function activeReporter(connection: FolderConnection): Reporter {
    if (!isActive(connection) || connection.signal.aborted) throw unavailable()
    return reporterOf(connection)
  }
  const send = (
    { accessToken, baseUrl, hostToken }: Reporter,
    method: string,
    path: string,
    body?: object,
    timeoutMs?: number,
  ) =>
    httpJson(baseUrl, method, path, {
      body,
      accessToken,
      headers: { 'Content-Type': 'application/json', 'X-Local-Host-Token': hostToken },
      redirect: 'error',
      timeoutMs,
      // It may hold a file.
      maxBytes: MAX_ANSWER_BYTES,
      clock,
    })

  return {
    isActive,
    reporterOf,
    async list(connection, after) {
      const conversation = encodeIdentifier(connection.conversationId)
      const query = after === undefined ? '' : `?after=${encodeURIComponent(after)}`
      const path = `/local-bridge/conversations/${conversation}/operations${query}`
      const page = await send(activeReporter(connection), 'GET', path)
      if (!isPage(page)) throw new Error('The deployment listed no operations.')
      const { has_more, items, next_cursor }: JsonRecord = page
      return {
        items: (items as unknown[]).filter(isLocalOperation),
        next: has_more === true && text(next_cursor) && next_cursor ? next_cursor : null,
      }
    },
    async advance(connection, operationId, step, proof) {
      const path = stepPath(operationId, step)
      const answer = await send(activeReporter(connection), 'POST', path, { proof })
      if (isLocalOperation(answer) && answer.id === operationId) return answer
      throw new Error('The deployment answered with another operation.')
    },
    report: (reporter, { operationId, proof, result }) =>
      result
        ? send(reporter, 'POST', stepPath(operationId, 'result'), { proof, result })
        : send(reporter, 'POST', stepPath(operationId, 'uncertain'), { proof }),

    transfers(connection, operationId, proof) {
      const inline = (step: string, body: object) =>
        send(
          activeReporter(connection),
          'POST',
          stepPath(operationId, step),
          { proof, ...body },
          INLINE_TIMEOUT_MS,
        )
      const channel = { connection, proof, clock, reporter: () => activeReporter(connection) }
      return {
        fetchInline: () => inline('space-source', {}),
        sendInline: (content) =>
          inline('space-destination', { content_base64: content.toString('base64') }),
        fetchStream: (path, expected) =>
          fetchStream(channel, stepPath(operationId, 'space-source-stream'), path, expected),
        sendStream: (path, expected) =>
          sendStream(channel, stepPath(operationId, 'space-destination-stream'), path, expected),
      }
    },
  }
}

interface Channel {
  connection: FolderConnection
  proof: string
  clock: Clock
  /** Throws when the folder may not be used any more. */
  reporter(): Reporter
}

const UNAVAILABLE_STATUSES = [400, 403, 404, 409]

/** Downloads a large file into the folder. */
async function fetchStream(
  { clock, connection, proof, reporter }: Channel,
  endpoint: string,
  path: string,
  expected: string,
): Promise<OperationResult> {
  const { accessToken, baseUrl, hostToken } = reporter()
  const late = new AbortController()
  const cancel = clock.after(STREAM_TIMEOUT_MS, () => late.abort())
  const signal = anySignal(late.signal, connection.signal)
  try {
    const response = await fetchFromDeployment(baseUrl + endpoint, {
      method: 'POST',
      headers: {
        Authorization: `Bearer ${accessToken}`,
        'X-Local-Host-Token': hostToken,
        'Content-Type': 'application/json',
      },
      body: JSON.stringify({ proof }),
      redirect: 'error',
      signal,
    })
    const refused = refusalOf(response)
    if (refused || !response.ok || !response.body) {
      await response.body?.cancel()
      if (refused) return refusal(refused)
      throw new Error('space_source_stream_unavailable')
    }
    const copy = { sha256: expected, maxBytes: MAX_STREAM_BYTES, signal }
    try {
      return { ok: true, ...(await connection.files.copyIn(path, response.body, copy)) }
    } finally {
      // A refused path leaves the answer unread, and its connection open.
      await response.body.cancel().catch(() => undefined)
    }
  } finally {
    cancel()
  }
}

function refusalOf({ headers, ok, status }: Response): string | null {
  if (status === 413) return 'content_too_large'
  if (UNAVAILABLE_STATUSES.includes(status)) return 'space_source_unavailable'
  const length = headers.get('Content-Length')
  const isTooLong = length !== null && !(/^\d+$/.test(length) && Number(length) <= MAX_STREAM_BYTES)
  return ok && isTooLong ? 'content_too_large' : null
}

/** Uploads a large file of the folder; returns the deployment's receipt. */
async function sendStream(
  { clock, connection, proof, reporter }: Channel,
  endpoint: string,
  path: string,
  expected: string,
): Promise<unknown> {
  reporter()
  const copy = { sha256: expected, maxBytes: MAX_STREAM_BYTES, signal: connection.signal }
  const staged = await connection.files.stage(path, copy)
  try {
    const { accessToken, baseUrl, hostToken } = reporter()
    const { status, text: answer } = await sendUploadOnce({
      url: baseUrl + endpoint,
      method: 'POST',
      headers: {
        Authorization: `Bearer ${accessToken}`,
        'X-Local-Host-Token': hostToken,
        'X-Local-Claim-Proof': proof,
        'Content-Type': 'application/octet-stream',
        'Content-Length': String(staged.bytes),
      },
      body: staged.content,
      stallTimeoutMs: STREAM_TIMEOUT_MS,
      maxMs: STREAM_TIMEOUT_MS,
      clock,
      signal: connection.signal,
      onProgress: () => {},
    })
    if (status === 413) return { ok: false, code: 'content_too_large' }
    if (status < 200 || status > 299) throw new Error('space_destination_stream_unavailable')
    const receipt = parseJson(answer)
    const isStored = isRecord(receipt) && receipt.ok === true
    if (isStored && (receipt.sha256 !== expected || receipt.bytes !== staged.bytes)) {
      throw new Error('local_transfer_receipt_mismatch')
    }
    return receipt
  } finally {
    await staged.discard()
  }
}
