/*
 * Runs the Builder's chat against a test deployment with real sockets, and disturbs it: events
 * skipped or repeated, late answers, failing or lost requests, refused connections and a chat
 * cleared elsewhere. `open` makes and starts a builder, and the tests poll its state until the
 * expected rows are there. The deployment is shared by all tests, so each works on a workflow of
 * its own and what it changes in the deployment's behaviour has to be undone.
 */
import { atEnd } from '@shared/testing/atEnd'
import { startDeployment } from '@shared/testing/startDeployment'
import { uniqueId } from '@shared/ids/uniqueId'
import { isRecord } from '@shared/json/records'
import { type Clock, systemClock } from '@shared/time/clock'
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { WebSocket } from 'ws'
import { signInTo, testConnection } from '@renderer/services/session/testing/signIn'
import { socketsOf } from '@renderer/services/sockets/socket'
import { isActiveStatus, messageRows } from './conversation'
import { createWorkflowBuilder } from './createWorkflowBuilder'

const deployment = await startDeployment({ pace: 50 })
const { data, faults, sockets, traffic } = deployment
const { person, session } = signInTo(deployment)
// What is streamed waits for the next frame of a display.
beforeAll(() => {
  vi.stubGlobal('requestAnimationFrame', (run: () => void) => setTimeout(run, 1))
  // The stubbed request returns a timer, so cancelling has to clear a timer as well.
  vi.stubGlobal('cancelAnimationFrame', clearTimeout)
})
afterAll(() => void vi.unstubAllGlobals())
beforeEach(() => {
  faults.clear()
  traffic.clear()
})

const newWorkflow = () => {
  const trigger = { id: 'start', type: 'schedule' }
  const draft = { schema_version: 1, name: 'New', action_mode: 'auto', trigger, nodes: [] }
  return data.workflows.add(person, { text: JSON.stringify(draft) })
}

function open(workflow = newWorkflow(), connection = testConnection(session)) {
  const builder = createWorkflowBuilder({
    connection,
    openSocket: socketsOf(WebSocket),
    workflowId: workflow.id,
    protocol: 3,
  })
  // `start` returns what ends the following. Handing it to `atEnd` keeps a builder from listening
  // on into the next test.
  atEnd(builder.start())
  const state = builder.store.getState
  return {
    ...builder,
    // Each message gets a key of its own unless a test passes one, since the deployment takes the
    // same key once.
    send: (text: string, key = uniqueId()) => builder.send(text, key),
    workflow,
    state,
    kinds: () => messageRows(state()).map(({ kind }) => kind),
    // Following alone is not enough: `send` refuses while a job is active.
    isReady: () => state().isFollowing && !isActiveStatus(state().jobStatus),
  }
}
const READY = ['request', 'work', 'answer']

it('builds a workflow, and misses nothing that the socket skips or tells twice', async () => {
  const builder = open()
  await expect.poll(builder.isReady).toBe(true)
  Object.assign(data.workflowBuilder, { repeated: 2 })
  expect(await builder.send('Every Monday at 9, write a weekly report.')).toBe(true)
  // The job has to be under way before an event is held back, so that the gap falls into a
  // conversation already being followed.
  await expect.poll(() => builder.state().work.length).toBeGreaterThan(2)
  data.workflowBuilder.untold = 1
  await expect.poll(builder.kinds).toEqual(READY)
  // The sentence comes back as data: Monday is weekday 0, and 9 is the hour.
  expect(builder.workflow.draft_graph).toMatchObject({
    trigger: { cadence: { recurrence: { type: 'weekly', weekdays: [0], hour: 9 } } },
    nodes: [{ id: 'collect' }, { id: 'write' }, { id: 'done' }],
  })

  const { events } = data.workflowBuilder.of(builder.workflow)
  const isWork = ({ type }: { type: string }) => !type.startsWith('assistant_')
  // Comparing the numbers in order finds both faults: a lost event leaves a gap, a repeated one
  // stands there twice. Answers are left out because `work` does not keep them.
  expect(builder.state().work.map(({ seq }) => seq)).toEqual(
    events.filter(isWork).map(({ seq }) => seq),
  )
  // It asked again from where the event was missing; on a busy machine more than once.
  const told = traffic.frames.flatMap(({ frame }) => (frame ? [frame] : []))
  const asked = told.filter((frame) => typeof frame === 'object' && 'after_seq' in frame)
  expect(asked.length).toBeGreaterThan(1)
})

it('goes on when an answer comes after the end of its job', async () => {
  const real = testConnection(session)
  let release = () => {}
  const released = new Promise<void>((resolve) => (release = resolve))
  const fetchLoomwellJson: typeof real.transport.fetchLoomwellJson = async (path, options) => {
    const answer = await real.transport.fetchLoomwellJson(path, options)
    // The request has already reached the deployment, so the job runs while the builder still
    // waits to hear that its message was taken.
    if (path.includes('/messages')) await released
    return answer
  }
  const builder = open(undefined, {
    ...real,
    transport: { ...real.transport, fetchLoomwellJson },
  })
  await expect.poll(builder.isReady).toBe(true)
  const sent = builder.send('Every day, count the lamps.')
  // The request shows before `send` resolves, because the event stream tells of it too.
  await expect.poll(builder.kinds).toEqual(READY)
  release()
  expect(await sent).toBe(true)
  // The held answer carries the status from when the message was taken. Statuses told since have
  // raised `statusCount`, so it is dropped; otherwise the chat would seem busy with a job that has
  // ended.
  expect(builder.isReady()).toBe(true)
  // The late answer names a message that is already there, and `withMessage` does not add it
  // twice.
  expect(builder.kinds()).toEqual(READY)
})

it('opens as soon as the deployment answers, and reads everything anew when it has to', async () => {
  const workflow = newWorkflow()
  data.workflowBuilder.say(workflow, 'user', 'What is this?')
  faults.add({ path: /builder$/, answer: { status: 503 } })
  const builder = open(workflow)
  await expect.poll(() => builder.state().readError).not.toBe('')
  // `send` waits for the opening, up to its limit, so a message written during the failure still
  // goes out.
  expect(await builder.send('Sent while it opens')).toBe(true)
  await expect.poll(builder.kinds).toEqual(['request', ...READY])
  expect(builder.state().readError).toBe('')

  data.workflowBuilder.say(workflow, 'user', 'Said elsewhere')
  const { id: workflow_id } = workflow
  // This makes the builder leave its stream and synchronise from the beginning. The rows must then
  // be the former ones and the new message, with nothing doubled.
  sockets.emit({ type: 'sync_required', workflow_id, last_confirmed_seq: 0 }, {})
  await expect.poll(builder.kinds).toEqual(['request', ...READY, 'request'])
})

it('builds also where no live connection gets through', async () => {
  sockets.refuse(100)
  // `beforeEach` does not reset the refusals, so they are lifted here for the tests that follow.
  atEnd(() => sockets.refuse(0))
  const builder = open()
  expect(await builder.send('Every day, count the lamps.')).toBe(true)
  // Each failed connection leads to `catchUp`, which reads the events by request instead.
  await expect.poll(builder.kinds).toEqual(READY)
  expect(builder.isReady()).toBe(true)
})

it('says that it still loads to whoever writes too early, until it has opened', async () => {
  const release = faults.hold({ path: /builder$/ })
  const hasty: Clock = {
    ...systemClock,
    // 5000 ms is how long `send` waits for the chat to open. Cutting just that wait to 1 ms makes
    // it give up while the opening is held.
    after: (ms, run) => systemClock.after(ms === 5000 ? 1 : ms, run),
  }
  const builder = open(newWorkflow(), testConnection(session, { clock: hasty }))
  expect(await builder.send('Every day, read the news.')).toBe(false)
  // No read has failed yet, so there is no other reason to tell and the message about loading is
  // used.
  expect(builder.state().readError).toMatch('Workflow Builder is still loading.')
  release()
  await expect.poll(builder.isReady).toBe(true)
  expect(builder.state().readError).toBe('')
})

it('opens also when the first request is lost on its way', async () => {
  atEnd(faults.hold({ path: /builder$/ }))
  let giveUp = () => {}
  const clock: Clock = {
    ...systemClock,
    after(ms, run) {
      // Keeps what the 30-second limit would run, so that the test can let it expire at once.
      if (ms === 30_000) giveUp = run
      return systemClock.after(ms, run)
    },
  }
  const builder = open(newWorkflow(), testConnection(session, { clock }))
  // Giving up makes sense once the request is out; before that, `giveUp` may still be the empty
  // function.
  await expect.poll(() => traffic.requests.length).toBe(1)
  giveUp()
  // The waiting before the next attempt runs in real time, hence the longer limit.
  await expect.poll(builder.isReady, { timeout: 10_000 }).toBe(true)
})

it('waits longer only while the deployment goes on failing', async () => {
  const waits: number[] = []
  const clock: Clock = {
    ...systemClock,
    after(ms, run) {
      // Notes the wait that was asked for, then lets it pass twenty times faster.
      waits.push(ms)
      return systemClock.after(ms / 20, run)
    },
  }
  const builder = open(newWorkflow(), testConnection(session, { clock }))
  const isAccepted = (count: number) => () =>
    traffic.frames.filter(
      ({ frame }) => isRecord(frame) && frame.type === 'workflow_builder_snapshot',
    ).length === count
  for (let breaks = 1; breaks <= 3; breaks += 1) {
    // Acceptance sets the count of losses back to 0. Breaking the stream earlier would add up
    // losses and lengthen the waits.
    await expect.poll(isAccepted(breaks)).toBe(true)
    const { id: workflow_id } = builder.workflow
    sockets.emit({ type: 'sync_required', workflow_id, last_confirmed_seq: 0 }, {})
  }
  await expect.poll(isAccepted(4)).toBe(true)
  // Three breaks, each after an accepted stream, give three first waits of 500 ms. Without the
  // reset they would grow. The filter leaves out long timers such as the limit on a request.
  expect(waits.filter((ms) => ms <= 8000)).toEqual([500, 500, 500])
})

it('begins anew when somebody clears the chat', async () => {
  const workflow = newWorkflow()
  // Two builders on one workflow stand for two open windows: one clears, the other has to learn of
  // it from the events.
  const [here, there] = [open(workflow), open(workflow)]
  await expect.poll(() => here.isReady() && there.isReady()).toBe(true)
  await here.send('Every day, read the news.')
  await expect.poll(here.kinds).toEqual(READY)

  await there.clear()
  await expect.poll(() => [here.kinds(), there.kinds()]).toEqual([[], []])
  await here.send('Every day, read the news.')
  // The new conversation also reaches the side that did not write, and nothing of the former one
  // comes back with it.
  await expect.poll(there.kinds).toEqual(READY)
})
