/*
 * Takes one upload through its life over real HTTP: refused attempts first, then the one that
 * succeeds, then a repetition. The expectations share one ticket and build on each other, so their
 * order matters.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createSampleDeployment, type SampleDeployment } from '../index.ts'
import type { StorageTicket } from './storage.ts'
import { caller } from '../testing/caller.ts'

let deployment: SampleDeployment
beforeAll(async () => {
  deployment = await createSampleDeployment()
})
afterAll(() => deployment.close())

test('storage takes exactly the object that was signed for, once', async () => {
  const send = caller(deployment, 'maria')
  const file = { filename: 'Film.mp4', size_bytes: 5, purpose: 'chat_attachment' }
  const { body: ticket } = await send<StorageTicket>('POST', '/files/uploads', file)
  const complete = () => send('POST', `/files/uploads/${ticket.file_id}/complete`)
  const put = async (headers: Record<string, string>, body = 'bytes') =>
    (await fetch(ticket.upload_url, { method: 'PUT', headers, body })).status
  // Without this header fetch names a text type for a string body, which differs from the signed
  // one.
  const { 'Content-Type': _type, ...incomplete } = ticket.headers

  expect((await complete()).status).toBe(409)
  expect(await put({ ...ticket.headers, authorization: 'Bearer anything' })).toBe(403)
  expect(await put(incomplete)).toBe(403)
  // Ten bytes arrive where five were announced. The refusal leaves the object open, so the next
  // attempt can still succeed.
  expect(await put(ticket.headers, 'more bytes')).toBe(400)
  expect(await put(ticket.headers)).toBe(200)
  expect(await put(ticket.headers)).toBe(412)
  expect(await complete()).toMatchObject({ status: 200, body: { filename: 'Film.mp4' } })
})
