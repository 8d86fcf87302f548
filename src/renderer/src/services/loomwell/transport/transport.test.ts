/*
 * Checks how a transport sends requests and named commands, and how its failures are worded for
 * people. The request tests go over HTTP to a deployment started once for them, whose faults shape
 * the answers and whose traffic shows what arrived; one of them puts a mock in place of fetch. The
 * command tests replace the main process with a function behind the bridge. The tables at the end
 * need no transport: they feed raw texts and errors straight to the functions that rebuild and
 * word a failure.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { atEnd } from '@shared/testing/atEnd'
import { startDeployment } from '@shared/testing/startDeployment'
import { apiBaseUrl } from '@shared/loomwellProtocol'
import { createTestClock } from '@shared/testing/testClock'
import { testSession } from '@shared/testing/testSession'
import { holdFirstScreen } from '@renderer/kit/lib/firstScreen'
import { systemClock } from '@shared/time/clock'
import {
  parseLoomwellHttpError,
  createLoomwellTransport,
  failureMessage,
  formatLoomwellError,
  isOutcomeUnknown,
  isUnreachable,
  LoomwellHttpError,
  rehydrateIpcError,
  type TransportPlatform,
} from '.'

/**
 * Without a bridge, `runCommand` hands its work to `webCommands`.
 */
const onWeb: TransportPlatform = {
  clock: systemClock,
  // Makes a GET of the command name, so that "loomwell_health" asks for "/health"; arguments and
  // signal are ignored.
  webCommands: (transport, command) =>
    transport.fetchLoomwellJson(command.replace('loomwell_', '/')),
}
/**
 * The async wrapper lets a test answer with a plain value, since the transport awaits a promise
 * from the bridge.
 */
const onDesktop = (invoke: (command: string, args?: object) => unknown): TransportPlatform => ({
  ...onWeb,
  bridge: { invoke: async (command, args) => invoke(command, args) },
})
/**
 * Stands for an answer that does not come; as a promise of `never` it fits wherever a promise of
 * something is wanted.
 */
const never = () => new Promise<never>(() => undefined)

const deployment = await startDeployment()
// The deployment is shared, so a fault left over or a request counted earlier would otherwise leak
// into the next test.
beforeEach(() => {
  deployment.faults.clear()
  deployment.traffic.clear()
})

describe('requests to a deployment', () => {
  // Each call gives a session of its own, so that renewing a token or ending one session leaves
  // the others alone. Its base address ends in "/v1", which is why "/health" is looked for as
  // "/v1/health" in the traffic.
  const session = () => testSession(apiBaseUrl(deployment.origin))

  it('carry the newest token of their session, and none when they are public', async () => {
    const maria = session()
    const transport = createLoomwellTransport(maria, onWeb)
    // Renewed after the transport was made: it has to ask the session for the token at each
    // request, for "token-0" kept from the start would fail here.
    maria.renewToken()
    await transport.runCommand('loomwell_health', {})
    await transport.fetchLoomwellJson('/health', { isPublic: true })
    const sent = deployment.traffic.to('GET', '/v1/health').map(({ headers }) => headers)
    expect(sent.map(({ authorization }) => authorization)).toEqual(['Bearer token-1', undefined])
  })

  it('tell the code, status and detail of a refusal', async () => {
    const answer = { status: 409, body: { code: 'active_runs', message: 'Busy', details: [1] } }
    // Twice, because the JSON request and the form below take separate ways through the transport
    // and must both end in the same error.
    deployment.faults.add({ answer, times: 2 })
    const transport = createLoomwellTransport(session(), onWeb)
    const refusal = {
      name: 'LoomwellHttpError',
      message: 'active_runs: Busy',
      code: 'active_runs',
      httpStatus: 409,
      detail: [1],
    }
    await expect(transport.fetchLoomwellJson('/agents/1')).rejects.toMatchObject(refusal)
    await expect(transport.fetchLoomwellForm('/files', new FormData())).rejects.toMatchObject(
      refusal,
    )
  })

  it('are given up when nothing comes any more, but not while an answer is on its way', async () => {
    vi.useFakeTimers()
    atEnd(() => void vi.useRealTimers())
    const pieces = new TransformStream<Uint8Array, Uint8Array>()
    const writer = pieces.writable.getWriter()
    vi.spyOn(globalThis, 'fetch').mockResolvedValue(new Response(pieces.readable))
    const transport = createLoomwellTransport(session(), onWeb)
    const slow = transport.fetchLoomwellJson('/agents')
    // The pieces take 3 × 20 = 60 seconds, twice the read limit of 30, but no silence lasts longer
    // than 20. A limit on the whole request would fail here; one on the silence does not.
    for (const piece of ['[1', ',2', ']']) {
      await writer.write(new TextEncoder().encode(piece))
      await vi.advanceTimersByTimeAsync(20_000)
    }
    await writer.close()
    expect(await slow).toEqual([1, 2])

    vi.mocked(fetch).mockReturnValue(never())
    // The failure is caught at once, because it comes while the timers are being advanced, before
    // anything awaits the request. Its message, "Loomwell request timed out", is what
    // `isUnreachable` recognises.
    const lost = transport.fetchLoomwellJson('/agents').catch((failure: unknown) => failure)
    await vi.advanceTimersByTimeAsync(30_000)
    expect(isUnreachable(await lost)).toBe(true)
  })

  it('say that a sign-in page of the network has answered, however they were made', async () => {
    const body = '\n<!doctype html><title>Hotel</title>'
    for (const status of [200, 401, 403]) {
      for (const path of ['/v1/agents', '/v1/pictures'])
        deployment.faults.add({ path, answer: { status, body } })
    }
    const transport = createLoomwellTransport(session(), onWeb)
    // In the program the failure arrives as a reply and not as a rejection; its detail has to
    // survive the way through the envelope for the page to be recognised.
    const inProgram = createLoomwellTransport(
      session(),
      onDesktop(() => ({
        __LWE__:
          '{"code":"backend_error","status":200,"message":"Loomwell returned malformed JSON","detail":{"reason":"stray_page"}}',
      })),
    )
    const failures = await Promise.all(
      [
        ...[1, 2, 3].flatMap(() => [
          transport.fetchLoomwellJson('/agents'),
          transport.fetchLoomwellForm('/pictures', new FormData()),
        ]),
        inProgram.runCommand('schedules.get', {}),
      ].map((request) =>
        request.then(
          () => null,
          (failure: unknown) => failure,
        ),
      ),
    )
    for (const failure of failures) {
      expect(formatLoomwellError(failure)).toMatch(/^Server could not be reached: a sign-in page/)
      // Going by the status alone, 401 and 403 would be refusals with a known outcome. Here the
      // deployment itself never answered, so the outcome has to stay unknown.
      expect([isUnreachable(failure), isOutcomeUnknown(failure)]).toEqual([true, true])
    }
  })

  it('end the wait with the session, and leave the request to take its course', async () => {
    const maria = session()
    const body = { email: 'maria@northlight.example', password: 'wrong' }
    const transport = createLoomwellTransport(maria, onWeb)
    deployment.faults.add({ path: '/v1/auth/login', delayMs: 50 })
    const answer = transport.fetchLoomwellJson('/auth/login', { method: 'POST', jsonBody: body })
    // Ends the session right after the call, with no await between. The request is out already
    // only because `whileSignedIn` awaits nothing when there is no first screen to wait for; an
    // await there would let the end come first, and nothing would be sent.
    maria.end()
    await expect(answer).rejects.toMatchObject({ name: 'AbortError' })
    // The caller's wait is over before the delayed answer, so the traffic is polled until the
    // deployment has recorded its 401 for the wrong password.
    await expect
      .poll(() => deployment.traffic.to('POST', '/v1/auth/login').at(-1)?.status)
      .toBe(401)

    const sent = deployment.traffic.requests.length
    const late = await Promise.allSettled([
      transport.fetchLoomwellJson('/health'),
      transport.fetchLoomwellForm('/files', new FormData()),
      transport.runCommand('loomwell_health', {}),
    ])
    expect(late).toMatchObject(Array(3).fill({ reason: { name: 'AbortError' } }))
    expect(deployment.traffic.requests).toHaveLength(sent)
  })

  it('wait until the first screen is painted, unless it is there for signing in', async () => {
    const show = holdFirstScreen()
    // Lets the screen go even if an expectation fails earlier, so that later requests with a token
    // are not held up.
    atEnd(() => show(async () => undefined))
    const ask = (of: object) =>
      createLoomwellTransport(
        { apiBase: apiBaseUrl(deployment.origin), ...of },
        onWeb,
      ).fetchLoomwellJson('/health')
    const health = () => deployment.traffic.to('GET', '/v1/health').length
    // Without an access token there is nothing to wait for, so this completes while the screen is
    // still held back. The request of a session is counted only once `show` has run.
    await ask({})
    const answer = ask(session())
    expect(health()).toBe(1)
    await show(async () => undefined)
    await answer
    expect(health()).toBe(2)
  })

  it('show the token to no other server than the deployment', async () => {
    const other = await startDeployment()
    const transport = createLoomwellTransport(session(), onWeb)
    // Both servers answer alike and differ only in their origin, which decides whether the token
    // goes along.
    for (const { origin } of [deployment, other]) {
      expect(await transport.fetchLoomwellFile(`${origin}/v1/health`)).toMatchObject({
        contentType: 'application/json',
      })
    }
    const shown = [deployment, other].map(
      ({ traffic }) => traffic.to('GET', '/v1/health').at(-1)?.headers.authorization,
    )
    expect(shown).toEqual(['Bearer token-0', undefined])
  })

  it('give up an upload after two minutes, unless its caller did before', async () => {
    const clock = createTestClock()
    const transport = createLoomwellTransport(session(), { ...onWeb, clock })
    deployment.faults.add({ delayMs: 60_000, times: 2 })
    const caller = new AbortController()
    const late = transport.fetchLoomwellForm('/files', new FormData())
    const cancelled = transport.fetchLoomwellForm('/files', new FormData(), {
      signal: caller.signal,
    })
    // Gathered before the clock moves, so that both rejections have a handler by the time they
    // happen.
    const outcomes = Promise.allSettled([late, cancelled])
    await clock.advance(60_000)
    // Halfway to the limit of 120 seconds. The caller's own reason has to come through, while the
    // other upload runs to the limit and gets the wording of a timeout.
    caller.abort(new Error('changed my mind'))
    await clock.advance(60_000)
    expect(await outcomes).toMatchObject([
      { reason: { message: 'The upload timed out — please try again.', code: 'backend_error' } },
      { reason: { message: 'changed my mind' } },
    ])
  })
})

describe('commands of a window of the program', () => {
  it('carry the token of their session over any other', async () => {
    const sent: unknown[] = []
    const transport = createLoomwellTransport(
      testSession('https://a.example/v1'),
      onDesktop((...call) => sent.push(call)),
    )
    // The arguments bring a token of their own; the session's is spread in after them and so
    // replaces it.
    await transport.runCommand('schedules.get', { accessToken: 'token of before', id: 7 })
    expect(sent).toEqual([['schedules.get', { accessToken: 'token-0', id: 7 }]])
  })

  it('end for a caller who stops waiting, whatever the main process does', async () => {
    const caller = new AbortController()
    const maria = testSession('https://a.example/v1')
    const transport = createLoomwellTransport(maria, onDesktop(never))
    const aborted = { name: 'AbortError', message: 'Aborted' }
    const answer = transport.runCommand('schedules.get', {}, caller.signal)
    caller.abort()
    await expect(answer).rejects.toMatchObject(aborted)
    // The signal is aborted already when this call is made, which must end it just as an abort
    // during the wait does.
    await expect(transport.runCommand('schedules.get', {}, caller.signal)).rejects.toMatchObject(
      aborted,
    )
    const other = transport.runCommand('schedules.get', {})
    maria.end()
    await expect(other).rejects.toMatchObject(aborted)
  })

  it('fail with what the main process knows of the failure', async () => {
    const failure = { code: 'not_found', status: 404, message: 'Not found' }
    const transport = createLoomwellTransport(
      testSession('https://a.example/v1'),
      onDesktop(() => ({ __LWE__: JSON.stringify(failure) })),
    )
    await expect(transport.runCommand('schedules.get', {})).rejects.toMatchObject({
      message: 'not_found: Not found',
      code: 'not_found',
      httpStatus: 404,
    })
  })
})

// The first text has a line break inside the envelope, which the pattern has to span, and both
// `details` and `detail`, of which the former wins. Without a status it is 0, without a code the
// message gets no prefix, and an envelope that does not parse leaves the whole text as the
// message.
it.each([
  {
    raw: 'Error invoking remote method: __LWE__:{"code":"active_runs",\n"message":"Busy","details":[1],"detail":2}',
    error: { message: 'active_runs: Busy', code: 'active_runs', httpStatus: 0, detail: [1] },
  },
  {
    raw: '__LWE__:{"status":500}',
    error: { message: 'Loomwell request failed', code: undefined, httpStatus: 500 },
  },
  {
    raw: 'Failed: __LWE__:{broken}',
    error: { message: 'Failed: __LWE__:{broken}', httpStatus: 0 },
  },
  { raw: 'No active Instance.', error: { message: 'No active Instance.', code: undefined } },
])('reads the failure in $raw', ({ raw, error }) => {
  expect(rehydrateIpcError(raw)).toMatchObject(error)
})

const httpError = (code: string, message: string) => new LoomwellHttpError(message, code)

// The code in front is dropped whatever its case, and a message that is only the code falls back
// to a fixed wording or the bare label. A lost connection is recognised before the code is looked
// at, so "backend_error" does not get the label there.
it.each([
  [httpError('unauthorized', 'unauthorized: Not signed in'), 'Server Error: Not signed in'],
  [httpError('unauthorized', 'UNAUTHORIZED: Not signed in'), 'Server Error: Not signed in'],
  [httpError('not_found', 'Gone'), 'Server Error: Gone'],
  [httpError('validation_failed', 'validation_failed: No title'), 'Validation error: No title'],
  [httpError('validation_failed', 'validation_failed: '), 'Validation error'],
  [httpError('space_conflict', 'space_conflict: Name taken'), 'Name taken'],
  [httpError('space_conflict', 'space_conflict: '), 'Space name is already in use.'],
  [httpError('backend_error', 'Loomwell request timed out'), 'Server could not be reached'],
  [new TypeError('Failed to fetch'), 'Server could not be reached'],
  // A browser that lost the connection in the middle of an answer.
  [new TypeError('network error'), 'Server could not be reached'],
  [new Error('Chat command socket failed.'), 'The connection to Loomwell was lost.'],
  [
    httpError('backend_error', 'backend_error: Loomwell returned malformed JSON'),
    'The answer of the server could not be read.',
  ],
  // A deployment that sends data in place of a message.
  [parseLoomwellHttpError('{}', 403), 'Server Error: You have no access to this (403).'],
  [
    parseLoomwellHttpError('[1]', 400),
    'Validation error: The deployment refused the request (400).',
  ],
  // An older one that does not know the request.
  [
    parseLoomwellHttpError('{"detail":"Method Not Allowed"}', 405),
    'Server Error: The deployment does not offer this yet (405).',
  ],
  [new Error(''), 'Server Error'],
  ['Boom', 'Server Error: Boom'],
  [null, 'Server Error'],
])('words %j as %j', (error, line) => {
  expect(formatLoomwellError(error)).toBe(line)
})

const refusal = new LoomwellHttpError('conflict: Name taken', 'conflict', 409)
/**
 * 507 lies outside 400 to 499, so this is no refusal: without a fallback it is labelled, whereas
 * the 409 above speaks for itself.
 */
const breakdown = new LoomwellHttpError('backend_error: Out of space', 'backend_error', 507)

// "Upload failed" contains "load failed", yet only a message that is exactly "Load failed" counts
// as a lost connection. The fallback appears just for the empty error and null, which have no
// words of their own.
it.each([
  // Beside what has failed,            and where nothing else names it.
  [refusal, 'Name taken', 'Name taken'],
  [breakdown, 'Out of space', 'Server Error: Out of space'],
  [new TypeError('Failed to fetch'), 'Server could not be reached', 'Server could not be reached'],
  [new TypeError('Load failed'), 'Server could not be reached', 'Server could not be reached'],
  [new Error('Upload failed'), 'Upload failed', 'Server Error: Upload failed'],
  ['Boom', 'Boom', 'Server Error: Boom'],
  [new Error(''), 'It could not be saved.', 'Server Error'],
  [null, 'It could not be saved.', 'Server Error'],
])('lets %j speak for itself', (failure, beside, alone) => {
  expect([failureMessage(failure, 'It could not be saved.'), failureMessage(failure)]).toEqual([
    beside,
    alone,
  ])
})
