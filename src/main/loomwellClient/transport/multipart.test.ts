/*
 * Drives multipartUpload against a local HTTP server that keeps the requests it received. Each
 * test fills `answers` before it uploads, and the index of a request picks its answer, so a
 * repeated attempt takes the next entry. Timeouts and the pause before a retry run on a test
 * clock, which the tests move by hand. The progress events of a test gather in `progress` and are
 * compared in order.
 */
import type { UploadProgressEvent } from '@shared/bridge'
import type { MultipartPart } from '@shared/loomwellProtocol'
import { createTestClock, type TestClock } from '@shared/testing/testClock'
import type { ServerResponse } from 'node:http'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { answerJson, startTestServer, type TestServer } from '../testing/httpServer'
import { multipartUpload } from './multipart'

type Answer = (response: ServerResponse) => void
const ready: Answer = (response) => answerJson(response, { id: 'a1' })
/**
 * Breaks the connection without an HTTP answer, which the client sees as a transport error.
 */
const reset: Answer = (response) => response.socket?.resetAndDestroy()
/**
 * Leaves the request open, so that only the client's own time limits can end it.
 */
const silence: Answer = () => {}

let server: TestServer
let clock: TestClock
let answers: Answer[]
let progress: UploadProgressEvent[]

beforeEach(async () => {
  clock = createTestClock()
  progress = []
  // The index goes on counting through a whole test, also when the test replaces `answers`.
  server = await startTestServer((response, _, index) => answers[index]?.(response))
})
afterEach(() => server.close())

const text = (name: string, value: string): MultipartPart => ({ type: 'field', name, value })
const file = (
  bytes: Uint8Array,
  filename = 'a.txt',
  contentType = 'text/plain',
): MultipartPart => ({
  type: 'file',
  name: 'file',
  filename,
  contentType,
  bytes,
})
const upload = (parts: MultipartPart[], options = {}) =>
  multipartUpload({
    baseUrl: server.origin,
    path: '/files',
    accessToken: 'token',
    parts,
    uploadId: 'u1',
    onProgress: (event) => progress.push(event),
    clock,
    ...options,
  })
const phases = () => progress.map(({ bytesSent, phase }) => [bytesSent, phase])

it('sends fields and files as one form and reports its way', async () => {
  answers = [ready]
  // The quote and line breaks try to leave their header line, and the bytes 0 and 255 show that
  // content is not treated as text.
  const hostile = file(new Uint8Array([0, 255]), 'a"b\r\nX: 1.txt', 'text/plain\r\nX-Own: 1')
  expect(
    await upload([text('scope', 'é'), hostile], { extraHeaders: { 'Idempotency-Key': 'k' } }),
  ).toEqual({ id: 'a1' })

  const [request] = server.requests
  const boundary = /^multipart\/form-data; boundary=(----LoomwellFormBoundary[0-9a-f]{32})$/.exec(
    request?.headers['content-type'] ?? '',
  )?.[1]
  // Latin-1 turns each byte into one character, so the two UTF-8 bytes of é appear here as two
  // characters.
  const lines = [
    `--${boundary}`,
    'Content-Disposition: form-data; name="scope"',
    '',
    'Ã©',
    `--${boundary}`,
    'Content-Disposition: form-data; name="file"; filename="a%22bX: 1.txt"',
    'Content-Type: text/plainX-Own: 1',
    '',
    '\x00\xff',
    `--${boundary}--`,
    '',
  ]
  expect(request?.body.toString('latin1')).toBe(lines.join('\r\n'))
  expect(request?.headers).toMatchObject({
    authorization: 'Bearer token',
    'idempotency-key': 'k',
    'content-length': String(request?.body.length),
  })
  const totalBytes = request?.body.length ?? 0
  expect(progress[0]).toEqual({ uploadId: 'u1', bytesSent: 0, totalBytes, phase: 'uploading' })
  // The small body fits in one slice, so the count jumps from 0 to the total, and reaching the
  // total is reported as waiting.
  expect(phases().slice(1)).toEqual([
    [totalBytes, 'waiting'],
    [totalBytes, 'done'],
  ])
})

it('reports every slice of a large file', async () => {
  answers = [ready]
  await upload([file(new Uint8Array(600_000))])
  // The third slice ends at the full length, past 600,000 because of the form's own lines, and is
  // reported as waiting.
  expect(phases().slice(0, 3)).toEqual([
    [0, 'uploading'],
    [262_144, 'uploading'],
    [524_288, 'uploading'],
  ])
})

it('never repeats what the deployment refused, nor reports it done', async () => {
  answers = [(response) => answerJson(response, { detail: 'Too large' }, 413)]
  await expect(upload([], { idempotencyKey: 'k' })).rejects.toMatchObject({
    code: 'backend_error',
    message: 'Too large',
    status: 413,
  })
  // The first entry only fills the place of the request already answered with 413; the page goes
  // to the second request.
  answers = [silence, (response) => response.end('<html>')]
  await expect(upload([], { idempotencyKey: 'k' })).rejects.toMatchObject({
    message: expect.stringMatching(/^Loomwell request failed: .*JSON/),
    status: undefined,
  })
  expect(server.requests).toHaveLength(2)
  expect(phases().flat()).not.toContain('done')
})

it('repeats a broken upload once, and only under a key', async () => {
  // One list serves three uploads: the first takes reset and ready, the second two resets, and the
  // third, which has no key, the last reset.
  answers = [reset, ready, reset, reset, reset]
  const first = upload([text('a', 'b')], { idempotencyKey: 'k' })
  await pause()
  expect(await first).toEqual({ id: 'a1' })
  expect(server.requests[0]?.body).toEqual(server.requests[1]?.body)

  const broken = {
    code: 'backend_error',
    message: expect.stringMatching(/^Loomwell request failed: /),
  }
  // The expectation is attached before the pause, so the rejection has a handler when it comes.
  const second = expect(upload([], { idempotencyKey: 'k' })).rejects.toMatchObject(broken)
  await pause()
  await second
  await expect(upload([])).rejects.toMatchObject(broken)
  expect(server.requests).toHaveLength(5)
})

it.each([
  ['nothing moves', 30_000, 600_000, 'Upload stalled — no data flowed for 30s.'],
  ['it takes too long', 900_000, 600_000, 'Upload exceeded the 10 minute ceiling.'],
])('gives up when %s', async (_, stallTimeoutMs, maxMs, message) => {
  answers = [silence]
  const result = expect(upload([], { stallTimeoutMs, maxMs })).rejects.toMatchObject({
    code: 'backend_error',
    message,
    status: undefined,
  })
  await vi.waitFor(() => expect(server.requests).toHaveLength(1))
  // The smaller limit runs out first: 30,000 ms in the first row, 600,000 ms in the second.
  await clock.advance(Math.min(stallTimeoutMs, maxMs))
  await result
  // Both timers must be cancelled when an attempt ends, whichever of them ended it.
  expect(clock.pending()).toEqual([])
})

/** Waits until the client pauses before its retry, then lets the pause pass. */
async function pause() {
  // A single pending timer of 1000 ms also shows that the failed attempt has cleared its own.
  await vi.waitFor(() => expect(clock.pending()).toEqual([1000]))
  await clock.advance(1000)
}
