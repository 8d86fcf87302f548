/*
 * Follows background runs through the renderer's follower while connections drop, tokens expire
 * and a decision is awaited. launch creates runs directly in the deployment's data, and follow
 * attaches a follower that records whatever its callbacks report. The tests then compare the
 * recorded sequence numbers with a full count from 1, which exposes lost, repeated and misplaced
 * events alike. Each test signs in anew, so runs and settings start afresh.
 */
import { createBackgroundRunClient } from '@renderer/services/loomwell/agentRuns/backgroundRunClient'
import { createRunFollower } from '@renderer/services/loomwell/agentRuns/follower'
import type { AgentRunEvent } from '@renderer/services/loomwell/agentRuns/events'
import {
  createConversationEvents,
  type ConversationEvents,
} from '@renderer/services/loomwell/conversationRooms'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { signIn, type SignedIn } from './signedIn'

let person: SignedIn
let live: ConversationEvents
beforeEach(async () => {
  person = await signIn()
  live = createConversationEvents(person.context)
})
afterEach(() => person.end())

/**
 * Puts all tasks into one new conversation of the signed-in person and returns the deployment's
 * own run records. Their status and event_seq go on changing while a test waits.
 */
function launch(...tasks: string[]) {
  const { data } = person.deployment
  const owner = data.person(person.userId)
  const conversation = data.chats.start({ title: 'Offers' }, owner)
  return tasks.map((task) =>
    data.runs.launch(
      {
        conversation_id: conversation.id,
        parent_turn_id: crypto.randomUUID(),
        alias: 'Ada',
        agent_selector: 'researcher',
        agent_name: 'Researcher',
        task,
      },
      owner,
    ),
  )
}

/**
 * Each call makes a separate follower with its own lists, so two of them can watch the same run
 * independently. Without a conversation id the follower knows only the runs it is told to follow.
 */
function follow(conversationId?: string) {
  const client = createBackgroundRunClient(person.transport)
  const events: AgentRunEvent[] = []
  const statuses: string[] = []
  const connections: string[] = []
  const errors: unknown[] = []
  const follower = createRunFollower(
    {
      conversationId,
      openStream: live.openAgentRunStream,
      readEvents: client.listBackgroundRunEvents,
      onEvent: (event) => events.push(event),
      // Gives entries such as "1 queued", so that the statuses of several runs can be told apart
      // in one list.
      onStatus: (run) => statuses.push(`${run.launch_order} ${run.status}`),
      onConnection: (connection) => connections.push(connection),
      onError: (error) => errors.push(error),
    },
    person.context,
  )
  // Sequence numbers count per run, so events of different runs must be separated before they are
  // compared.
  const numbersOf = (runId: string) =>
    events.filter((event) => event.run_id === runId).map((event) => event.event_seq)
  return { client, follower, events, statuses, connections, errors, numbersOf }
}

/**
 * upTo(3) gives 1, 2, 3: the numbers a run with three events must show.
 */
const upTo = (count: number) => Array.from({ length: count }, (_, index) => index + 1)

it.each([
  ['the event socket', true],
  ['a socket of their own', false],
])('follows two runs to their end through lost connections, on %s', async (_, isShared) => {
  // Set before the follower connects, since it decides which socket carries the runs.
  person.deployment.settings.runsOnEventSocket = isShared
  const [one, two] = launch('Compare the two offers', 'fail, please')
  if (!one || !two) throw new Error('Nothing was launched.')
  const { client, connections, errors, follower, numbersOf, statuses } = follow(one.conversation_id)
  follower.follow([one.id, two.id])
  await person.until(() => numbersOf(one.id).length >= 4)
  person.renewToken()
  person.deployment.sockets.drop(1012)
  // The second drop waits for more events, so it hits a connection that has already recovered from
  // the first.
  await person.until(() => numbersOf(one.id).length >= 9)
  person.deployment.sockets.drop(1006)
  await person.until(() => statuses.includes('1 succeeded'))

  const runs = await client.listConversationBackgroundRuns(one.conversation_id)
  expect(runs.map((run) => run.status)).toEqual(['succeeded', 'failed'])
  expect(runs.map((run) => numbersOf(run.id))).toEqual(runs.map((run) => upTo(run.event_seq)))
  // Each status is reported once, although the stream was resumed twice.
  expect(statuses.join()).toBe('1 queued,2 queued,1 running,2 running,2 failed,1 succeeded')
  // With a valid token at hand both drops stay hidden: no reconnecting state is reported.
  expect(connections).toEqual(['connecting', 'connected'])
  expect(errors).toEqual([])
})

it.each([
  ['the event socket', true],
  ['a socket of their own', false],
])('asks for a newer token when the last one ran out meanwhile, on %s', async (_, isShared) => {
  person.deployment.settings.runsOnEventSocket = isShared
  const [run] = launch('Compare the two offers')
  if (!run) throw new Error('Nothing was launched.')
  const { connections, follower, numbersOf } = follow(isShared ? run.conversation_id : undefined)
  follower.follow([run.id])
  await person.until(() => numbersOf(run.id).length >= 3)
  // Unlike renewToken in the test above, this leaves the follower with a token that is no longer
  // accepted, so the break becomes visible as reconnecting.
  person.expireToken()
  person.deployment.sockets.drop(1012)
  await person.until(() => run.status === 'succeeded' && numbersOf(run.id).length === run.event_seq)
  expect(connections).toEqual(['connecting', 'connected', 'reconnecting', 'connected'])
})

it('brings a second follower up to date, and goes on after a decision', async () => {
  const [run] = launch('Ask before you save the comparison')
  if (!run) throw new Error('Nothing was launched.')
  const first = follow(run.conversation_id)
  first.follower.follow([run.id])
  await person.until(() => first.statuses.includes('1 waiting_for_approval'))

  // This follower starts when the run is already waiting, so it has to receive all earlier events
  // before it is level with the first.
  const second = follow(run.conversation_id)
  second.follower.follow([run.id])
  await person.until(() => second.statuses.includes('1 waiting_for_approval'))
  const asked = second.events.findLast((event) => event.kind === 'approval')
  // Besides failing clearly, this check narrows the event's type so that the approval's fields can
  // be read.
  if (asked?.kind !== 'approval') throw new Error('Nothing was asked.')
  const { approval_id, tool_call_id, action_hash, policy_generation } = asked.data
  // The decision repeats the ids, hash and policy generation from the request, which tie it to
  // exactly the action that was asked about.
  await second.client.decideBackgroundRun(run.id, {
    decision: 'allow',
    idempotency_key: 'decision-1',
    approval_id,
    tool_call_id,
    action_hash,
    expected_policy_generation: policy_generation,
  })
  // The second follower's client decided, yet the first follower must see the run go on.
  await person.until(() => first.statuses.includes('1 succeeded'))
  const { document_diffs } = await first.client.getBackgroundRun(run.id)
  expect(document_diffs.map((diff) => diff.canonical_path)).toEqual(['~/Light module offers.md'])
  for (const { connections, numbersOf } of [first, second]) {
    expect(numbersOf(run.id)).toEqual(upTo(run.event_seq))
    expect(connections).not.toContain('reconnecting')
  }
})

it('reads a history that is too long to replay', async () => {
  const [run] = launch('slow')
  if (!run) throw new Error('Nothing was launched.')
  const { runs } = person.deployment.data
  // All 2500 events are stored before anyone follows, so they can only come from the history.
  for (const output_seq of upTo(2500))
    runs.append(run, 'output_delta', { delta: 'word ', output_seq })
  const { follower, numbersOf, connections } = follow()
  follower.follow([run.id])
  // More than the 2500 appended here: the run's own events count too.
  await person.until(() => numbersOf(run.id).length > 2501)
  expect(numbersOf(run.id)).toEqual(upTo(run.event_seq))
  expect(connections).toEqual(['connecting', 'connected'])
})
