/*
 * Uploads the same file again over HTTP and counts the attachments that are kept. Both tests share
 * one deployment, so each uses its own file name to keep its count apart.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createSampleDeployment, type SampleDeployment } from '../index.ts'
import { caller } from '../testing/caller.ts'

let deployment: SampleDeployment
beforeAll(async () => {
  deployment = await createSampleDeployment()
})
afterAll(() => deployment.close())

function upload(name: string, text: string) {
  const form = new FormData()
  form.append('file', new File([text], name))
  // The key is the file name, so the same name with another text means a used key with a different
  // fingerprint.
  form.append('idempotency_key', name)
  return caller(deployment, 'maria')('POST', '/chat/uploads', form)
}
const kept = (name: string) =>
  deployment.data.attachments
    .map(({ attachment }) => attachment)
    .filter(({ filename }) => filename === name)

test('a request repeated after its answer was lost does nothing twice', async () => {
  // The upload is carried out and only its answer is lost, which the client cannot tell from a
  // failure.
  deployment.faults.add({ path: '/v1/chat/uploads', cut: 'answer' })
  await expect(upload('Plan.pdf', 'one')).rejects.toThrow('fetch failed')
  const repeated = await upload('Plan.pdf', 'one')

  // One attachment, and the repeat received the first answer.
  expect(kept('Plan.pdf')).toEqual([repeated.body])
  expect(await upload('Plan.pdf', 'another text')).toMatchObject({
    status: 409,
    body: { code: 'idempotency_conflict' },
  })
})

test('a text becomes a document each time, whatever its key', async () => {
  await upload('Notes.md', 'one')
  await upload('Notes.md', 'one')
  expect(kept('Notes.md')).toMatchObject([
    { kind: 'loomwell_document' },
    { kind: 'loomwell_document' },
  ])
})
