/*
 * Checks `downloadAsset` against a local server whose handler is written anew for each case: what
 * is sent, what comes back, and how failures are worded. `download` starts the server and leaves
 * it in `server`, where `afterEach` finds it. Time stands still unless a case passes its own clock
 * and moves it.
 */
import { createTestClock } from '@shared/testing/testClock'
import type { ServerResponse } from 'node:http'
import { afterEach, expect, it, vi } from 'vitest'
import { downloadAsset } from './downloadAsset'
import { answerJson, startTestServer, type TestServer } from '../testing/httpServer'

let server: TestServer
afterEach(() => server.close())

const download = async (answer: (response: ServerResponse) => void, clock = createTestClock()) => {
  server = await startTestServer(answer)
  return downloadAsset(`${server.origin}/asset`, 'token', clock)
}
const timedOut = { code: 'backend_error', message: 'Loomwell request timed out', status: undefined }

it('answers the bytes with their type and access, sending nothing but the token', async () => {
  const headers = { 'Content-Type': 'image/png', 'X-Loomwell-Access-Source': 'company_wide' }
  const content = Buffer.alloc(300_000, 'png')
  const asset = await download((response) => response.writeHead(200, headers).end(content))
  expect(Buffer.from(asset.bytes).equals(content)).toBe(true)
  expect(asset).toMatchObject({ contentType: 'image/png', accessSource: 'company_wide' })
  expect(server.requests[0]?.headers).toMatchObject({ authorization: 'Bearer token' })
  // `httpJson` sends a JSON type with every request; a download has no body to describe.
  expect(server.requests[0]?.headers['content-type']).toBeUndefined()
})

it('answers an empty asset without type', async () => {
  const asset = await download((response) => response.end())
  expect(asset).toEqual({ bytes: new Uint8Array(), contentType: '', accessSource: undefined })
})

it('passes on what the deployment says', async () => {
  const gone = download((response) => answerJson(response, { detail: 'Gone' }, 404))
  await expect(gone).rejects.toMatchObject({ code: 'not_found', message: 'Gone', status: 404 })
})

it('refuses a file that would fill the memory, before it comes', async () => {
  // Only one byte of the declared 600 MiB is sent and the clock stands still, so the refusal can
  // come from the declared length alone.
  const huge = download((response) =>
    response.writeHead(200, { 'Content-Length': 600 * 1024 ** 2 }).write('a'),
  )
  await expect(huge).rejects.toThrow('This file is too large to be opened here.')
})

it('gives up when the head or the next piece is 30 seconds late', async () => {
  const clock = createTestClock()
  const silence = vi.fn()
  const silent = expect(download(silence, clock)).rejects.toMatchObject(timedOut)
  await vi.waitFor(() => expect(silence).toHaveBeenCalled())
  await clock.advance(30_000)
  await silent
  // The next `download` replaces `server`, and `afterEach` closes only the last one.
  await server.close()

  const pieces: ServerResponse[] = []
  const slow = expect(
    download((response) => {
      response.write('a')
      pieces.push(response)
    }, clock),
  ).rejects.toMatchObject(timedOut)
  // The head has come when the time for the whole body runs as well.
  await vi.waitFor(() => expect(clock.pending()).toEqual([30_000, 600_000]))
  // One second short of the idle limit. The next piece starts the 30 seconds anew, while the total
  // keeps running: 600,000 - 29,000 = 571,000.
  await clock.advance(29_000)
  pieces[0]?.write('b')
  await vi.waitFor(() => expect(clock.pending()).toEqual([30_000, 571_000]))
  await clock.advance(30_000)
  await slow
  // Both timers are gone after the failure, also the total, which still had 541 seconds left.
  expect(clock.pending()).toEqual([])
})
