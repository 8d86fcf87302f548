/*
 * Checks the store of sub-agent runs against a sample deployment, reached over real sockets and
 * run on a test clock. `startChat` launches runs straight in the deployment's data, and `open`
 * starts a store that has to learn of them through its connection. Time moves on inside
 * `person.until`, so a test launches, breaks something or acts, and then waits for a condition
 * before it looks at the state.
 */
import { createAgentRuns } from '@renderer/features/agentRuns/createAgentRuns'
import { createConversationEvents } from '@renderer/services/loomwell/conversationRooms'
import type { Connection } from '@renderer/services/session/connection'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { type SignedIn, signIn } from './signedIn'

let person: SignedIn
beforeEach(async () => {
  person = await signIn()
})
afterEach(() => person.end())

const upTo = (count: number) => Array.from({ length: count }, (_, index) => index + 1)

/**
 * The runs belong to the signed-in person and share one conversation. `launch` returns the
 * deployment's own record, whose `event_seq` and `status` keep changing while the run goes on.
 */
function startChat() {
  const { data } = person.deployment
  const owner = data.person(person.userId)
  const conversation_id = data.chats.start({ title: 'Offers' }, owner).id
  const launch = (task: string) =>
    data.runs.launch(
      {
        conversation_id,
        parent_turn_id: crypto.randomUUID(),
        alias: 'Ada',
        agent_selector: 'researcher',
        agent_name: 'Researcher',
        task,
      },
      owner,
    )
  return { conversation_id, launch }
}

function open(conversationId?: string, selectedRunId?: string) {
  const { clock, session } = person.context
  const runs = createAgentRuns({
    connection: {
      clock,
      session,
      transport: person.transport,
      conversationEvents: createConversationEvents(person.context),
    } as Connection,
    conversationId,
    selectedRunId,
  })
  runs.start()
  // The sets gather the connection states and errors the store passes through, since a look at the
  // final state would miss a brief one. A message that is set twice counts once.
  const connections = new Set<string>()
  const errors = new Set<string>()
  runs.store.subscribe(({ connection, error }) => {
    connections.add(connection)
    if (error) errors.add(error)
  })
  const state = runs.store.getState
  return { runs, state, connections, errors, numbers: () => state().events.map((e) => e.event_seq) }
}

it.each(['chat', 'history of a person'])(
  'has all 2,500 steps of a run in order, in the %s, whatever becomes of its connection',
  async (place) => {
    const { conversation_id, launch } = startChat()
    const run = launch('Read every page')
    const opened = open(place === 'chat' ? conversation_id : undefined)
    const { runs, state, connections, errors, numbers } = opened
    // The run is selected after more than 500 steps, so the earlier ones have to be fetched while
    // new ones still arrive.
    await person.until(() => run.event_seq > 500 && !state().isLoading)
    runs.select(run.id)
    await person.until(() => numbers().length > 300)
    person.deployment.sockets.drop(1006)
    await person.until(() => numbers().length > 1000)
    person.deployment.data.runs.resync(run)
    await person.until(() => numbers().length > 1500)
    person.deployment.sockets.drop(1012)
    // Equal lengths alone would also hold whenever the store has caught up in mid-run, so the run
    // must have succeeded as well.
    await person.until(() => numbers().length === run.event_seq && run.status === 'succeeded')

    // A gap or a repeat fails here even where the count is right: [1, 1, 3] has three entries but
    // differs from `upTo(3)`, which is [1, 2, 3].
    expect(numbers()).toEqual(upTo(run.event_seq))
    expect(run.event_seq).toBeGreaterThan(2500)
    expect([...connections]).not.toContain('offline')
    expect([...errors]).toEqual([])
    expect(state().selectedRun).toMatchObject({
      status: 'succeeded',
      delegated_result: run.delegated_result,
    })

    // Steering a finished run resolves to false and puts the reason in the state. This comes after
    // the check of `errors`, which would otherwise contain that message.
    expect(await runs.steer(run.id, 'One more thing', 'one')).toBe(false)
    expect(state().error).toBe('This Sub-agent finished its run. Ask the main Agent to follow up.')
  },
)

it.each([
  ['the event socket', true],
  ['a socket of their own', false],
])('waits for a deployment that is away, and hears of later agents on %s', async (_, isShared) => {
  person.deployment.settings.runsOnEventSocket = isShared
  const { conversation_id, launch } = startChat()
  const away = { path: /\/agent-runs$/, answer: { status: 503 }, times: 3 }
  person.deployment.faults.add(away)
  const { runs, state, errors } = open(conversation_id)
  await person.until(() => state().runs !== null)
  expect([...errors]).toHaveLength(1)
  expect(state()).toMatchObject({ runs: [], error: '', isLoading: false })
  const first = launch('Compare the two offers')
  const second = launch('Ask before you save the comparison')
  await person.until(() => state().runs?.length === 2)
  runs.select(second.id)
  await person.until(() => state().approval !== null)
  const { approval } = state()
  if (!approval) throw new Error('Nothing was asked.')
  const decisions = [runs.decide(approval, 'allow'), runs.stop(first.id)]
  expect(await Promise.all(decisions)).toEqual([true, false])
  expect(state().notice).toBe('Approval decision recorded.')
  await person.until(() => state().selectedRun?.document_diffs.length === 1)
  expect(state().approval).toBeNull()
  expect(await runs.clear(second.id)).toBe(true)
  expect(state().notice).toBe(
    'Run cleared from the working list. Its history remains available here.',
  )

  const third = launch('Ask before you save the comparison')
  // Two runs plus the new one make three, so the cleared run is still listed.
  await person.until(() => state().runs?.length === 3)
  runs.select(third.id)
  await person.until(() => state().approval !== null)
  expect(await runs.stop(third.id)).toBe(true)
  await person.until(() => state().selectedRun?.status === 'stopped')
  await person.until(() => state().approval === null)
})

it('tells a sub-agent once what is sent again because no answer came', async () => {
  const { conversation_id, launch } = startChat()
  const run = launch('Read every page')
  const { runs, state } = open(conversation_id, run.id)
  await person.until(() => state().selectedRun !== null)
  const log = person.deployment.data.runs.events
  const told = () => log(run.id).filter(({ kind }) => kind === 'steering').length
  person.deployment.faults.add({ path: /\/steer$/, cut: 'answer' })
  expect(await runs.steer(run.id, 'Only the prices', 'one')).toBe(false)
  // The first call was carried out although its answer was lost. The repeat carries the same 'one'
  // and adds no event, while the same words under 'two' count as a new message.
  expect(await runs.steer(run.id, 'Only the prices', 'one')).toBe(true)
  expect(told()).toBe(1)
  expect(await runs.steer(run.id, 'Only the prices', 'two')).toBe(true)
  expect(told()).toBe(2)
})
