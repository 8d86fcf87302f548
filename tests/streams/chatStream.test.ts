/*
 * Runs the renderer's chat streams against the deployment that comes with a signed-in test person,
 * and compares what the callbacks told with the conversation that is stored. Each chat() stands
 * for one window with its own transport, streams and record of callbacks, while the windows of one
 * test share the person, the clock and the deployment. Where a test has to step in during a turn,
 * it starts the stream without awaiting it, lets person.until pass time up to a certain state,
 * acts, and then takes the stored conversation through settled().
 */
import {
  createChatStreamReads,
  createChatStreams,
  type ChatConnectionStatus,
  type ChatControlFunctions,
  type ChatStreamCallbacks,
  type ChatWaitReason,
} from '@renderer/services/chatStream'
import { createLoomwellTransport } from '@renderer/services/loomwell/transport'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { signIn, type SignedIn } from './signedIn'

/**
 * Replaced before each test and ended after it. The helpers read it when they are called, so what
 * chat() returns belongs to the current test alone.
 */
let person: SignedIn
beforeEach(async () => {
  person = await signIn()
})
afterEach(() => person.end())

/** A person at the chat: what the callbacks told so far, and the streams to work with. */
function chat() {
  const { session, clock } = person.context
  const transport = createLoomwellTransport(session, {
    clock,
    // Rejects, so that a stream which took this way would come to an error instead of getting an
    // answer nobody planned.
    webCommands: () => Promise.reject(new Error('No command is expected.')),
  })
  const streams = createChatStreams({ ...person.context, reads: createChatStreamReads(transport) })
  const seen = {
    answer: '',
    thinking: '',
    statuses: [] as (ChatConnectionStatus | null)[],
    proposals: new Set<string>(),
    errors: [] as string[],
    waits: [] as ChatWaitReason[],
    controls: null as ChatControlFunctions | null,
  }
  const callbacks: ChatStreamCallbacks = {
    onDelta: (delta) => void (seen.answer += delta),
    onThinkingDelta: (delta) => void (seen.thinking += delta),
    // Clears the answer alone: a new attempt tells its text from the start, and the abandoned text
    // would otherwise stay in front of it. The thinking gathered so far is kept.
    onAttemptReset: () => void (seen.answer = ''),
    onConnectionStatus: (status) => void seen.statuses.push(status),
    // A set, so that a proposal announced twice, for instance after a reconnection, counts once.
    // The test with two approvals relies on this when it waits for a size above 1.
    onApprovalRequested: (id) => void seen.proposals.add(id),
    onWaiting: (_, reason) => void seen.waits.push(reason),
    onError: (message) => void seen.errors.push(message),
    // The latest controls replace the earlier ones, so a test must use them while the turn that
    // reported them is still the one it means.
    onControlReady: (controls) => void (seen.controls = controls),
  }
  return { streams, seen, callbacks }
}

/** Lets time pass until a promise is settled. */
async function settled<T>(promise: Promise<T>): Promise<T> {
  let done = false
  const finish = () => void (done = true)
  // Both outcomes end the wait, so a rejected promise doesn't keep time running on. The original
  // promise is returned afterwards and hands its value or its error to the caller.
  promise.then(finish, finish)
  await person.until(() => done)
  return promise
}

/**
 * Looks for the value 5 exactly, so a wait that is reported several times while it counts down
 * adds one to the number and not one for each second. A null status is left out as well.
 */
const reconnections = (statuses: (ChatConnectionStatus | null)[]) =>
  statuses.filter((status) => status?.state === 'reconnecting' && status.retryInSeconds === 5)

// The number is how many reconnections the row must show: "gap" has to get by with none, "slow,
// drop" needs exactly one. The extra words are part of the message and must be found unchanged in
// the stored question.
it.each([
  ['Where does the launch stand?', 0],
  ['Where does the launch stand? slow, drop', 1],
  ['Where does the launch stand? slow, restart', 1],
  ['Where does the launch stand? gap', 0],
  ['Where does the launch stand? twice', 0],
  ['Where does the launch stand? shuffle', 0],
  ['Where does the launch stand? resync', 0],
  ['Where does the launch stand? doubt', 1],
  ['Where does the launch stand? unavailable', 1],
  ['Where does the launch stand? slow, silence', 1],
  ['Where does the launch stand? reset', 0],
  ['A long guide, drop and gap and twice', 1],
  ['Write it down', 0],
  ['Check the citations', 0],
])('streams the same answer that is stored: %s', async (message, lost) => {
  const { streams, seen, callbacks } = chat()
  const conversation = await settled(streams.streamChatMessage({ message }, callbacks))
  // Anything in "more" would mean that a retry had stored the question or its answer a second
  // time.
  const [asked, answer, ...more] = conversation.messages
  expect([asked?.content, more]).toEqual([message, []])
  expect(answer?.completion_status).toBe('succeeded')
  // The streamed text may hold more in front of the stored answer, so just its end is compared.
  // The fallback has to be a text that isn't streamed: with an empty one the check would pass
  // without an answer, since any string ends with ''.
  expect(seen.answer.trim().endsWith(answer?.content ?? 'no answer')).toBe(true)
  expect(reconnections(seen.statuses)).toHaveLength(lost)
})

it('follows a running turn from another window, past a renewed token and a server that was away', async () => {
  const first = chat()
  const result = first.streams.streamChatMessage({ message: 'A long guide' }, first.callbacks)
  await person.until(() => first.seen.answer.length > 500)
  // The newest conversation is taken from the deployment, as the first stream's promise gives it
  // out only when the turn is over.
  const [conversation] = person.deployment.data.chats.conversations.slice(-1)
  if (!conversation?.active_turn) throw new Error('The turn should still run.')

  const second = chat()
  const attached = second.streams.attachChatConversation(
    conversation.id,
    conversation.active_turn,
    second.callbacks,
  )
  // Lets the second window get well into the answer before its connection is disturbed, so that it
  // has text which could be lost or doubled.
  await person.until(() => second.seen.answer.length > 1000)
  person.renewToken()
  await person.deployment.goDown()
  // More than 20 statuses show that the window goes on trying while the server is away, and
  // doesn't give up after a few attempts.
  await person.until(() => second.seen.statuses.length > 20)
  await person.deployment.comeBack()
  // Both streams depend on the same clock, so they are awaited together.
  const [one, two] = await settled(Promise.all([result, attached]))
  expect(two).toEqual(one)
  // The second window came when over 500 characters had been told already. Equal texts mean that
  // it was given the beginning too, and that the interruption neither dropped nor repeated a
  // piece.
  expect(second.seen.answer).toBe(first.seen.answer)
})

// Two names for one wait: the second column is the reason the callback gets, the third is the
// status the deployment keeps for the turn.
it.each([
  ['Let two agents look at it', 'subagent', 'waiting_for_subagents'],
  ['Count the photos in my folder', 'local_operation', 'awaiting_local_tool'],
])('says what a turn waits for: %s', async (message, reason, status) => {
  const { streams, seen, callbacks } = chat()
  const result = streams.streamChatMessage({ message }, callbacks)
  await person.until(() => seen.waits.length > 0)
  const [conversation] = person.deployment.data.chats.conversations.slice(-1)
  // The list must hold the reason once, so a wait that was told twice by now fails here.
  expect([seen.waits, conversation?.active_turn?.status]).toEqual([[reason], status])
  const answer = (await settled(result)).messages.at(-1)?.content ?? 'no answer'
  expect(seen.answer.endsWith(answer)).toBe(true)
})

it('finishes its turn when another window has asked the next question meanwhile', async () => {
  const [first, second] = [chat(), chat()]
  const message = 'Where does the launch stand?'
  const result = first.streams.streamChatMessage({ message }, first.callbacks)
  await person.until(() => first.seen.answer.length > 300)
  const [conversation] = person.deployment.data.chats.conversations.slice(-1)
  person.deployment.sockets.drop(1006)
  // The first window is cut off while its turn comes to an end. The conversation is the
  // deployment's own object, which is why its active turn can be watched here.
  await person.until(() => !conversation?.active_turn)
  const next = { message: 'A long guide', conversationId: conversation?.id }
  const following = second.streams.streamChatMessage(next, second.callbacks)
  // The stream is done when its own turn is done, although the conversation it returns already has
  // the other window's turn running. Waiting for active_turn to be null would tie it to a question
  // it didn't ask.
  expect((await settled(result)).active_turn).not.toBeNull()
  expect((await settled(following)).messages).toHaveLength(4)
})

it('sends a message and stops it although the token ran out while the machine slept', async () => {
  const { streams, seen, callbacks } = chat()
  person.expireToken()
  const result = streams.streamChatMessage({ message: 'A long guide' }, callbacks)
  await person.until(() => seen.answer.length > 0)
  const [conversation] = person.deployment.data.chats.conversations.slice(-1)
  // The token runs out a second time, so sending and stopping each have to cope with an expired
  // one.
  person.expireToken()
  await streams.cancelChatTurn(conversation?.id ?? '', conversation?.active_turn?.turn_id ?? '')
  expect((await settled(result)).messages.at(-1)?.completion_status).toBe('stopped')
})

it('waits for a decision, takes up a steer, and stops when asked to', async () => {
  const { streams, seen, callbacks } = chat()
  const message = 'Ask for approval before you save it'
  const first = streams.streamChatMessage({ message, approveMode: 'manual' }, callbacks)
  await person.until(() => seen.proposals.size > 0)
  expect(await seen.controls?.steerTurn('Keep it short')).toMatchObject({ disposition: 'steer' })
  // The decision comes after the steer on purpose: as long as the proposal is open the turn can't
  // finish, so the steer is sure to meet a running turn.
  for (const proposal of seen.proposals) person.deployment.data.decided(proposal, 'allow')
  const { id: conversationId, messages } = await settled(first)
  expect(messages.at(-1)?.content).toContain('Keep it short')

  const again = streams.streamRegenerateTurn(conversationId, messages.at(-1)?.id ?? '', callbacks)
  // The set still holds the proposal of the first turn, so the one of the new turn makes it two.
  await person.until(() => seen.proposals.size > 1)
  await seen.controls?.cancelTurn()
  const stopped = await settled(again)
  // The first status belongs to the question, the second to the new answer. Two entries show that
  // producing it again replaced the old answer and didn't add a third message.
  expect(stopped.messages.map((each) => each.completion_status)).toEqual(['succeeded', 'stopped'])

  const [asked] = stopped.messages
  const edited = streams.streamEditTurn(conversationId, asked?.id ?? '', 'help', callbacks)
  expect((await settled(edited)).messages.map((each) => each.content)[0]).toBe('help')
})

it('tells of an error and ends with the stored failure', async () => {
  const { streams, seen, callbacks } = chat()
  const conversation = await settled(streams.streamChatMessage({ message: 'fail' }, callbacks))
  // The text told through onError has to be the one that is stored with the failed answer.
  expect(conversation.messages.at(-1)).toMatchObject({
    completion_status: 'failed',
    error_details: seen.errors[0],
  })
})
