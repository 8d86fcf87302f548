/*
 * Runs the audio server on a real port over a ten-byte file and checks ranges, refusals and the
 * limit on connections. The file is written and the server started once for all tests, and info()
 * then supplies the port and token that the requests need. Each request uses a connection of its
 * own.
 */
import { request } from 'node:http'
import { connect } from 'node:net'
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { RecordingServerInfo } from '@shared/bridge'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { createAudioServer } from './audioServer'

const folder = mkdtempSync(join(tmpdir(), 'audio-server-'))
const sound = join(folder, 'mixed.wav')
const server = createAudioServer({
  // Only channel mixed of recording a exists; null stands for an unknown one.
  channelPath: (id, channel) => (id === 'a' && channel === 'mixed' ? sound : null),
})
let info: RecordingServerInfo
let stop = () => {}

beforeAll(async () => {
  writeFileSync(sound, '0123456789')
  stop = server.start()
  info = await server.info()
})
afterAll(() => {
  stop()
  rmSync(folder, { recursive: true })
})

function get(path: string, headers = {}, method = 'GET') {
  return new Promise<{ status?: number; range?: string; body: string }>((resolve, reject) => {
    const options = { host: '127.0.0.1', port: info.port, path, headers, method, agent: false }
    request(options, async (response) => {
      const chunks = await response.toArray()
      const { statusCode: status, headers: told } = response
      resolve({ status, range: told['content-range'], body: Buffer.concat(chunks).toString() })
    })
      .on('error', reject)
      .end()
  })
}
const address = () => `/recordings/a/mixed?token=${info.token}`

// Each row holds the Range header, the status, the Content-Range and the body. A suffix counts
// from the end, so -3 starts at 7, and one longer than the file starts at 0. Malformed ranges and
// lists get the whole file, while a range that holds no byte of it gets 416.
it.each([
  [undefined, 200, undefined, '0123456789'],
  ['bytes=0-', 206, 'bytes 0-9/10', '0123456789'],
  ['bytes=-3', 206, 'bytes 7-9/10', '789'],
  ['bytes=-50', 206, 'bytes 0-9/10', '0123456789'],
  ['bytes=2-4', 206, 'bytes 2-4/10', '234'],
  ['bytes=8-99', 206, 'bytes 8-9/10', '89'],
  ['bytes=5-1', 416, 'bytes */10', ''],
  ['bytes=10-', 416, 'bytes */10', ''],
  ['bytes=-0', 416, 'bytes */10', ''],
  ['bytes=-', 200, undefined, '0123456789'],
  ['bytes=0-1,5-9', 200, undefined, '0123456789'],
])('plays the range %s', async (range, status, answered, body) => {
  expect(await get(address(), range ? { range } : {})).toEqual({ status, range: answered, body })
})

it('tells nothing to anyone without the token, or under another name of this machine', async () => {
  const refused = { status: 404, body: 'Not found' }
  expect(await get('/recordings/a/mixed')).toMatchObject(refused)
  // As long as the real token, 24 bytes in hex, so the contents are compared and not just the
  // lengths.
  expect(await get(`/recordings/a/mixed?token=${'0'.repeat(48)}`)).toMatchObject(refused)
  expect(await get(address(), { host: `localhost:${info.port}` })).toMatchObject(refused)
  // The broken escape makes the decoding throw, which must end in the same 404.
  expect(await get(address().replace('/a/', '/%ZZ/'))).toMatchObject(refused)
  expect(await get(address().replace('/mixed', '/mixed/more'))).toMatchObject(refused)
  // With the right token the method is named as the problem; without it the answer would be 404.
  expect(await get(address(), {}, 'POST')).toMatchObject({ status: 405 })
})

it('leaves the program its files when a stranger keeps connecting', async () => {
  const strangers = Array.from({ length: 200 }, () => connect(info.port, '127.0.0.1'))
  // Without a listener, a connection reset by the server would throw an error in the test.
  for (const stranger of strangers) stranger.resume().on('error', () => {})
  const connected = () => strangers.filter(({ destroyed }) => !destroyed).length
  // The server keeps at most 64 connections and drops the others, which takes a moment.
  await expect.poll(connected).toBeLessThan(100)
  for (const stranger of strangers) stranger.destroy()
  // A request may still fail until the server has noticed the freed places, so it is repeated.
  await expect.poll(() => get(address()).catch(() => null)).toMatchObject({ status: 200 })
})
