/*
 * Runs `directUploadFile` against two local servers, one playing the deployment and one its object
 * storage. A case scripts their answers in `storageSteps` and `completionSteps`; the handlers take
 * one step per request, so the order of the steps is the order of the attempts. What was sent is
 * then read from the requests that the servers recorded. In `upload`, time comes from a test
 * clock, so pauses and timeouts end only when a case moves it.
 */
import type { UploadProgressEvent } from '@shared/bridge'
import { createTestClock, type TestClock } from '@shared/testing/testClock'
import { once } from 'node:events'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { createServer, type AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { answerJson, startTestServer, type TestServer } from '../testing/httpServer'
import { directUploadFile } from './directUpload'

/** What a server does with the next request: answer a status, drop the connection, or say nothing. */
type Step = number | 'drop' | 'silence'

/**
 * Longer than one read of 524,288 bytes, so a second piece of 75,712 bytes follows. The first
 * length is no multiple of three, so reading from the start again would break the pattern.
 */
const CONTENT = Buffer.alloc(600_000, 'abc')
const refusal = (status: number) => ({
  code: 'backend_error',
  message: `Direct upload to object storage failed with status ${status}.`,
  status,
})

let directory: string
let clock: TestClock
let deployment: TestServer
let storage: TestServer
let storageSteps: Step[]
let completionSteps: Step[]
let progress: UploadProgressEvent[]

beforeEach(async () => {
  directory = await mkdtemp(join(tmpdir(), 'loomwell-upload-'))
  clock = createTestClock()
  progress = []
  completionSteps = [200]
  storage = await startTestServer((response) => {
    const step = storageSteps.shift()
    if (typeof step === 'number') response.writeHead(step).end()
    else if (step === 'drop') response.socket?.resetAndDestroy()
  })
  deployment = await startTestServer((response, { url }) => {
    if (url === '/files/uploads') {
      // The current request is counted already, so the first ticket has the number 1. The slash in
      // the id shows whether the completion's path encodes it.
      const ticket = deployment.requests.length
      return answerJson(response, {
        file_id: `f/${ticket}`,
        upload_url: `${storage.origin}/bucket?ticket=${ticket}`,
        headers: { 'Content-Type': 'text/x-own', 'x-Amz-Meta': 'm', HOST: 'other.example' },
      })
    }
    const step = completionSteps.shift()
    if (typeof step === 'number') answerJson(response, { id: 'asset', url }, step)
  })
})
afterEach(async () => {
  await Promise.all([deployment.close(), storage.close(), rm(directory, { recursive: true })])
})

async function upload(content = CONTENT) {
  const filePath = join(directory, 'local.txt')
  await writeFile(filePath, content)
  return directUploadFile({
    baseUrl: deployment.origin,
    accessToken: 'token',
    filePath,
    filename: 'report.txt',
    purpose: 'chat_attachment',
    onProgress: (event) => progress.push(event),
    clock,
  })
}
/** Lets every pause between attempts pass, however many there are. */
async function skipPauses<T>(work: Promise<T>): Promise<T> {
  let over = false
  const finished = work.finally(() => (over = true))
  // The loop may still be waiting when the work fails, and Node.js would then report an unhandled
  // rejection. The caller gets the failure from `finished` all the same.
  finished.catch(() => {})
  while (!over) {
    await new Promise((resolve) => setTimeout(resolve, 5))
    // Moves on only when the nearest timer has exactly 1000 ms left, so a request's timeout of
    // 60,000 ms is not set off.
    if (clock.pending()[0] === 1000) await clock.advance(1000)
  }
  return finished
}
const calls = (server: TestServer) => server.requests.map(({ method, url }) => `${method} ${url}`)

it('streams the file to storage with exactly the headers of the ticket', async () => {
  storageSteps = [200]
  expect(await upload()).toEqual({ id: 'asset', url: '/files/uploads/f%2F1/complete' })
  expect(deployment.requests[0]?.headers.authorization).toBe('Bearer token')
  expect(JSON.parse(String(deployment.requests[0]?.body))).toEqual({
    filename: 'report.txt',
    size_bytes: CONTENT.length,
    purpose: 'chat_attachment',
  })
  const [put] = storage.requests
  expect(calls(storage)).toEqual(['PUT /bucket?ticket=1'])
  expect(put?.body.equals(CONTENT)).toBe(true)
  // An exact match: the token does not reach the storage, the ticket's HOST gives way to the real
  // one, and the length is declared.
  expect(put?.headers).toEqual({
    host: storage.origin.slice('http://'.length),
    connection: 'close',
    'content-type': 'text/x-own',
    'x-amz-meta': 'm',
    'content-length': String(CONTENT.length),
  })
  expect(progress.at(0)).toMatchObject({ bytesSent: 0, phase: 'uploading' })
  expect(progress.at(-1)).toMatchObject({ bytesSent: CONTENT.length, phase: 'done' })
  expect(new Set(progress.map(({ uploadId }) => uploadId)).size).toBe(1)
})

// In the first row, 403 uses up the first ticket. Under the second the connection drops, and the
// 412 of the retry counts as 200. A 412 on a ticket's first attempt stays a refusal, even if an
// earlier ticket lost a connection. A 500 is not retried, and a second 403 is final.
it.each<[name: string, steps: Step[], begins: number, failure?: object]>([
  ['an expired ticket, a lost answer and the file already there', [403, 'drop', 412], 2],
  ['a lost connection under each ticket', ['drop', 403, 'drop', 200], 2],
  ['a file that exists although it was never sent', [412], 1, refusal(412)],
  ['a file that exists under a fresh ticket', ['drop', 403, 412], 2, refusal(412)],
  ['two refused tickets', [403, 403], 2, refusal(403)],
  ['a failing storage', [500], 1, refusal(500)],
  ['two lost connections', ['drop', 'drop'], 1, { status: undefined }],
])('copes with %s', async (_, steps, begins, failure) => {
  // A copy, because the server empties its list and the length of `steps` is compared below.
  storageSteps = [...steps]
  const result = skipPauses(upload())
  await (failure
    ? expect(result).rejects.toMatchObject(failure)
    : expect(result).resolves.toMatchObject({ id: 'asset' }))
  expect(calls(deployment).filter((call) => call.endsWith('/files/uploads'))).toHaveLength(begins)
  expect(calls(deployment).filter((call) => call.endsWith('/complete'))).toHaveLength(
    failure ? 0 : 1,
  )
  expect(storage.requests).toHaveLength(steps.length)
})

// Private addresses are judged before plain HTTP is, so the `http:` base URL of the second row
// changes nothing. DELETE is refused while the ticket is parsed, before anything connects.
it.each([
  ['to a service of this machine', 'https://loomwell.example', '127.0.0.1', 'PUT'],
  ['there by a name', 'http://loomwell.example', 'localhost', 'PUT'],
  ['by a method that stores nothing', 'http://127.0.0.1', '127.0.0.1', 'DELETE'],
])('sends nothing %s that a deployment chose', async (_, baseUrl, host, method) => {
  const received = vi.fn()
  const service = createServer((socket) => socket.on('data', received)).listen(0, '127.0.0.1')
  await once(service, 'listening')
  const { port } = service.address() as AddressInfo
  const ticket = { file_id: 'f', upload_url: `http://${host}:${port}/`, method }
  // The stub opens no connection, so `askWhere` notes no address and the deployment does not count
  // as private.
  vi.stubGlobal('fetch', async () => Response.json(ticket))
  const file = { filePath: fileURLToPath(import.meta.url), filename: 'a', purpose: 'p' }
  await expect(directUploadFile({ baseUrl, ...file })).rejects.toMatchObject({
    code: 'direct_upload_unsupported',
  })
  vi.unstubAllGlobals()
  service.close()
  await once(service, 'close')
  expect(received).not.toHaveBeenCalled()
})

it('asks again for a completion that nobody answered, but not for a refused one', async () => {
  storageSteps = [200, 200]
  completionSteps = ['silence', 200, 409]
  const result = skipPauses(upload())
  await vi.waitFor(() => expect(deployment.requests).toHaveLength(2))
  // Times out the unanswered completion. The five requests are begin, completion and repeated
  // completion, then begin and the completion refused with 409.
  await clock.advance(60_000)
  expect(await result).toMatchObject({ id: 'asset' })
  await expect(upload()).rejects.toMatchObject({ status: 409 })
  expect(deployment.requests).toHaveLength(5)
})

it('says why a file cannot be read, and does not try again', async () => {
  // `stat` accepts a directory, so a ticket is fetched before reading fails, with a code that is
  // not retryable.
  const unreadable = { filePath: directory, filename: 'a', purpose: 'p' }
  await expect(
    directUploadFile({ baseUrl: deployment.origin, ...unreadable }),
  ).rejects.toMatchObject({ message: expect.stringMatching(/^Loomwell request failed: EISDIR/) })
  expect(calls(deployment)).toEqual(['POST /files/uploads'])
})

it('stores an empty file, and nothing of a missing one', async () => {
  storageSteps = [200]
  await upload(Buffer.alloc(0))
  expect(progress.map(({ bytesSent, phase }) => [bytesSent, phase])).toEqual([
    [0, 'uploading'],
    [0, 'waiting'],
    [0, 'done'],
  ])
  // `stat` fails before the first request, so the error of Node.js arrives unchanged and the count
  // stays at the empty file's two requests.
  const missing = { filePath: join(directory, 'missing'), filename: 'a', purpose: 'p' }
  await expect(directUploadFile({ baseUrl: deployment.origin, ...missing })).rejects.toMatchObject({
    code: 'ENOENT',
  })
  expect(deployment.requests).toHaveLength(2)
})
