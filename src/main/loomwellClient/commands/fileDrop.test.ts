/*
 * Drops one file while the deployment cuts off its first answer, and checks that sending the form
 * again makes no second batch.
 */
import { startDeployment } from '@shared/testing/startDeployment'
import { createTestClock } from '@shared/testing/testClock'
import { expect, it } from 'vitest'
import { commandHandlers } from './index'

it('makes one batch of files whose first answer was lost on the way', async () => {
  const deployment = await startDeployment()
  const clock = createTestClock()
  const [maria] = deployment.data.people
  const accessToken = maria && deployment.sessions.signIn(maria.id).access_token
  deployment.faults.add({ method: 'POST', path: '/v1/file-drops', cut: 'answer' })
  const bytes = new TextEncoder().encode('# Note')
  const sent = commandHandlers.loomwell_create_file_drop?.(
    {
      accessToken,
      files: [{ name: 'One.md', contentType: 'text/markdown', bytes }],
      scope: 'private',
      destinationPath: '~/raw',
      classification: 'internal',
      idempotencyKey: 'one',
    },
    { baseUrl: `${deployment.origin}/v1`, clock },
  )
  await expect.poll(() => deployment.traffic.to('POST', '/v1/file-drops')).toHaveLength(1)
  // Moves the test clock on by a second at a time until no timer is left, so the pause before the
  // retry takes no real time.
  await expect.poll(async () => (await clock.advance(1000), clock.pending())).toEqual([])
  await expect(sent).resolves.toMatchObject({ status: 'processing' })
  // Two requests but one batch: both carry the idempotency key `one`.
  expect(deployment.traffic.to('POST', '/v1/file-drops')).toHaveLength(2)
  expect(deployment.data.fileDrops).toHaveLength(1)
})
