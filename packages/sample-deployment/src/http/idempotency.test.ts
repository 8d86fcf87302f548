import { afterAll, beforeAll, expect, test } from 'vitest'
import { createSampleDeployment, type SampleDeployment } from '../index.ts'
import { caller } from '../testing/caller.ts'

let deployment: SampleDeployment
beforeAll(async () => {
  deployment = await createSampleDeployment()
})
afterAll(() => deployment.close())

test('a request repeated after its answer was lost does nothing twice', async () => {
  const send = caller(deployment, 'maria')
  function upload(text: string) {
    const form = new FormData()
    form.append('file', new File([text], 'Notes.md', { type: 'text/markdown' }))
    form.append('idempotency_key', 'notes-1')
    return send('POST', '/chat/uploads', form)
  }
  deployment.faults.add({ path: '/v1/chat/uploads', cut: 'answer' })
  await expect(upload('one')).rejects.toThrow('fetch failed')
  const repeated = await upload('one')

  expect(deployment.data.attachments.map(({ attachment }) => attachment)).toEqual([repeated.body])
  expect(await upload('another text')).toMatchObject({
    status: 409,
    body: { code: 'idempotency_conflict' },
  })
})
