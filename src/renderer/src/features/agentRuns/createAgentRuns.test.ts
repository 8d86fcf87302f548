/*
 * Runs the background runs of one chat against a sample deployment whose time is moved by hand.
 * After the first listing it counts the requests of a quiet minute, then launches a sub-agent and
 * waits for it to appear in the store. Both ways of learning of it are covered, the event socket
 * and the regular reading of the list.
 */
import { createSampleDeployment } from '@loomwell/sample-deployment'
import { atEnd } from '@shared/testing/atEnd'
import { passTimeWith } from '@shared/testing/passTimeWith'
import { createTestClock } from '@shared/testing/testClock'
import { signInTo, testConnection } from '@renderer/services/session/testing/signIn'
import { expect, it } from 'vitest'
import { createAgentRuns } from './createAgentRuns'

it.each([
  ['without asking where the chat tells of it', true, 0],
  ['by asking where an older deployment tells nothing', false, 4],
])('finds the first sub-agent of a chat at rest, %s', async (_, isTold, asked) => {
  const clock = createTestClock()
  const deployment = await createSampleDeployment({ clock })
  atEnd(deployment.close)
  const { data, settings, traffic } = deployment
  settings.runsOnEventSocket = isTold
  const { person, session, end } = signInTo(deployment)
  atEnd(end)
  const pass = passTimeWith(clock, [deployment])
  const conversation = data.chats.start({ title: 'Offers' }, person)
  const connection = testConnection(session, { clock })
  const agentRuns = createAgentRuns({ connection, conversationId: conversation.id })
  atEnd(agentRuns.start())
  await pass(2000)
  traffic.clear()
  // With the list read every 15 seconds, 60 seconds make the 4 requests expected without the
  // socket.
  await pass(60_000)
  expect(traffic.requests).toHaveLength(asked)

  data.runs.launch(
    {
      conversation_id: conversation.id,
      parent_turn_id: crypto.randomUUID(),
      alias: 'Ada',
      agent_selector: 'researcher',
      agent_name: 'Researcher',
      task: 'Compare the two offers',
    },
    person,
  )
  // 16 seconds are longer than one interval of 15, so a reading falls into them.
  await pass(isTold ? 1000 : 16_000)
  expect(agentRuns.store.getState().runs).toMatchObject([{ alias: 'Ada' }])
})
