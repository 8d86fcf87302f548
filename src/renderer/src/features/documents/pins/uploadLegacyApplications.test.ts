/*
 * Checks that applications kept in local values reach the deployment as pins, and do so only once.
 * Three uploads run over the same values: one with a failure, one that completes the work, and one
 * that must find nothing left to do.
 */
import type { SampleDeployment } from '@loomwell/sample-deployment'
import { beforeEach, expect, it, vi } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { memoryValues } from '@renderer/features/signIn/testing/window'
import { connectAsPage, signInTo } from '@renderer/services/session/testing/signIn'
import { uploadLegacyApplications } from './uploadLegacyApplications'

let deployment: SampleDeployment
beforeEach(async () => {
  deployment = await startDeployment()
  deployment.data.pins.length = 0
})

it('hands the applications of an older version over once, however many attempts that takes', async () => {
  const values = memoryValues()
  // Two of the four entries can be used. The null and the one without a path must not hold up the
  // others.
  values.writeJson('loomwell.sidebarApplications', [
    { path: 'engineering/Board.html', title: 'Board', icon: 'rocket' },
    null,
    { title: 'No document' },
    { path: 'people/Team.html' },
  ])
  const { session } = signInTo(deployment)
  const upload = () => uploadLegacyApplications(connectAsPage(session), values, session.signal)
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  // One PUT fails and the other goes through, hence one stored pin and a warning with exactly one
  // error.
  deployment.faults.add({ method: 'PUT', answer: { status: 503 } })
  await upload()
  expect(warn).toHaveBeenCalledWith(expect.stringContaining('[pinned-apps]'), [expect.any(Error)])
  expect(deployment.data.pins).toHaveLength(1)

  await upload()
  const pins = deployment.data.pins.map(({ path, icon }) => [path, icon])
  // Sorted, because the pin that failed at first is stored last. The entry without an icon gets
  // the default one.
  expect(pins.sort()).toEqual([
    ['engineering/Board.html', 'rocket'],
    ['people/Team.html', 'layout-dashboard'],
  ])
  // With the pins cleared, anything sent a second time would show up again.
  deployment.data.pins.length = 0
  await upload()
  expect(deployment.data.pins).toEqual([])
})
