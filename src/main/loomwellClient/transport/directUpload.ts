import { encodeIdentifier, uploadPaths } from '@shared/loomwellProtocol'
import { recordOf, textOf } from '@shared/json/records'
import { open, stat } from 'node:fs/promises'
import { askWhere, isPrivateAddress } from './connectedAddress'
import {
  isRetryableTransportError,
  LoomwellClientError,
  requestFailed,
  toLoomwellClientError,
} from './errors'
import { httpJson } from './json'
import { withOneRetry } from './retry'
import { sendUploadOnce, UPLOAD_STALL_TIMEOUT_MS } from './uploadAttempt'
import { createProgressReport, type UploadOptions } from './uploadProgress'

const STORAGE_MAX_MS = 4 * 60 * 60_000
const BEGIN_AND_COMPLETE_TIMEOUT_MS = 60_000
const READ_CHUNK_SIZE = 512 * 1024

export interface DirectUpload extends UploadOptions {
  baseUrl: string
  accessToken?: string
  filePath: string
  /** The name to store the file under. */
  filename: string
  purpose: string
}

/** Where and how the deployment wants the file's bytes. */
interface DirectUploadTicket {
  fileId: string
  uploadUrl: string
  method: string
  headers: Record<string, string>
  /** Whether the file may go to a server with this address. */
  mayGoTo(address: string): boolean
}

/** Streams a local file to the deployment's object storage. Returns the stored asset. */
export async function directUploadFile(upload: DirectUpload): Promise<unknown> {
  const { size } = await stat(upload.filePath)
  const progress = createProgressReport(size, upload)
  const store = async () => {
    const ticket = await beginUpload(upload, size)
    return { ticket, status: await storeFile(upload, ticket, size, progress.sent) }
  }
  let stored = await store()
  // A refused ticket may simply have expired while the file was waiting.
  if (stored.status === 403) stored = await store()
  if (stored.status < 200 || stored.status > 299) throw storageRefused(stored.status)
  progress.waiting()
  const asset = await completeDirectUpload(upload, stored.ticket)
  progress.done()
  return asset
}

async function beginUpload(upload: DirectUpload, size: number): Promise<DirectUploadTicket> {
  const { filename, purpose } = upload
  const body = { filename, size_bytes: size, purpose }
  const { answer, isPrivate } = await askWhere(upload.baseUrl, () =>
    postJson(upload, uploadPaths.directBegin, body),
  )
  return parseTicket(answer, { isPrivate, isPlain: isPlainHttp(upload.baseUrl) })
}

/** Sends the file to storage. Returns the status with which storage took or refused it. */
async function storeFile(
  upload: DirectUpload,
  ticket: DirectUploadTicket,
  size: number,
  onProgress: (bytesSent: number) => void,
): Promise<number> {
  const send = async (isRetry: boolean) => {
    const { status } = await sendUploadOnce({
      url: ticket.uploadUrl,
      method: ticket.method,
      headers: { ...ticket.headers, 'Content-Length': String(size) },
      body: contentOf(upload.filePath, size),
      mayConnectTo(address) {
        if (!ticket.mayGoTo(address)) throw strangePlace()
      },
      stallTimeoutMs: upload.stallTimeoutMs ?? UPLOAD_STALL_TIMEOUT_MS,
      maxMs: upload.maxMs ?? STORAGE_MAX_MS,
      clock: upload.clock,
      onProgress,
    })
    // The file exists already: the first attempt arrived whole, only its answer was lost.
    return isRetry && status === 412 ? 200 : status
  }
  try {
    return await withOneRetry(send, isRetryableTransportError, upload.clock)
  } catch (failure) {
    throw toLoomwellClientError(failure)
  }
}

/** The file as long as it was when the upload began, read through one buffer. */
async function* contentOf(path: string, size: number) {
  const buffer = Buffer.allocUnsafe(Math.min(size, READ_CHUNK_SIZE))
  const file = await open(path)
  try {
    for (let position = 0; position < size;) {
      const wanted = Math.min(size - position, buffer.length)
      const { bytesRead } = await file.read(buffer, 0, wanted, position)
      if (bytesRead === 0) throw new Error('The file became shorter while it was being sent.')
      yield buffer.subarray(0, bytesRead)
      position += bytesRead
    }
  } finally {
    await file.close()
  }
}

function completeDirectUpload(
  upload: DirectUpload,
  { fileId }: DirectUploadTicket,
): Promise<unknown> {
  const path = `${uploadPaths.directBegin}/${encodeIdentifier(fileId)}/complete`
  const gotNoAnswer = (failure: unknown) =>
    failure instanceof LoomwellClientError && failure.status === undefined
  return withOneRetry(() => postJson(upload, path), gotNoAnswer, upload.clock)
}

const postJson = (upload: DirectUpload, path: string, body?: unknown) =>
  httpJson(upload.baseUrl, 'POST', path, {
    body,
    accessToken: upload.accessToken,
    timeoutMs: BEGIN_AND_COMPLETE_TIMEOUT_MS,
    clock: upload.clock,
  })

const METHODS = ['PUT', 'POST']

interface Place {
  /** On this machine or beside it. */
  isPrivate: boolean
  /** Whoever is on the way can read along. */
  isPlain: boolean
}

function parseTicket(answer: unknown, deployment: Place): DirectUploadTicket {
  const ticket = recordOf(answer)
  const fileId = textOf(ticket.file_id)
  const uploadUrl = textOf(ticket.upload_url)
  if (!fileId || !uploadUrl) throw requestFailed('The deployment named no place for the file.')
  const method = (textOf(ticket.method) || 'PUT').toUpperCase()
  if (!METHODS.includes(method)) throw strangePlace()
  const headers = Object.entries(recordOf(ticket.headers))
  return {
    fileId,
    uploadUrl,
    method,
    headers: Object.fromEntries(
      headers
        // It chooses among the sites of a server, which is the address's part.
        .filter(([name]) => name.toLowerCase() !== 'host')
        .map(([name, value]) => [name, String(value)]),
    ),
    mayGoTo(address) {
      // No deployment of the internet sends anything to services of this machine and its neighbours.
      if (isPrivateAddress(address)) return deployment.isPrivate
      return deployment.isPlain || !isPlainHttp(uploadUrl)
    },
  }
}

const isPlainHttp = (url: string) => new URL(url).protocol === 'http:'

/** With this code the file goes to the deployment itself instead. */
const strangePlace = () =>
  new LoomwellClientError(
    'direct_upload_unsupported',
    'The deployment names a place for the file that it may not name.',
  )

const storageRefused = (status: number) =>
  new LoomwellClientError(
    'backend_error',
    `Direct upload to object storage failed with status ${status}.`,
    status,
  )
