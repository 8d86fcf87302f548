/*
 * Runs the saver against a sample deployment that drops answers on demand. Three attempts at one
 * form, with a change by somebody else in between, must leave a single schedule that holds both
 * changes.
 */
import { createSampleDeployment } from '@loomwell/sample-deployment'
import { atEnd } from '@shared/testing/atEnd'
import { createPageDraftKeeper } from '@renderer/services/drafts/draftKeeper'
import { createScheduleClient } from '@renderer/services/loomwell/schedules/scheduleClient'
import { signInTo, testConnection } from '@renderer/services/session/testing/signIn'
import { expect, it } from 'vitest'
import { createNewScheduleSaver } from './createNewScheduleSaver'
import { emptyForm } from './scheduleForm'

/**
 * Belongs to a controller that is never aborted.
 */
const never = new AbortController().signal

it('makes a schedule once although its answer is lost and others change it before the next attempt', async () => {
  const deployment = await createSampleDeployment()
  atEnd(deployment.close)
  const connection = testConnection(signInTo(deployment).session, {
    drafts: createPageDraftKeeper(),
  })
  const client = createScheduleClient(connection.transport)
  // The deployment may have schedules of its own; `made` looks at those added after them.
  const before = deployment.data.schedules.length
  const made = () => deployment.data.schedules.slice(before)
  const saver = createNewScheduleSaver(connection)
  const form = {
    ...emptyForm('UTC'),
    title: 'Samples',
    prompt: 'Say whose sample is late.',
    when: '2099-05-01T09:00',
  }

  deployment.faults.add({ method: 'POST', cut: 'answer', afterBytes: 1 })
  await expect(saver.save(form, never)).rejects.toThrow()
  // Somebody else renames it. The instructions still match, by which the next attempt recognises
  // it.
  await client.updateSchedule(made()[0]?.id ?? '', { title: 'Late samples' })
  const corrected = { ...form, when: '2099-05-02T09:00' }
  deployment.faults.add({ method: 'PATCH', cut: 'answer', afterBytes: 1 })
  await expect(saver.save(corrected, never)).rejects.toThrow()
  // Finds the schedule by the id kept in the second attempt. Changes are still counted from the
  // form first sent, so the new time goes out again and 'Late samples' isn't overwritten.
  await saver.save(corrected, never)
  expect(made()).toMatchObject([{ title: 'Late samples', next_run: '2099-05-02T09:00:00.000Z' }])
})
