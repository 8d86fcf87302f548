import { createSampleDeployment } from '@loomwell/sample-deployment'
import { createWay } from '@shared/testing/mishaps'
import { createTestClock } from '@shared/testing/testClock'
import { passTimeWith } from '@shared/testing/passTimeWith'

export type World = Awaited<ReturnType<typeof createWorld>>

const REQUESTS = [
  {},
  { method: 'GET' },
  { method: 'POST' },
  { method: 'PATCH' },
  { method: 'DELETE' },
]

/** A deployment whose time passes when somebody lets it, and the person who plans there. */
export async function createWorld() {
  const clock = createTestClock()
  const deployment = await createSampleDeployment({ clock })
  const { data, sockets, traffic } = deployment
  const [person] = data.people
  if (!person) throw new Error('Nobody works here.')
  const before = structuredClone(data.schedules)
  const chats = data.chats.conversations.length
  return {
    clock,
    deployment,
    person,
    way: createWay(deployment, clock, REQUESTS),
    pass: passTimeWith(clock, [deployment]),
    stored: () => data.schedules.filter(({ user_id }) => user_id === person.id),
    /** For the next ones who use it: to create another takes longer than all that they do. */
    empty() {
      sockets.drop(1006)
      data.schedules.splice(0, Infinity, ...structuredClone(before))
      data.earlierSchedules.clear()
      data.chats.conversations.splice(chats)
      traffic.clear()
    },
    end: deployment.close,
  }
}
