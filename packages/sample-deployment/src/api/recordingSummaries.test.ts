/*
 * Tests the routes for recording summaries against a whole sample deployment, with a clock whose
 * timers run only when a test says so. Each test gets a fresh deployment, sends requests as one
 * person and moves an attempt on with passTime, which takes the place of waiting.
 */
import { createHash } from 'node:crypto'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { createSampleDeployment, type SampleDeployment } from '../index.ts'
import { caller } from '../testing/caller.ts'

let deployment: SampleDeployment
/** Whatever waits for its time, until a test lets it come. */
let due: (() => void)[] = []
/**
 * Delays are ignored and the callback is queued; the function returned for cancelling does
 * nothing.
 */
const clock = {
  now: () => Date.now(),
  after: (_ms: number, run: () => void) => (due.push(run), () => {}),
}
/**
 * The queue is emptied before its callbacks run, so a timer set by one of them waits for the next
 * call. That is why an attempt needs two calls: queued to running, then running to complete.
 */
const passTime = () => due.splice(0).forEach((run) => run())

beforeEach(async () => {
  deployment = await createSampleDeployment({ clock })
})
afterEach(() => deployment.close())

const send = (method: string, path: string, body?: unknown) =>
  caller(deployment, 'maria')<Record<string, unknown>>(method, `/recording-summaries${path}`, body)
/**
 * The digest is computed from the transcript given, so it matches and a refusal must have another
 * cause. The key is the same for every request.
 */
const request = (transcript: string) => ({
  idempotency_key: 'a-r1',
  title: 'Plug',
  started_at: '2026-05-04T09:00:00+02:00',
  transcript_sha256: createHash('sha256').update(transcript).digest('hex'),
  transcript,
})

test('a meeting is summarised once, and what was promised can be ticked', async () => {
  const said =
    'The plug passed the pull test twice today. Ines will send the certificate on Friday.'
  const first = await send('POST', '', request(said))
  expect(first.body).toMatchObject({ status: 'queued' })
  // The same key with the same body gets the first answer again; with another transcript it is a
  // conflict.
  expect((await send('POST', '', request(said))).body).toEqual(first.body)
  expect((await send('POST', '', request('Something else'))).status).toBe(409)
  passTime()
  expect((await send('GET', '/attempts/a-r1')).body).toMatchObject({ status: 'running' })
  passTime()
  expect((await send('GET', '/attempts/a-r1')).body).toMatchObject({
    status: 'complete',
    result: 'summary',
    title: 'Plug',
    action_points: '- [ ] Ines will send the certificate on Friday.',
  })
  expect((await send('DELETE', '/attempts/a-r1')).status).toBe(204)
  expect((await send('GET', '/attempts/a-r1')).status).toBe(404)
  // Deleting does not free the key, even for the very same transcript.
  expect((await send('POST', '', request(said))).status).toBe(409)
})

test('a word into the microphone is no meeting', async () => {
  // Two words are far below the twelve that a summary needs.
  await send('POST', '', request('One, two.'))
  passTime()
  passTime()
  const { body } = await send('GET', '/attempts/a-r1')
  expect(body).toMatchObject({ status: 'complete', result: 'not_meaningful' })
})
