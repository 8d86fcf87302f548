/*
 * Drives the chat beside a document through questions, approvals, late steering, forks, failures,
 * deletion, paging and compaction, against a sample deployment on a test clock. `openSideChat`
 * gives a chat that is ready, `stored` gives the deployment's record of the same conversation, and
 * the tests compare the two. Waiting goes through `become` or `person.until`, which let time pass;
 * between waits the clock stands still, so a test can look at what a call changed at once. Faults
 * are added before the request they are meant to hit.
 */
import { chatBeside } from '@renderer/features/chat/approvals/approvedChats'
import { createChatApprovals } from '@renderer/features/chat/approvals/createChatApprovals'
import { decidesProposals } from '@renderer/features/chat/approvals/decisions'
import { createScopedChats } from '@renderer/features/chat/sideChat/createScopedChats'
import type {
  ScopedChatSession,
  ScopedChatSessionSnapshot,
} from '@renderer/features/chat/sideChat/scopedChatTypes'
import { type LiveAnswer, messageText } from '@renderer/features/transcript'
import { testConnection } from '@renderer/services/session/testing/signIn'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { signIn, type SignedIn } from './signedIn'

/**
 * `openSideChat`, `stored` and `fill` meet on the same conversation through this path.
 */
const DOCUMENT = 'engineering/Notes/Supplier call.md'

let person: SignedIn
beforeEach(async () => {
  person = await signIn()
})
afterEach(() => person.end())

/** The chat beside a document, as a window opens it. */
async function openSideChat() {
  const { session, clock } = person.context
  const nextFrame = (run: () => void) => clock.after(16, run)
  // Each call builds its own set of chats, so opening a second time shares no client state with
  // the first and stands for a restart. Frames run on the test clock, 16 ms ahead, and therefore
  // come only when a test lets time pass.
  const chats = createScopedChats(testConnection(session, person.context), { nextFrame })
  const chat = chats.getOrCreateScopedChatSession(DOCUMENT)
  chat.start()
  // A second start must not ask for the conversation again; the first test counts a single request
  // for it.
  chat.start()
  await become(chat, ({ status }) => status === 'ready')
  return chat
}

const become = (chat: ScopedChatSession, isSo: (now: ScopedChatSessionSnapshot) => boolean) =>
  person.until(() => isSo(chat.store.getState()))

/**
 * This also holds before a turn begins. Waiting for it right after `submit` works because `submit`
 * has set `isStreaming` by the time it returns.
 */
const idle = ({ isStreaming }: ScopedChatSessionSnapshot) => !isStreaming

/**
 * Texts are cut to 30 characters, so expected values must be cut as well or match just the
 * beginning.
 */
const textsOf = (chat: ScopedChatSession) =>
  chat.store
    .getState()
    .messages.map((message) => `${message.role}: ${messageText(message).slice(0, 30)}`)

const liveAnswer = ({ messages }: ScopedChatSessionSnapshot): LiveAnswer | undefined =>
  messages.findLast((message) => message.kind === 'live')

/**
 * Returns the deployment's live record, so setting a field on it changes how the deployment
 * behaves. The last match counts, because clearing the chat leads to a newer conversation for the
 * same document.
 */
const stored = () => {
  const { conversations } = person.deployment.data.chats
  const conversation = conversations.findLast((each) => each.scoped_loomwell_path === DOCUMENT)
  if (!conversation) throw new Error('The document has no conversation yet.')
  return conversation
}

it('answers beside the document, and says when the document may have changed', async () => {
  const chat = await openSideChat()
  const settled = vi.fn()
  chat.registerOnTurnSettled(settled)
  expect(person.deployment.traffic.to('POST', '/v1/chat-conversations/scoped')).toHaveLength(1)
  // The calls run from left to right: a blank text is refused, the second is trimmed and starts a
  // turn, and the third is refused because that turn is still running.
  expect([chat.submit('  '), chat.submit(' Write it down '), chat.submit('And?')]).toEqual([
    false,
    true,
    false,
  ])
  await become(chat, idle)
  expect(textsOf(chat)).toEqual([
    'user: Write it down',
    expect.stringMatching(/^assistant: I wrote it down/),
  ])
  // Once the turn is over, the shown messages carry the ids the deployment stored, which matters
  // for calls that name a message by its id, such as `editUserMessage`.
  expect(chat.store.getState().messages.map(({ id }) => id)).toEqual(
    stored().messages.map(({ id }) => id),
  )
  expect(settled).toHaveBeenCalledOnce()
})

it('takes up a turn that waits for approval after a restart', async () => {
  const first = await openSideChat()
  // The mode is set before the question is sent, so that the turn already runs under it.
  stored().approve_mode = 'manual'
  first.submit('Ask for approval before you save it')
  const waits = (now: ScopedChatSessionSnapshot) =>
    liveAnswer(now)?.statusNote === 'Waiting for approval...' &&
    liveAnswer(now)?.approvalProposalIds?.length === 1
  await become(first, waits)

  const second = await openSideChat()
  const settled = vi.fn()
  second.registerOnTurnSettled(settled)
  await become(second, waits)
  // Two chats have shown the proposal by now, yet a single presentation is stored.
  expect(stored().presentations).toHaveLength(1)
  const [proposal] = stored().pending_proposals
  // The decision is made in the deployment's data and not through a chat, so the second chat has
  // to hear of it over its own connection to the turn.
  person.deployment.data.decided(proposal?.id ?? '', 'allow')
  await become(second, idle)
  expect(textsOf(second).at(-1)).toMatch('assistant: Done.')
  expect(settled).toHaveBeenCalledOnce()
})

it('lets people decide what an agent asks beside the document', async () => {
  const chat = await openSideChat()
  stored().approve_mode = 'manual'
  const connection = testConnection(person.context.session, person.context)
  const approvals = createChatApprovals({
    connection: () => connection,
    chat: chatBeside(DOCUMENT, chat),
  })
  const leave = approvals.start()
  chat.submit('Ask for approval before you save it')
  await person.until(() => approvals.store.getState().proposals.length === 1)
  const [proposal] = approvals.store.getState().proposals
  if (proposal) await decidesProposals(approvals)(proposal, 'allow')
  await become(chat, idle)
  expect(textsOf(chat).at(-1)).toMatch('assistant: Done.')
  leave()
})

/** Has the agent answer, and lets the pane wait for the stored answer while `during` happens. */
async function askWithSlowEnd(chat: ScopedChatSession, during: () => Promise<unknown> | void) {
  const path = `/v1/chat-conversations/${stored().id}`
  // Delaying the read of the conversation opens a gap: the deployment has finished the turn while
  // the pane still shows it as running.
  person.deployment.faults.add({ path, method: 'GET', delayMs: 3000 })
  chat.submit('help')
  await person.until(() => stored().messages.length === 2)
  // Proves that the gap is there. Two stored messages, question and answer, mean the turn is over,
  // but the pane still offers steering.
  expect(chat.store.getState()).toMatchObject({ isStreaming: true, canSteer: true })
  await during()
  await become(chat, idle)
}

it('sends what came too late for the running turn as a message of its own', async () => {
  const chat = await openSideChat()
  let steered: Promise<void> | undefined
  // The promise is kept and not returned, because `during` is awaited before time moves on again,
  // and steering may need that time to finish.
  await askWithSlowEnd(chat, () => {
    steered = chat.steer('And shorter, help')
  })
  await steered
  await become(chat, idle)
  // The cut at 17 characters keeps 'And shorter, help' whole and leaves just the beginning of the
  // answers.
  expect(stored().messages.map(({ content }) => content.slice(0, 17))).toEqual([
    'help',
    'Words in your mes',
    'And shorter, help',
    'Words in your mes',
  ])
})

it('sends nothing into a fork that was opened meanwhile', async () => {
  const chat = await openSideChat()
  const fork = person.deployment.data.chats.start(
    { title: 'Fork' },
    person.deployment.data.person(person.userId),
  )
  let steered: Promise<unknown> | undefined
  await askWithSlowEnd(chat, () => {
    // The failure is caught at once and turned into its text, so that it does not surface as an
    // unhandled rejection while the test waits for other things.
    steered = chat.steer('And shorter').catch((failure: Error) => failure.message)
    return chat.openConversation(fork.id)
  })
  await person.until(() => chat.store.getState().error !== null)
  expect(await steered).toBe('Your message could not be sent. Send it again.')
  expect(chat.store.getState()).toMatchObject({
    conversationId: fork.id,
    error: 'Your message could not be sent. Send it again.',
  })
  // The late message went nowhere: the fork stays empty, and the first conversation keeps its
  // question and answer.
  expect([fork.messages.length, stored().messages.length]).toEqual([0, 2])
})

it('shows a fork that was opened while the deployment was away once it is back', async () => {
  const chat = await openSideChat()
  const { data, faults } = person.deployment
  const fork = data.chats.start({ title: 'Fork' }, data.person(person.userId))
  faults.add({ path: `/v1/chat-conversations/${fork.id}`, answer: { status: 503 }, times: 3 })
  // Not awaited, because the retries need time that passes in the waits below. The error has to
  // show first, and the fork afterwards.
  void chat.openConversation(fork.id)
  await become(chat, ({ error }) => error !== null)
  await become(chat, ({ conversationId }) => conversationId === fork.id)
  expect(chat.store.getState().error).toBeNull()
})

it('leaves a stopped turn even when the deployment cannot say what is left of it', async () => {
  const chat = await openSideChat()
  chat.submit('A long guide')
  // The question has 12 characters, so more than 500 in all means that at least 489 of the answer
  // are on the screen when it is stopped.
  await become(chat, ({ messages }) => messages.map(messageText).join('').length > 500)
  const { id } = stored()
  const path = `/v1/chat-conversations/${id}`
  const recover = person.deployment.faults.add({ path, times: 9, answer: { status: 500 } })
  await chat.stop()
  // Lifts the fault after `stop` has resolved, so stopping had to manage without a good answer.
  recover()
  expect(chat.store.getState()).toMatchObject({ isStreaming: false, canSteer: false })
  expect(textsOf(chat)).toEqual([
    'user: A long guide',
    expect.stringMatching(/^assistant: ## Step 1/),
  ])
  const cancels = person.deployment.traffic.frames.filter(
    ({ frame }) => (frame as { type?: string }).type === 'cancel_turn',
  )
  expect(cancels).toMatchObject([{ frame: { reason: 'Stopped by user' } }])
  expect(chat.submit('help')).toBe(true)
  await become(chat, idle)
  // The stopped pair stays and the new question adds another, which makes four.
  expect(textsOf(chat)).toHaveLength(4)
})

it('keeps a question that never arrived, with the reason', async () => {
  const chat = await openSideChat()
  await person.deployment.goDown()
  chat.submit('Is anybody there?')
  await become(chat, idle)
  // The reason appears twice, as the error of the chat and as the text of the answer, and the
  // failed pair remains when the next question succeeds.
  const reason = 'Server Error: Connection lost. Please try again.'
  expect(chat.store.getState().error).toBe(reason)
  await person.deployment.comeBack()
  chat.submit('help')
  await become(chat, idle)
  expect(textsOf(chat)).toEqual([
    'user: Is anybody there?',
    `assistant: ${reason.slice(0, 30)}`,
    'user: help',
    expect.stringMatching(/^assistant: Words/),
  ])
})

it('answers the latest question anew when it is edited', async () => {
  const chat = await openSideChat()
  chat.submit('think')
  await become(chat, idle)
  const [question, answer] = chat.store.getState().messages
  const edit = (text: string) => chat.editUserMessage(question?.id ?? '', text)
  // ' think ' is the old text once trimmed, so nothing changes and the edit is refused. 'help'
  // starts a new turn, and its repeat is refused while that runs.
  expect([edit(' think '), edit('help'), edit('help')]).toEqual([false, true, false])
  expect(chat.store.getState().messages).toMatchObject([
    { id: question?.id, text: 'help' },
    { id: answer?.id, state: 'searching' },
  ])
  await become(chat, idle)
  expect(textsOf(chat)).toEqual(['user: help', expect.stringMatching(/^assistant: Words/)])

  person.deployment.faults.add({ method: 'GET', times: 9, answer: { status: 500 } })
  await person.deployment.goDown()
  // The id from before the first edit still fits, since editing keeps the ids. When this edit
  // fails, the earlier text must come back.
  edit('think')
  await become(chat, idle)
  expect(textsOf(chat)[0]).toBe('user: help')
  expect(chat.store.getState().error).toBeTruthy()
})

it('shows the old messages again when they could not be deleted', async () => {
  const chat = await openSideChat()
  chat.submit('help')
  await become(chat, idle)
  const { id } = stored()
  const before = textsOf(chat)
  const refusal = { status: 403, body: { detail: 'Only administrators may delete.' } }
  person.deployment.faults.add({ method: 'DELETE', answer: refusal })
  const refused = chat.clear()
  // Looked at before the refusal arrives: the messages vanish at once, and nothing can be sent
  // while the deletion is pending.
  expect([textsOf(chat), chat.submit('Not now')]).toEqual([[], false])
  await refused
  expect(textsOf(chat)).toEqual(before)
  expect(chat.store.getState().error).toContain('Only administrators may delete.')

  await chat.clear()
  expect(textsOf(chat)).toEqual([])
  expect(stored().id).not.toBe(id)
  expect(chat.store.getState().conversationId).toBe(stored().id)
})

it('ends with its session: nothing is sent afterwards, and nothing is left on the screen', async () => {
  const chat = await openSideChat()
  chat.submit('A long guide')
  await become(chat, ({ canSteer }) => canSteer)
  person.leave()
  expect(chat.store.getState()).toMatchObject({ status: 'idle', messages: [], isStreaming: false })
  // Forgets the traffic so far, so that the final check counts just what is sent after leaving.
  person.deployment.traffic.clear()
  chat.start()
  expect(chat.submit('More')).toBe(false)
  await chat.loadMoreMessages()
  await expect(chat.compact(null)).rejects.toThrow('Log in before compacting a conversation.')
  // A minute passes so that a retry or timer left behind would show itself as a request.
  await person.clock.advance(60_000)
  expect(person.deployment.traffic.requests).toEqual([])
})

/** Has the conversation beside the document hold so many messages. */
function fill(count: number) {
  const { chats, person: personWith } = person.deployment.data
  const owner = personWith(person.userId)
  const conversation = chats.start({ title: 'Notes', scoped_loomwell_path: DOCUMENT }, owner)
  // Odd numbers are the person's and even ones the agent's, so an even count ends with an answer.
  for (let index = 1; index <= count; index += 1)
    chats.say(conversation, { role: index % 2 ? 'user' : 'assistant', content: `Note ${index}` })
  return conversation
}

/**
 * 'Note 8' becomes 8, and a text that is not a numbered note becomes NaN.
 */
const numbersOf = (chat: ScopedChatSession) =>
  chat.store.getState().messages.map((message) => Number(messageText(message).replace('Note ', '')))

it('loads a long conversation in pieces, also from a deployment that always sends the whole', async () => {
  const { id, messages } = fill(12)
  const whole = { status: 200, body: { id, title: 'Notes', updated_at: '', messages } }
  const path = /^\/v1\/chat-conversations\//
  const stopAnswering = person.deployment.faults.add({ path, times: 9, answer: whole })
  const chat = await openSideChat()
  // The answer holds all 12 messages, but the chat shows the newest five. Two more loads bring the
  // other seven, and the null cursor then says that nothing is left.
  expect(numbersOf(chat)).toEqual([8, 9, 10, 11, 12])
  await chat.loadMoreMessages()
  await chat.loadMoreMessages()
  const all = messages.map((_, index) => index + 1)
  expect([numbersOf(chat), chat.store.getState().messagesNextCursor]).toEqual([all, null])

  stopAnswering()
  chat.submit('help')
  await become(chat, idle)
  // The two NaN are the question 'help' and its answer, which `toEqual` accepts as equal to NaN.
  expect(numbersOf(chat)).toEqual([...all, NaN, NaN])
})

it('shows the newest messages anew when those before them no longer fit', async () => {
  const { messages } = fill(12)
  const chat = await openSideChat()
  // Removes notes 1 to 8 from the deployment while the chat shows 8 to 12. Note 8 is gone there,
  // so older messages cannot simply be put in front, and the list is replaced by 9 to 12.
  messages.splice(0, 8)
  await chat.loadMoreMessages()
  expect(numbersOf(chat)).toEqual([9, 10, 11, 12])
  expect(chat.store.getState()).toMatchObject({
    messagesNextCursor: null,
    isLoadingMoreMessages: false,
  })
})

/**
 * Without a notice the text is the state alone, 'idle'; with one it reads 'idle, unchanged'.
 */
const compaction = ({ compactionNotice, compactionState }: ScopedChatSessionSnapshot) =>
  [compactionState, compactionNotice].filter(Boolean).join(', ')

it('shows what a compaction has left of the conversation', async () => {
  const conversation = fill(2)
  const chat = await openSideChat()
  const state = () => compaction(chat.store.getState())
  await chat.compact(null)
  expect(state()).toBe('pending')
  await person.until(() => state() === 'idle, unchanged')

  // Added behind the chat's back, so note 3 can appear only if the chat reads the conversation
  // again after the compaction.
  person.deployment.data.chats.say(conversation, { role: 'system', content: 'Note 3' })
  const closeView = chat.start()
  await chat.compact('Keep the prices')
  closeView()
  chat.start() // The next view.
  await person.until(() => state() === 'idle')
  expect(numbersOf(chat)).toEqual([1, 2, 3])
})

// The columns are the title, the state left on the deployment, the number of failing reads, the
// state the chat must end in, and the limit in seconds of test time.
it.each([
  ['was done before anybody listened', 'idle', 0, 'idle', 5],
  ['never reports', 'in_progress', 0, 'idle', 125],
  ['cannot be followed', 'in_progress', 3, 'failed', 10],
] as const)(
  'a compaction that %s does not run for ever',
  async (_, left, failures, end, seconds) => {
    const conversation = fill(4)
    const chat = await openSideChat()
    const { clock, deployment } = person
    const body = { id: conversation.id, compaction_state: 'pending' }
    // The request gets a fixed answer, 'pending', whatever state the conversation is given below.
    deployment.faults.add({ path: /compact$/, answer: { status: 200, body } })
    if (failures) deployment.faults.add({ method: 'GET', times: failures, answer: { status: 500 } })
    Object.assign(conversation, { compaction_state: left })
    deployment.traffic.clear()
    const start = clock.now()
    await chat.compact(null)
    await person.until(
      () => !['pending', 'in_progress'].includes(compaction(chat.store.getState())),
    )
    expect(compaction(chat.store.getState())).toBe(end)
    expect((clock.now() - start) / 1000).toBeLessThan(seconds)
    // With three failures that makes four requests: the one for the compaction and three reads,
    // after which the chat gives up.
    if (failures) expect(deployment.traffic.requests).toHaveLength(1 + failures)
  },
)
