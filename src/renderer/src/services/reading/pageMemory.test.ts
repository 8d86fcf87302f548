/*
 * Checks what a list of schedules shows at the moment it is opened again, using real clients
 * against a sample deployment. `visit` reads the list once and leaves, which fills the memory of
 * the connection; a test then lets something happen and calls `open`, whose `first` is the state
 * before any new read. Data in `first` means that the memory was kept, and null that it was
 * forgotten. The deployment and Maria's connection are made anew for each test, so nothing is
 * remembered from one to the next.
 */
import type { SampleDeployment } from '@loomwell/sample-deployment'
import { startDeployment } from '@shared/testing/startDeployment'
import { beforeEach, expect, it } from 'vitest'
import { createScheduleClient, type Schedule } from '../loomwell/schedules/scheduleClient'
import { createWorkflowBuilderApi } from '../loomwell/workflows/builderApi'
import type { Connection } from '../session/connection'
import { signInTo, testConnection } from '../session/testing/signIn'
import { createResource } from './useResource'

const LIST = '/v1/schedules'

/** One of those that Maria has open. */
const window = () =>
  testConnection(signInTo(deployment).session, {
    otherWindows: new BroadcastChannel('changes'),
  })

let deployment: SampleDeployment
let maria: Connection
let client: ReturnType<typeof createScheduleClient>
beforeEach(async () => {
  deployment = await startDeployment({ pace: 100 })
  maria = window()
  client = createScheduleClient(maria.transport)
})

/** The list of schedules, as somebody finds it who opens its page. */
function open(connection = maria) {
  const { listSchedules } = createScheduleClient(connection.transport)
  const list = createResource<Schedule[]>(connection, {
    load: () => listSchedules(),
    remembered: 'schedules',
  })
  // Taken before `start`, so it can hold only what the memory gave, never an answer to this
  // visit's own read.
  const first = list.store.getState()
  const leave = list.start()
  const now = list.store.getState
  return { first, now, leave, read: () => expect.poll(() => now().refreshing).toBe(false) }
}

/** Returns a schedule from it. */
async function visit() {
  const { now, read, leave } = open()
  await read()
  leave()
  const schedule = now().data?.find(({ status }) => status === 'scheduled')
  // Without a schedule to change, the cases below would fail for a reason that has nothing to do
  // with the memory.
  if (!schedule) throw new Error('Maria has planned nothing.')
  return schedule
}

it('shows at once what somebody saw before, and then what is new', async () => {
  const { id } = await visit()
  // Nobody tells of it.
  for (const schedule of deployment.data.schedules)
    if (schedule.id === id) schedule.title = 'Renamed'
  const { first, now } = open()
  expect(first).toMatchObject({ loading: false, refreshing: false })
  const titleIn = ({ data }: typeof first) => data?.find((each) => each.id === id)?.title
  // The title was changed in the deployment's own data, past every client, so the old one must
  // still show here until the new read is answered.
  expect(titleIn(first)).not.toBe('Renamed')
  await expect.poll(() => titleIn(now())).toBe('Renamed')
})

it.each<[string, (id: string) => unknown]>([
  ['a change was sent', (id) => void client.deleteSchedule(id).catch(() => undefined)],
  ['a change was made', (id) => client.deleteSchedule(id)],
  [
    'a list was read while a change was on its way',
    async (id) => {
      const answer = deployment.faults.hold({ method: 'DELETE' })
      const change = client.deleteSchedule(id)
      // This visit begins after the change was sent and still finds the schedule, as the DELETE is
      // held. Forgetting at the time of sending could not cover what it read.
      await visit()
      answer()
      await change
    },
  ],
  [
    'the deployment tells of a change',
    () => maria.events.dispatchNotificationFrame({ type: 'schedule.updated' }),
  ],
  [
    'somebody has written the file of a workflow',
    () =>
      maria.events.dispatchKnowledgeEvent({
        type: 'knowledge.event',
        event_id: 1,
        event_type: 'knowledge.file_changed',
        action: 'changed',
        path: '~/Weekly stock.wf.yaml',
        parent_path: '~',
        payload: {},
      }),
  ],
  ['rights have changed', () => maria.events.accessChanges.note(maria.session, null)],
  [
    'an agent has been at work',
    () => maria.chatStreams.streamChatMessage({ message: 'What is new?' }, {}),
  ],
  [
    'a change was made in another window',
    async (id) => {
      const before = maria.memory.revision()
      await createScheduleClient(window().transport).deleteSchedule(id)
      // The other window's message arrives some time after its request is done, so the test waits
      // until this window's revision has risen. Opening the list earlier could still find the old
      // one.
      await expect.poll(maria.memory.revision).toBeGreaterThan(before)
    },
  ],
])('forgets it when %s', async (_, change) => {
  const { id } = await visit()
  await change(id)
  expect(open().first).toMatchObject({ data: null, loading: true })
})

it('keeps it while the deployment is away, and takes it back from whoever may not see it any more', async () => {
  await visit()
  deployment.faults.add({ path: LIST, answer: { status: 503 } })
  const away = open()
  await expect.poll(() => away.now().error).toMatchObject({ httpStatus: 503 })
  expect(away.now().data).toEqual(away.first.data)
  away.leave()

  deployment.faults.add({ path: LIST, answer: { status: 403 } })
  const refused = open()
  // Shows that the 503 before it has left the memory alone; only the refusal that follows may
  // empty it.
  expect(refused.first.data).not.toBeNull()
  await expect.poll(() => refused.now().error).toMatchObject({ httpStatus: 403 })
  expect(refused.now().data).toBeNull()
  // The refusal clears the memory as well as the screen, so the next visit does not bring the list
  // back.
  expect(open().first.data).toBeNull()
})

it('shows nobody what another person saw', async () => {
  await visit()
  expect(open(testConnection(signInTo(deployment, 1).session)).first.data).toBeNull()
})

it('keeps it when a workflow is opened, which sends a POST for its Builder', async () => {
  await visit()
  const [workflow] = deployment.data.workflows.of()
  // A POST would normally count as a change, but this one must not cost the person their
  // remembered pages.
  await createWorkflowBuilderApi(maria.transport, 3).openChat(workflow?.id ?? '')
  expect(open().first.data).not.toBeNull()
})
