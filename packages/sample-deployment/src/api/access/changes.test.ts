/*
 * Follows one grant from draft to effect through the HTTP interface, and checks the revision and
 * what the receiving person can open on the way.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createSampleDeployment, type SampleDeployment } from '../../index.ts'
import { caller } from '../../testing/caller.ts'

let deployment: SampleDeployment
beforeAll(async () => {
  deployment = await createSampleDeployment()
})
afterAll(() => deployment.close())

test('a change of access is confirmed once, and only while nothing else has changed', async () => {
  const { access, knowledge, personWithEmail } = deployment.data
  const send = caller(deployment, 'admin')
  const space = knowledge.spaces.find(({ code }) => code === 'people')
  const command = {
    kind: 'direct_space_grant_set',
    subject_id: personWithEmail('maria@northlight.example')?.id,
    space_id: space?.id,
    level: 'reader',
  }
  const prepare = () =>
    send<{ id: string; version: number }>('POST', '/access/drafts', {
      expected_revision: access.revision(),
      command,
    })
  const confirm = ({ id, version }: { id: string; version: number }, idempotency_key: string) =>
    send('POST', `/access/drafts/${id}/confirm`, { version, idempotency_key })
  // Both drafts are prepared at the same revision, before either is confirmed. That makes the
  // second one outdated as soon as the first takes effect.
  const [first, second] = [await prepare(), await prepare()]
  const open = async () =>
    (await caller(deployment, 'maria')('GET', '/knowledge/tree?path=people&depth=1')).status

  const before = access.revision()
  expect(await open()).toBe(404)
  const receipt = await confirm(first.body, 'a')
  expect(receipt).toMatchObject({ status: 200, body: { draft_id: first.body.id } })
  // Another key makes this a new request, yet the draft answers with its first receipt. The
  // revision below rises by one, not two, which shows that the change was applied once.
  expect((await confirm(first.body, 'b')).body).toEqual(receipt.body)
  expect(access.revision()).toBe(before + 1)
  expect(await open()).toBe(200)
  expect((await confirm(second.body, 'c')).status).toBe(409)
})
