/*
 * Plays the part of a computer that carries out operations, sending HTTP calls to a fresh sample
 * deployment for each test. The setup starts a conversation, connects a folder and keeps the host
 * token, which `send` then adds to each call. `queue` puts work in directly through the data
 * layer, and the tests take it through claim, start and result while moving the clock by hand.
 */
import { createHash } from 'node:crypto'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Conversation } from '../data/chats.ts'
import type { LocalOperation, LocalTool } from '../data/localOperations.ts'
import { createSampleDeployment, type SampleDeployment } from '../index.ts'
import { newId, newSecret } from '../ids.ts'
import { caller, colleague } from '../testing/caller.ts'

let now = Date.now()
/**
 * Time moves only when a test changes `now`, and callbacks given to `after` never run. `now` is
 * not set back between tests, which does no harm because each one opens a new connection.
 */
const clock = { now: () => now, after: () => () => {} }
let deployment: SampleDeployment
let conversation: Conversation
let token = ''

const hash = (text: string) => createHash('sha256').update(text).digest('hex')
/**
 * The token is read at each call, so the connection request goes out with the old value and later
 * calls with the new one.
 */
const send = <Body = LocalOperation>(method: string, path: string, body?: unknown) =>
  caller(deployment, 'maria')<Body>(method, `/local-bridge${path}`, body, {
    'x-local-host-token': token,
  })
const connection = () => `/conversations/${conversation.id}/connection`

function queue(tool: LocalTool, args: Record<string, unknown>) {
  const { localConnections, localOperations } = deployment.data
  const host = localConnections.get(conversation.id)
  if (!host) throw new Error('No folder is connected')
  // Returns the id that the computer works with and the `outcome` that the caller waits for.
  return localOperations.run(host, tool, args)
}
const post = (id: string, step: string, body: object) =>
  send('POST', `/operations/${id}/${step}`, body)

beforeEach(async () => {
  deployment = await createSampleDeployment({ clock })
  const maria = colleague(deployment, 'maria')
  conversation = deployment.data.chats.start({ title: 'Folder' }, maria)
  const { body } = await send<{ host_token: string }>('POST', connection(), {
    host_id: newId(),
    folder_handle_id: newId(),
    protocol_version: 2,
    device_name: 'desk',
    folder_name: 'Photos',
    consent_acknowledged: true,
    before_first_turn: true,
  })
  token = body.host_token
})
afterEach(() => deployment.close())

test('an operation has one outcome, however often its computer says so', async () => {
  const { id, outcome } = queue('localRead', { path: 'a.md' })
  const proof = newSecret()
  const listed = await send<{ items: LocalOperation[] }>(
    'GET',
    `/conversations/${conversation.id}/operations`,
  )
  expect(listed.body.items).toMatchObject([{ id, status: 'queued', tool_name: 'localRead' }])
  expect((await post(id, 'claim', { proof })).body.status).toBe('claimed')
  // Claiming again with the same proof succeeds, as after a lost answer, while another proof is
  // refused.
  expect((await post(id, 'claim', { proof })).body.status).toBe('claimed')
  expect((await post(id, 'claim', { proof: newSecret() })).status).toBe(409)
  expect((await post(id, 'start', { proof })).body.status).toBe('executing')
  expect((await post(id, 'uncertain', { proof })).body.status).toBe('uncertain')
  const result = { ok: true, content: 'Hello' }
  // A result may still follow an uncertain report, and may be repeated if it is the same. A
  // different one is a conflict.
  expect((await post(id, 'result', { proof, result })).body.status).toBe('result_ready')
  expect((await post(id, 'result', { proof, result })).body.status).toBe('result_ready')
  expect((await post(id, 'result', { proof, result: { ok: false } })).status).toBe(409)
  // The first report settled the outcome, so the later result changes the record but not what the
  // caller was told.
  expect(await outcome).toEqual({ state: 'uncertain' })
})

test('a lease lasts 45 seconds, after which only results are still heard', async () => {
  const [running, waiting] = [queue('localRead', { path: 'a' }), queue('localRead', { path: 'b' })]
  const proof = newSecret()
  await post(running.id, 'claim', { proof })
  // At 44 seconds the lease still holds, and the heartbeat extends it to 89. Another 46 seconds
  // make 90, one second too late.
  now += 44_000
  expect((await send('POST', `${connection()}/heartbeat`)).status).toBe(200)
  now += 46_000
  expect((await send('POST', `${connection()}/heartbeat`)).status).toBe(409)
  expect((await post(waiting.id, 'claim', { proof })).status).toBe(409)
  expect((await post(running.id, 'start', { proof })).status).toBe(409)
  // The operation was claimed while the lease held, so its result is accepted although starting it
  // no longer is.
  const told = await post(running.id, 'result', { proof, result: { ok: false, code: 'gone' } })
  expect(told.body.status).toBe('result_ready')
})

test('a file is copied into a space once, and only the one that was named', async () => {
  const expected_sha256 = hash('Hello')
  const place = { destination_path: '~/Hello.md', classification: 'internal' }
  const { id } = queue('localCopyToSpace', { source_path: 'h.md', expected_sha256, ...place })
  const proof = newSecret()
  const copy = (text: string) =>
    post(id, 'space-destination', { proof, content_base64: Buffer.from(text).toString('base64') })
  await post(id, 'claim', { proof })
  // Claimed but not yet started, so no file is taken.
  expect((await copy('Hello')).status).toBe(409)
  await post(id, 'start', { proof })
  // Bytes with another hash are refused, and the operation remains open for the right ones.
  expect((await copy('Goodbye')).status).toBe(400)
  const receipt = { ok: true, sha256: expected_sha256, bytes: 5 }
  expect((await copy('Hello')).body).toEqual(receipt)
  // The file exists by now, yet the repeat gets the first receipt again and not a refusal.
  expect((await copy('Hello')).body).toEqual(receipt)
  const maria = colleague(deployment, 'maria')
  expect(deployment.data.knowledge.open('~/Hello.md', maria).node.content).toBe('Hello')
})
