/*
 * Builds a multipart form in memory, sends it in slices and reads the JSON that comes back. Since
 * the body is complete before the first attempt, its length can be announced and a retry sends the
 * same bytes under the same boundary. One progress report serves both attempts, so the count
 * starts again from 0 under the same id when the upload is repeated. Failures leave through
 * toLoomwellClientError.
 */
import { parseJson } from '@shared/json/records'
import { detailOfStrayPage, type MultipartPart } from '@shared/loomwellProtocol'
import { randomBytes } from 'node:crypto'
import {
  clientErrorFromStatusAndText,
  isRetryableTransportError,
  LoomwellClientError,
  toLoomwellClientError,
} from './errors'
import { withOneRetry } from './retry'
import { sendUploadOnce, UPLOAD_STALL_TIMEOUT_MS } from './uploadAttempt'
import { createProgressReport, type UploadOptions } from './uploadProgress'

/**
 * This is also the step in which progress is counted.
 */
const UPLOAD_WRITE_CHUNK_SIZE = 256 * 1024
const MULTIPART_MAX_MS = 10 * 60_000

export interface MultipartUpload extends UploadOptions {
  baseUrl: string
  path: string
  accessToken?: string
  parts: MultipartPart[]
  /** The deployment takes two uploads with one key for the same, so a lost connection is retried. */
  idempotencyKey?: string
  extraHeaders?: Record<string, string>
}

/** Posts a form with files. Returns the deployment's JSON, or null for a blank answer. */
export async function multipartUpload(upload: MultipartUpload): Promise<unknown> {
  const { accessToken, idempotencyKey, clock } = upload
  const { body, boundary } = buildMultipartBody(upload.parts)
  const progress = createProgressReport(body.length, upload)
  // The extra headers come last and so replace a standard one of the same name.
  const headers = {
    ...(accessToken && { Authorization: `Bearer ${accessToken}` }),
    'Content-Type': `multipart/form-data; boundary=${boundary}`,
    'Content-Length': String(body.length),
    ...upload.extraHeaders,
  }
  // Each attempt asks slicesOf for a new generator, because a used one would yield nothing on the
  // retry.
  const send = () =>
    sendUploadOnce({
      url: upload.baseUrl + upload.path,
      method: 'POST',
      headers,
      body: slicesOf(body),
      stallTimeoutMs: upload.stallTimeoutMs ?? UPLOAD_STALL_TIMEOUT_MS,
      maxMs: upload.maxMs ?? MULTIPART_MAX_MS,
      clock,
      onProgress: progress.sent,
    })
  const mayRetry = (failure: unknown) => !!idempotencyKey && isRetryableTransportError(failure)
  try {
    const { status, text } = await withOneRetry(send, mayRetry, clock)
    // This check stands outside withOneRetry, so a refusal such as 413 is not sent again.
    if (status < 200 || status > 299) throw clientErrorFromStatusAndText(status, text)
    const answer = text.trim() ? parseAnswer(text) : null
    // Reported only after the answer was parsed; after a malformed one the upload never counts as
    // done.
    progress.done()
    return answer
  } catch (failure) {
    throw toLoomwellClientError(failure)
  }
}

function parseAnswer(text: string): unknown {
  const answer = parseJson(text)
  // Compared with undefined, because null is a valid JSON answer.
  if (answer !== undefined) return answer
  const message = 'Loomwell request failed: The answer is not JSON.'
  throw new LoomwellClientError('backend_error', message, undefined, detailOfStrayPage(text))
}

/** The whole form in one buffer, with the boundary that separates its parts. */
function buildMultipartBody(parts: MultipartPart[]): { body: Buffer; boundary: string } {
  // Sixteen random bytes make 32 hex digits, so the parts are not searched for a clash.
  const boundary = `----LoomwellFormBoundary${randomBytes(16).toString('hex')}`
  // The blank line after the headers and the line break after the content belong to the format;
  // the bytes between them stay unchanged.
  const sections = parts.flatMap((part) => [
    Buffer.from(`--${boundary}\r\n${partHeaders(part)}\r\n\r\n`),
    part.type === 'file' ? part.bytes : Buffer.from(part.value),
    Buffer.from('\r\n'),
  ])
  return { body: Buffer.concat([...sections, Buffer.from(`--${boundary}--\r\n`)]), boundary }
}

function partHeaders(part: MultipartPart): string {
  const disposition = `Content-Disposition: form-data; name=${quoted(part.name)}`
  if (part.type === 'field') return disposition
  const contentType = withoutLineBreaks(part.contentType) || 'application/octet-stream'
  return `${disposition}; filename=${quoted(part.filename)}\r\nContent-Type: ${contentType}`
}

// A line break in a name or type would let a file write headers of its own.
const withoutLineBreaks = (value: string) => value.replace(/[\r\n]/g, '')
/**
 * The name a"b becomes "a%22b", so a quote cannot end the value early.
 */
const quoted = (value: string) => `"${withoutLineBreaks(value).replace(/"/g, '%22')}"`

/**
 * Yields views of the body, not copies, so the buffer must not change during an attempt. A body of
 * 600,000 bytes gives slices of 262,144, 262,144 and 75,712.
 */
function* slicesOf(body: Buffer) {
  for (let start = 0; start < body.length; start += UPLOAD_WRITE_CHUNK_SIZE) {
    yield body.subarray(start, start + UPLOAD_WRITE_CHUNK_SIZE)
  }
}
