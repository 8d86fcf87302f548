/*
 * Checks `httpJson` and its error helpers against real local servers, from the headers sent to the
 * wording of failures. Cases start a server through `serve` or directly and keep it in `server`;
 * one that needs several closes each before the next replaces it. `failure` and `failed` bring an
 * actual and an expected error into the same plain form, so that name, code, message and status
 * are compared together.
 */
import { performJsonRequest } from '@shared/loomwellProtocol'
import { createTestClock } from '@shared/testing/testClock'
import type { ServerResponse } from 'node:http'
import { Readable } from 'node:stream'
import { gzipSync } from 'node:zlib'
import { afterEach, expect, it } from 'vitest'
import { answerJson, startTestServer, type TestServer } from '../testing/httpServer'
import { httpJson, isRetryableTransportError, serverApiBaseUrl, UploadStallError } from './index'

let server: TestServer
// Some cases start no server, and others have closed theirs already.
afterEach(() => server?.close())

const serve = async (answer: (response: ServerResponse) => void) => {
  server = await startTestServer(answer)
}
/**
 * The two handlers stand side by side in one `then`, so the error of `unreachable` is not taken
 * for the failure of the request.
 */
const failure = (request: Promise<unknown>) =>
  request.then(
    () => expect.unreachable('The request should have failed.'),
    (error: Record<string, unknown>) => ({
      name: error.name,
      code: error.code,
      message: error.message,
      status: error.status,
    }),
  )
const failed = (message: string, status?: number, code = 'backend_error') => ({
  name: 'LoomwellClientError',
  code,
  message,
  status,
})

it('sends the JSON content type with every request and a body only when there is one', async () => {
  await serve((response) => response.writeHead(204).end())
  expect(await httpJson(server.origin, 'GET', '/a')).toBeNull()
  // A `null` is a body and is sent as the text `null`; only a missing one leaves the request
  // empty.
  await httpJson(server.origin, 'POST', '/b', { body: null, accessToken: 'token' })
  expect(
    server.requests.map(({ method, url, headers, body }) => [
      `${method} ${url}`,
      headers['content-type'],
      headers.authorization,
      body.toString(),
    ]),
  ).toEqual([
    ['GET /a', 'application/json', undefined, ''],
    ['POST /b', 'application/json', 'Bearer token', 'null'],
  ])
})

it('follows redirects within the deployment, and with a secret to no other server', async () => {
  const stranger = await startTestServer((response) => answerJson(response, 'caught'))
  server = await startTestServer((response, { method, url }) => {
    // `/307/here` gives the status 307 and the place `here`. `/arrived` has no second part, so it
    // answers with the method that came through.
    const [, status, place] = url.split('/')
    const target = place === 'away' ? `${stranger.origin}/caught` : `/arrived`
    if (place) response.writeHead(Number(status), { Location: target }).end()
    else answerJson(response, method)
  })
  const ask = (method: string, path: string, options: object = {}) =>
    httpJson(server.origin, method, path, options)
  const secret = { body: { password: 'p' } }
  // A 307 keeps method and body, whereas a 302 turns the POST into a GET.
  expect(await ask('POST', '/307/here', secret)).toBe('POST')
  expect(server.requests.at(-1)?.body.toString()).toBe(JSON.stringify(secret.body))
  expect(await ask('POST', '/302/here', secret)).toBe('GET')
  expect(await ask('GET', '/302/away')).toBe('caught')
  // Forgets the permitted visit without a secret, so that the empty list below speaks for the
  // refused ones alone.
  stranger.requests.length = 0

  const refused = /points to another server/
  // A body counts as a secret even without a token.
  await expect(ask('POST', '/307/away', secret)).rejects.toThrow(refused)
  await expect(ask('GET', '/302/away', { accessToken: 'token' })).rejects.toThrow(refused)
  expect(stranger.requests).toEqual([])
  await stranger.close()
})

it.each([
  ['a blank body', (response: ServerResponse) => response.end(' \n'), null],
  ['a null', (response: ServerResponse) => response.end('null'), null],
  ['a record', (response: ServerResponse) => answerJson(response, { a: 1 }, 201), { a: 1 }],
])('answers %s', async (_, answer, value) => {
  await serve(answer)
  expect(await httpJson(server.origin, 'GET', '/')).toEqual(value)
})

it('reports what the deployment answered with its status', async () => {
  await serve((response) => response.end('<html>'))
  // The status is 200 because the deployment did answer; only its text was no JSON.
  expect(await failure(httpJson(server.origin, 'GET', '/'))).toEqual(
    failed('Loomwell returned malformed JSON', 200),
  )
  await server.close()
  await serve((response) => answerJson(response, { detail: 'Not authenticated' }, 401))
  expect(await failure(httpJson(server.origin, 'GET', '/'))).toEqual(
    failed('Not authenticated', 401, 'unauthorized'),
  )
})

it('gives up after five seconds unless told otherwise, also while the body is read', async () => {
  let arrived = () => {}
  const whenArrived = () => new Promise<void>((resolve) => (arrived = resolve))
  // Calls through a function because `arrived` is replaced in each round; passing its first value
  // would signal nobody.
  const silent = () => arrived()
  const half = (response: ServerResponse) => {
    response.write('{"a":')
    // Real time for the client to receive the head and begin reading the body.
    setTimeout(arrived, 50)
  }
  for (const [answer, timeoutMs, patienceMs] of [
    [silent, undefined, 5000],
    [half, undefined, 5000],
    [silent, 10_000, 10_000],
  ] as const) {
    await serve(answer)
    const clock = createTestClock()
    // Has to come before the request, or the server would signal the previous round.
    const waiting = whenArrived()
    const request = failure(httpJson(server.origin, 'GET', '/', { clock, timeoutMs }))
    await waiting
    // A single timer covers head and body. When it ends, the error has no status, even if the head
    // had come.
    expect(clock.pending()).toEqual([patienceMs])
    await clock.advance(patienceMs)
    expect(await request).toEqual(failed('Loomwell request timed out'))
    await server.close()
  }
})

it('gives up an answer that does not end', async () => {
  // Five MiB of spaces pack into a small answer, so the limit has to count the bytes after
  // unpacking.
  const packed = gzipSync(Buffer.alloc(5 * 1024 ** 2, ' '))
  for (const answer of [
    (response: ServerResponse) =>
      Readable.from(
        (function* () {
          for (;;) yield Buffer.alloc(1024 ** 2, ' ')
        })(),
      ).pipe(response),
    (response: ServerResponse) =>
      response.writeHead(200, { 'Content-Encoding': 'gzip' }).end(packed),
  ]) {
    await serve(answer)
    expect(await failure(httpJson(server.origin, 'GET', '/'))).toEqual(
      failed('Loomwell request failed: The answer is too long.'),
    )
    await server.close()
  }
})

it("ends with the caller's own reason when the caller cancels", async () => {
  const caller = new AbortController()
  // Cancels when the request has reached the server, so it is truly under way.
  await serve(() => caller.abort(new Error('Left')))
  const call = { baseUrl: server.origin, method: 'GET', path: '/', timeoutMs: 60_000 }
  // Any hook that is asked for an error would replace the caller's reason and fail the
  // expectation.
  const unexpected = () => new Error('Not the reason')
  const hooks = {
    onTimeout: unexpected,
    onNetwork: unexpected,
    onHttp: unexpected,
    onMalformed: unexpected,
  }
  const request = performJsonRequest({ ...call, signal: caller.signal }, hooks)
  await expect(request).rejects.toThrow('Left')
})

it('says why a deployment cannot be reached', async () => {
  await serve((response) => response.writeHead(302, { Location: '/elsewhere' }).end())
  // Kept because the same address is asked again after the server has closed, when its port
  // refuses connections.
  const { origin } = server
  expect(await failure(httpJson(origin, 'GET', '/', { redirect: 'error' }))).toEqual(
    failed(expect.stringContaining('Loomwell request failed: Failed to fetch: ')),
  )
  await server.close()
  // `fetch` puts the system's reason into the cause; `describeFailure` takes it from there and
  // sets `Failed to fetch: ` in front.
  expect(await failure(httpJson(origin, 'GET', '/'))).toEqual(
    failed(
      `Loomwell request failed: Failed to fetch: connect ECONNREFUSED ${origin.replace('http://', '')}`,
    ),
  )
})

it('tells a broken connection from every other failure', () => {
  const withCode = (code: string) => Object.assign(new Error('x'), { code })
  const retryable = [withCode('ECONNRESET'), withCode('EPIPE'), new Error('Socket hang up')]
  // A plain string is not retryable even if it spells a retryable code, since only an `Error` is
  // looked into.
  const final = [new SyntaxError('x'), withCode('ENOENT'), 'ECONNRESET', undefined]
  expect([...retryable, new UploadStallError('x')].every(isRetryableTransportError)).toBe(true)
  expect(final.some(isRetryableTransportError)).toBe(false)
})

it('refuses an address in the words of the shared rule', () => {
  // The refusal is thrown at once, not through a promise, and has no status because no deployment
  // was asked.
  expect(() => serverApiBaseUrl('')).toThrow(
    expect.objectContaining({ name: 'LoomwellClientError', status: undefined }),
  )
})
