/*
 * Uploads chat attachments to a sample deployment that refuses storage or loses answers on
 * purpose, and checks that they still succeed. Every test starts a deployment of its own, so
 * planned faults and recorded traffic do not carry over. `run` signs a person in and calls the
 * handler with a clock that skips the pause before a retry.
 */
import type { SampleDeployment } from '@loomwell/sample-deployment'
import type { JsonRecord } from '@shared/json/records'
import { systemClock, type Clock } from '@shared/time/clock'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, it } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { commandHandlers } from './index'

const OBJECT = /^\/objects\//
/** Nobody waits here for the pause before a retry. */
const clock: Clock = {
  ...systemClock,
  // Only a delay of exactly 1000 ms is cut to zero. Other timers keep their length, since a time
  // limit cut to zero would end the call at once.
  after: (ms, run) => systemClock.after(ms === 1000 ? 0 : ms, run),
}

let deployment: SampleDeployment
beforeEach(async () => {
  deployment = await startDeployment({ directUpload: true })
})

const run = async (command: string, args: JsonRecord) => {
  const maria = deployment.data.personWithEmail('maria@northlight.example')
  const accessToken = deployment.sessions.signIn(maria?.id ?? '').access_token
  const context = { baseUrl: `${deployment.origin}/v1`, clock }
  return commandHandlers[command]?.({ accessToken, ...args }, context)
}

it('stores a large file whose ticket had expired and whose answer got lost', async () => {
  const directory = await mkdtemp(join(tmpdir(), 'loomwell-large-'))
  const filePath = join(directory, 'plan.pdf')
  const size = 20_000_000
  await writeFile(filePath, Buffer.alloc(size))
  // The faults are used up one by one: the first attempt to store gets the 403, the second loses
  // its answer.
  deployment.faults.add({ path: OBJECT, answer: { status: 403 } })
  deployment.faults.add({ path: OBJECT, cut: 'answer' })

  const attachment = run('loomwell_chat_attachment_upload_direct', {
    filePath,
    filename: 'plan.pdf',
  })
  await expect(attachment).resolves.toMatchObject({ status: 'ready', size_bytes: size })
  const steps = deployment.traffic.requests.map(({ method, path }) =>
    method === 'PUT' ? 'store' : path.endsWith('/complete') ? 'complete' : 'begin',
  )
  // The 403 leads to a second `begin` for a new ticket, while the lost answer only repeats the
  // `store`. The third attempt succeeds, and `complete` follows once.
  expect(steps).toEqual(['begin', 'store', 'begin', 'store', 'store', 'complete'])
  await rm(directory, { recursive: true })
})

it('attaches a file once although its form had to be sent twice', async () => {
  deployment.faults.add({ path: '/v1/chat/uploads', cut: 'answer' })
  const file = { name: 'plan.pdf', contentType: 'application/pdf', bytes: new Uint8Array(100_000) }
  const attachment = await run('loomwell_chat_attachment_upload', { file, idempotencyKey: 'key' })
  expect(attachment).toMatchObject({ status: 'ready', size_bytes: 100_000 })
  // The form arrived twice with the same key, and one attachment came of it.
  expect(deployment.traffic.to('POST', '/v1/chat/uploads')).toHaveLength(2)
  expect(deployment.data.attachments).toHaveLength(1)
})
