/*
 * Plays a person at the main chat through its thread controller, and compares the thread on screen
 * with what the deployment has stored. Small helpers write, wait and read; they look at the
 * current state with each call, since threads and conversations change as the clock moves. Tests
 * bring trouble through sockets, faults and a server that goes down, and several keep the returned
 * function to end it. A move to another deployment and back is played by a snapshot of one window
 * that is restored in a second one.
 */
import type { ChatThreadController } from '@renderer/features/chat'
import { UNFILED } from '@renderer/features/chat/threads/chatThread'
import type { OutgoingMessage } from '@renderer/features/chat/threads/chatSessionTypes'
import { messageText } from '@renderer/features/transcript'
import { createChatClient } from '@renderer/services/loomwell/chats/chatClient'
import { createDrafts } from '@renderer/services/drafts/createDrafts'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { openChatWindow, threadOnScreen } from './chatWindow'
import { signIn, type SignedIn } from './signedIn'

let person: SignedIn
beforeEach(async () => {
  person = await signIn()
})
afterEach(() => person.end())

const openWindow = () => openChatWindow(person).chat
const shown = threadOnScreen
/**
 * Sends as the person at the composer does. Replies on somebody else's behalf call submitChat
 * directly, without this flag and with a delivery to report to.
 */
const write = (chat: ChatThreadController, text: string, more: Partial<OutgoingMessage> = {}) =>
  chat.submitChat({ text, isFromComposer: true, ...more })
const draft = (chat: ChatThreadController, text: string) =>
  chat.setComposerDraft(shown(chat).key, text)
const textsOf = (chat: ChatThreadController) =>
  shown(chat).messages.map((message) => `${message.role}: ${messageText(message).slice(0, 30)}`)
const queue = (chat: ChatThreadController) => shown(chat).queuedMessages.map(({ text }) => text)
/**
 * Gives the last message only while it is live. Null means that the stored copy has taken its
 * place, or that the thread is empty.
 */
const answer = (chat: ChatThreadController) => {
  const last = shown(chat).messages.at(-1)
  return last?.kind === 'live' ? last : null
}
/**
 * Asks for both, so the wait goes on while a live answer still stands, whatever the status says.
 * It can follow write directly, because sending sets the status to "streaming" at once.
 */
const rests = (chat: ChatThreadController) =>
  person.until(() => shown(chat).status !== 'streaming' && !answer(chat))
/**
 * Counts the text of the whole thread, the question included. After "A long guide", which has 12
 * characters, a length of 300 is passed when the answer has 289.
 */
const writes = (chat: ChatThreadController, length = 300) =>
  person.until(() => shown(chat).messages.map(messageText).join('').length > length)

/**
 * Hands out the deployment's own object and not a copy, so tests that set active_turn or take
 * messages away change what the deployment has.
 */
const stored = () => {
  const conversation = person.deployment.data.chats.conversations.at(-1)
  if (!conversation) throw new Error('Nothing was asked yet.')
  return conversation
}
const storedTexts = () => stored().messages.map(({ content }) => content.slice(0, 17))

it('sends the queue as one message when the answer ends, and leaves what is being typed', async () => {
  const chat = openWindow()
  draft(chat, 'help')
  write(chat, 'help')
  // Checked before any time passes: sending empties the composer and marks the thread as busy at
  // once, which is what puts "a" and "b" into the queue.
  expect([shown(chat).draft, shown(chat).status]).toEqual(['', 'streaming'])
  write(chat, 'a')
  write(chat, 'b')
  draft(chat, 'half a thought')
  expect(queue(chat)).toEqual(['a', 'b'])
  // Four messages are two questions with their answers. Had "a" and "b" been sent one by one, the
  // third would be "a" alone.
  await person.until(() => stored().messages.length === 4)
  await rests(chat)
  expect(stored().messages[2]?.content).toBe('a\n\nb')
  expect(shown(chat)).toMatchObject({ draft: 'half a thought', queuedMessages: [], error: null })
  // Equal ids show that the messages made in the window have been exchanged for the stored ones.
  expect(shown(chat).messages.map(({ id }) => id)).toEqual(stored().messages.map(({ id }) => id))
})

it('lists a new conversation as soon as the deployment has it, and follows it in the background', async () => {
  const chat = openWindow()
  write(chat, 'A long guide')
  await person.until(() => shown(chat).conversationId !== null)
  const first = shown(chat)
  expect(chat.store.getState().chatConversations).toMatchObject([{ id: first.conversationId }])
  chat.startNewChat()
  // Found by its key, since another thread is on screen now. The key stays the same when the chat
  // gets its conversation id.
  const thread = () => chat.store.getState().chatThreads.get(first.key)
  await person.until(() => thread()?.status === 'done-unread')
  await chat.openChatConversation(first.conversationId ?? '')
  // Opening the chat counts as reading it, so the unread mark is gone.
  expect(shown(chat)).toMatchObject({ key: first.key, status: 'idle' })
})

it('puts a message that came too late for the turn back to its place in the queue', async () => {
  const chat = openWindow()
  write(chat, 'A long guide')
  await writes(chat)
  for (const text of ['x', 'y', 'z']) write(chat, text)
  await person.until(() => shown(chat).canSteer)
  const { active_turn } = stored()
  stored().active_turn = null // The deployment has ended the turn, and the window doesn't know yet.
  // The middle one of three is steered. With the first or the last, a message put back at an end
  // of the queue could pass unnoticed.
  const id = shown(chat).queuedMessages[1]?.id ?? ''
  const { key } = shown(chat)
  // The second call is refused because the message is on its way already; otherwise it could be
  // carried out twice.
  expect([chat.steerQueuedMessage(key, id), chat.steerQueuedMessage(key, id)]).toEqual([
    true,
    false,
  ])
  await person.until(() => !shown(chat).queuedMessages[1]?.isSteering)
  expect(queue(chat)).toEqual(['x', 'y', 'z'])
  // Gives the deployment its turn back, so that it can end in the ordinary way and let the queue
  // go out.
  stored().active_turn = active_turn
  await person.until(() => stored().messages.length === 4)
  expect(stored().messages[2]?.content).toBe('x\n\ny\n\nz')
})

it('shows a message that the turn has taken as a part of its work', async () => {
  const chat = openWindow()
  write(chat, 'Where does the launch stand? slow')
  await person.until(() => shown(chat).canSteer)
  write(chat, 'And shorter', { steers: true })
  expect(shown(chat).queuedMessages).toMatchObject([{ text: 'And shorter', isSteering: true }])
  // The message leaves the queue when the turn has taken it, and is then found among the work of
  // the live answer.
  await person.until(() => queue(chat).length === 0)
  expect(
    answer(chat)?.liveWorkItems.map(({ kind, text }) => kind === 'steering' && text),
  ).toContain('And shorter')
  await rests(chat)
  // A message the turn has taken is no question of its own, so the conversation keeps one question
  // and one answer.
  expect(stored().messages).toHaveLength(2)
})

// The second column says where the test goes on after the loss: in the same window, or in a new
// one that has nothing but the snapshot. Only the first column is part of the title.
it.each([
  ['', (chat: ChatThreadController) => chat],
  [
    ', also after a look at another deployment',
    (chat: ChatThreadController) => {
      const back = openWindow()
      back.restoreChatSession(chat.snapshotChatSession())
      return back
    },
  ],
])('has a message carried out once whose receipt was lost%s', async (_when, goOn) => {
  const before = openWindow()
  write(before, 'A long guide')
  await writes(before)
  await person.until(() => shown(before).canSteer)
  // Comes before the message is sent, so that the receipt is lost and not the message.
  const recover = person.deployment.sockets.hang('answers')
  write(before, 'And shorter', { steers: true })
  await person.clock.advance(100)
  const chat = goOn(before)
  await person.clock.advance(20_000)
  // After 20 seconds without a receipt the message is neither dropped nor given back as an
  // ordinary one, as nobody can tell yet whether it was taken.
  expect(shown(chat).queuedMessages).toMatchObject([{ isSteering: true }])
  recover()
  await person.until(() => stored().active_turn === null)
  await person.until(() => queue(chat).length === 0)
  await rests(chat)
  // Leaves time for a late repetition to show up. The turn must still hold the message once, and
  // no third message may have been stored.
  await person.clock.advance(10_000)
  expect(stored().messages).toHaveLength(2)
  expect(stored().work.filter(({ text }) => text === 'And shorter')).toHaveLength(1)
})

it('stops a turn, holds the queue until somebody sends it, and shows what was kept of the answer', async () => {
  const chat = openWindow()
  write(chat, 'A long guide')
  await writes(chat)
  write(chat, 'help')
  // Not awaited yet, because the clock has to move on for the stop to come through, and the
  // "stopping" state is to be seen before that.
  const stopping = chat.stopChatGeneration()
  expect(answer(chat)).toMatchObject({ state: 'stopping', statusNote: 'Stopping…' })
  await person.until(() => shown(chat).status === 'cancelled')
  await stopping
  await rests(chat)
  expect(stored().messages.at(-1)?.completion_status).toBe('stopped')
  expect(textsOf(chat)[1]).toMatch(/^assistant: ## Step 1/)
  // When an answer ends by itself the queue goes out, but after a stop it must still be there a
  // minute later.
  await person.clock.advance(60_000)
  expect([shown(chat).status, queue(chat)]).toEqual(['cancelled', ['help']])
  chat.sendQueuedMessages(shown(chat).key)
  // The second call finds nothing left to send, so "help" is stored once.
  chat.sendQueuedMessages(shown(chat).key)
  await rests(chat)
  expect(storedTexts()).toEqual(['A long guide', expect.anything(), 'help', expect.anything()])
})

it('says so when a turn cannot be stopped, and shows the answer to its end', async () => {
  const chat = openWindow()
  write(chat, 'Where does the launch stand?')
  await writes(chat)
  const { active_turn } = stored()
  stored().active_turn = null // Both sockets refuse the stop.
  // Started together: the stop needs passing time to fail, and person.until provides it.
  await Promise.all([chat.stopChatGeneration(), person.until(() => shown(chat).error !== null)])
  // Put back before the end, so that the turn the window still follows can run to a stored answer.
  stored().active_turn = active_turn
  expect(shown(chat)).toMatchObject({
    status: 'streaming',
    error: "Couldn't stop the response. Please try again.",
  })
  await rests(chat)
  expect(stored().messages.at(-1)?.completion_status).toBe('succeeded')
})

it('leaves the chats of the next deployment alone when a stop fails after its person has gone there', async () => {
  const chat = openWindow()
  write(chat, 'A long guide')
  await writes(chat)
  person.deployment.sockets.hang()
  void chat.stopChatGeneration()
  // Empties the window while the stop is still hanging. When that fails later, it must not bring
  // back a thread or write an error into the next deployment's chats.
  chat.restoreChatSession(null)
  person.leave()
  await person.clock.advance(60_000)
  expect([...chat.store.getState().chatThreads]).toEqual([])
})

it('takes the next message after a stop that got stuck while the answer came to its end', async () => {
  const chat = openWindow()
  write(chat, 'Where does the launch stand?')
  await writes(chat)
  const recover = person.deployment.sockets.hang()
  const { clock } = person
  // Lets at least the given time pass in the steps of person.until. From 1000 on the clock,
  // passes(30_000) ends at 31000 or a little later.
  const passes = (ms: number) => {
    const end = clock.now() + ms
    return person.until(() => clock.now() >= end)
  }
  await passes(30_000)
  void chat.stopChatGeneration()
  await passes(180_000)
  // The stop has had no reply for three minutes, and still the thread must not stay busy or keep a
  // live answer, or the next message would wait in the queue for good.
  expect([shown(chat).status, answer(chat)]).toEqual(['cancelled', null])
  recover()
  write(chat, 'help')
  await rests(chat)
  expect(textsOf(chat)).toHaveLength(4)
})

it('stops a turn that had no name yet, although the next question is asked already', async () => {
  const chat = openWindow()
  write(chat, 'A long guide')
  await chat.stopChatGeneration()
  // Neither chat is in the deployment at this point, so the slice from this index gives exactly
  // the two that this test begins.
  const first = person.deployment.data.chats.conversations.length
  write(chat, 'help')
  await rests(chat)
  await person.clock.advance(5000)
  await person.until(() => textsOf(chat).length === 2)
  const asked = person.deployment.data.chats.conversations.slice(first)
  // Sorted, because the stop of the first chat and the answer of the second may be stored in
  // either order.
  expect(asked.map(({ messages }) => messages.at(-1)?.completion_status).sort()).toEqual([
    'stopped',
    'succeeded',
  ])
})

it('finds a new chat that was stopped before its receipt came, and stops it there', async () => {
  const chat = openWindow()
  write(chat, 'A long guide, silence')
  await chat.stopChatGeneration()
  // The stop came before the window knew which conversation it had begun. It has to learn the id
  // first, since a stop needs it.
  await person.until(() => shown(chat).conversationId !== null)
  await rests(chat)
  expect(stored().messages.at(-1)?.completion_status).toBe('stopped')
  expect(shown(chat)).toMatchObject({ status: 'cancelled', error: null, isGone: false })
  expect(textsOf(chat)).toHaveLength(2)
})

it('gives a question back that was stopped before it could be sent, or says so below it', async () => {
  const chat = openWindow()
  await person.deployment.goDown()
  write(chat, 'Is anybody there?')
  await chat.stopChatGeneration()
  await person.clock.advance(60_000)
  await person.deployment.comeBack()
  await person.until(() => shown(chat).draft !== '')
  // Nothing had reached the deployment, so the question goes back to the empty composer and leaves
  // no message behind.
  expect(shown(chat)).toMatchObject({ draft: 'Is anybody there?', error: null, messages: [] })

  write(chat, 'help')
  await rests(chat)
  person.deployment.sockets.refuse(999)
  write(chat, 'think')
  await chat.stopChatGeneration()
  // Written before the failure is known. The composer is taken now, and giving the question back
  // would overwrite it, so it stays in the thread with a note below.
  draft(chat, 'Something else')
  await person.until(() => textsOf(chat).length === 4)
  expect(textsOf(chat).slice(2)).toEqual(['user: think', 'assistant: This message was not sent.'])
  expect(shown(chat)).toMatchObject({ draft: 'Something else', error: null })
})

it('takes up a running turn after a restart, also where no stream gets through', async () => {
  const before = openWindow()
  write(before, 'A long guide')
  await writes(before)
  const { id } = stored()
  // A second window with controllers of its own knows nothing of the turn, just as after a
  // restart, and has to find it through the stored conversation.
  const after = openWindow()
  await Promise.all([after.openChatConversation(id), person.until(() => answer(after) !== null)])
  await writes(after, 1000)
  expect(answer(after)?.state).toBe('working')
  // With open sockets dropped and new ones refused, the end of the turn can be learned only by
  // reading the conversation.
  person.deployment.sockets.refuse(999)
  person.deployment.sockets.drop(1006)
  await person.until(() => stored().active_turn === null)
  await rests(after)
  expect(shown(after)).toMatchObject({ status: 'idle', error: null })
  expect(textsOf(after)).toHaveLength(2)
})

it('comes back to a turn that ran on, or ended, while the window showed another deployment', async () => {
  const before = openWindow()
  write(before, 'A long guide')
  await writes(before)
  const left = before.snapshotChatSession()
  const path = `/v1/chat-conversations/${stored().id}`
  // Reading the chat fails from now on, so the restored window can't tell at first what became of
  // the turn.
  const recover = person.deployment.faults.add({ path, times: 99, answer: { status: 500 } })

  const running = openWindow()
  running.restoreChatSession(left)
  // Until the chat can be read the thread counts as cancelled. It goes back to "streaming" once
  // the running turn is found.
  expect(shown(running).status).toBe('cancelled')
  await person.clock.advance(5000)
  recover()
  await person.until(() => shown(running).status === 'streaming')
  await rests(running)

  const ended = openWindow()
  // The same snapshot again, taken while the turn ran, but this time the turn is over: the window
  // must come to rest with the same texts.
  ended.restoreChatSession(left)
  await person.until(() => shown(ended).status === 'idle')
  expect(textsOf(ended)).toEqual(textsOf(running))
})

it('stops an answer also when its person goes to another deployment at once', async () => {
  let finish = () => Promise.resolve()
  // Keeps the handler that the chat registers, so that the test can announce the switch itself.
  // The returned function, which would take the handler away again, has nothing to do here.
  const beforeDeploymentSwitch = (ready: (way: 'switch') => Promise<void>) => {
    finish = () => ready('switch')
    return () => undefined
  }
  const leaving = new AbortController()
  const session = { ...person.context.session, signal: leaving.signal }
  const context = { ...person.context, session, roster: { beforeDeploymentSwitch } }
  const { chat } = openChatWindow({ ...person, context })
  write(chat, 'A long guide')
  await chat.stopChatGeneration()
  let hasLeft = false
  void finish().then(() => (hasLeft = true))
  // The handler's promise decides when the window may leave. Aborting the session earlier could
  // cut off the stop that is still under way.
  await person.until(() => hasLeft)
  const left = chat.snapshotChatSession()
  leaving.abort()
  await person.until(() => stored().active_turn === null)
  expect(stored().messages.at(-1)?.completion_status).toBe('stopped')

  const back = openWindow()
  back.restoreChatSession(left)
  await rests(back)
  await person.until(() => textsOf(back).length === 2)
})

it('reads a chat that was still being opened when the window went to another deployment', async () => {
  const first = openWindow()
  write(first, 'help')
  await rests(first)
  const chat = openWindow()
  // Not awaited, so the snapshot below is taken while the chat is still being read. It has to
  // carry the wish to open it, as there are no messages yet.
  void chat.openChatConversation(stored().id)
  const back = openWindow()
  back.restoreChatSession(chat.snapshotChatSession())
  await person.until(() => textsOf(back).length === 2)
})

it('catches up with what was asked in another window', async () => {
  const chat = openWindow()
  write(chat, 'help')
  await rests(chat)
  const other = openWindow()
  await other.openChatConversation(stored().id)
  write(other, 'think')
  await rests(other)
  write(other, 'A long guide')
  await person.until(() => stored().active_turn !== null)
  // The first window isn't told of the other one's questions, so it still shows its own two
  // messages until it catches up.
  expect(textsOf(chat)).toHaveLength(2)
  await chat.catchUp()
  // Three questions with three answers, the last of which is still running and is followed from
  // here on.
  expect([textsOf(chat).length, shown(chat).status]).toEqual([6, 'streaming'])
})

it('shows what was written in another window before this one heard that its chat has begun', async () => {
  const drafts = createDrafts()
  const { chat } = openChatWindow(person, undefined, drafts)
  write(chat, 'hesitate')
  // The deployment has the chat, but this window hasn't been told its id. A draft written under
  // that id now comes from somebody who knows it already.
  await person.until(() => storedTexts()[0] === 'hesitate')
  expect(shown(chat).conversationId).toBe(null)
  drafts.write(`conversation:${stored().id}`, 'And tomorrow?')
  await person.until(() => shown(chat).conversationId !== null)
  // With the id the window takes over the draft kept for the conversation, and doesn't cover it
  // with its own empty one.
  expect(shown(chat).draft).toBe('And tomorrow?')
})

it('waits for a finished answer that cannot be read yet', async () => {
  const chat = openWindow()
  write(chat, 'help')
  await person.until(() => shown(chat).conversationId !== null)
  const path = `/v1/chat-conversations/${stored().id}`
  const recover = person.deployment.faults.add({ path, times: 99, answer: { status: 500 } })
  // The turn has ended, but its stored answer can't be read. The live one stays, and with it the
  // queue, until a reading succeeds.
  await person.until(() => answer(chat)?.state === 'unread')
  write(chat, 'a')
  const tries = () => person.deployment.traffic.to('GET', path).length
  const before = tries()
  // More than six further requests show that the window goes on asking after the first failures.
  await person.until(() => tries() > before + 6)
  expect([answer(chat)?.state, queue(chat)]).toEqual(['unread', ['a']])
  recover()
  await person.until(() => stored().messages.length === 4)
  await rests(chat)
  expect(textsOf(chat)).toHaveLength(4)
})

it('offers a question once more that never arrived, with the title that its chat is to get', async () => {
  const chat = openWindow()
  await person.deployment.goDown()
  write(chat, 'Is anybody there?', { title: 'Supplier call' })
  await person.until(() => answer(chat)?.statusNote === 'Waiting for the connection')
  await person.until(() => shown(chat).status === 'error')
  await person.clock.advance(100)
  expect(shown(chat)).toMatchObject({ draft: 'Is anybody there?', messages: [] })
  expect(shown(chat).error).toBeTruthy()
  await person.deployment.comeBack()
  // No title is given this time. The stored one can come only from the first attempt, which the
  // thread has to remember.
  write(chat, shown(chat).draft)
  await rests(chat)
  expect(textsOf(chat)).toHaveLength(2)
  expect(stored().title).toBe('Supplier call')
})

it('offers a question once more that had not arrived when the window went to another deployment', async () => {
  const first = openWindow()
  write(first, 'help hesitate')
  const back = openWindow()
  // The snapshot is taken before any receipt, and there is no conversation id to look the question
  // up with. Sending it again unasked might store it twice, so it is offered as a draft.
  back.restoreChatSession(first.snapshotChatSession())
  expect(shown(back)).toMatchObject({
    draft: 'help hesitate',
    messages: [],
    error: 'Could not confirm whether the message was sent.',
  })

  write(back, 'help')
  await rests(back)
  person.deployment.sockets.refuse(999)
  write(back, 'think')
  const again = openWindow()
  again.restoreChatSession(back.snapshotChatSession())
  // Here the chat has an id, so the window can read it, see that "think" isn't there, and give it
  // back while the first two messages stay.
  await person.until(() => shown(again).draft !== '')
  expect(shown(again).draft).toBe('think')
  expect(textsOf(again)).toHaveLength(2)
})

it('keeps an answer as it was streamed while the deployment does not show its own copy', async () => {
  const chat = openWindow()
  write(chat, 'help')
  await person.until(() => shown(chat).conversationId !== null)
  const { id, messages } = stored()
  const path = `/v1/chat-conversations/${id}`
  const recover = person.deployment.faults.add({ path, times: 99, answer: { status: 500 } })
  await person.until(() => answer(chat)?.state === 'unread')
  // This is the deployment's own list, so the answer is gone there too: the next reading succeeds
  // but shows the question alone.
  const late = messages.splice(1)
  recover()
  await person.until(() => shown(chat).status === 'idle')
  await chat.catchUp()
  expect([textsOf(chat)[1], shown(chat).error]).toEqual([
    expect.stringMatching(/^assistant: Words/),
    null,
  ])

  write(chat, 'think')
  // Three and not four, because the first answer is still missing in the deployment. The window
  // must keep its streamed copy between the two questions.
  await person.until(() => messages.length === 3)
  await person.until(() => shown(chat).status === 'idle')
  const roles = () => shown(chat).messages.map(({ role }) => role)
  expect(roles()).toEqual(['user', 'assistant', 'user', 'assistant'])
  // Puts the answer back between the questions. Now the stored copy has to replace the streamed
  // one, without a double and in the stored order.
  messages.splice(1, 0, ...late)
  await chat.catchUp()
  expect(shown(chat).messages.map((message) => message.id)).toEqual(messages.map(({ id }) => id))
})

it('says so when a turn has left no answer', async () => {
  const chat = openWindow()
  write(chat, 'fail')
  await person.until(() => shown(chat).conversationId !== null)
  const path = `/v1/chat-conversations/${stored().id}`
  const recover = person.deployment.faults.add({ path, times: 99, answer: { status: 500 } })
  await person.until(() => answer(chat)?.state === 'unread')
  // Taken away while the chat can't be read, so the first successful reading finds an ended turn
  // without an answer.
  stored().messages.pop()
  recover()
  await rests(chat)
  expect(shown(chat)).toMatchObject({
    status: 'error',
    error: 'The turn ended, but its reply couldn’t be loaded. Reopen this Chat to refresh it.',
  })
})

it.each([
  {
    way: 'was deleted elsewhere',
    question: 'A long guide',
    // Wrapped in a function because the table is built when the file is loaded, before there is a
    // person or a stored chat.
    lose: () => void createChatClient(person.transport).deleteChatConversation(stored().id),
  },
  {
    way: 'was lost when the deployment restarted',
    question: 'A long guide',
    async lose() {
      await person.deployment.goDown()
      person.deployment.data.chats.conversations.pop()
      await person.deployment.comeBack()
    },
  },
  {
    way: 'vanished without a word while its turn waited',
    question: 'approve trash',
    lose: () => void person.deployment.data.chats.conversations.pop(),
  },
])('goes on in a new chat with everything that was written when one $way', async (gone) => {
  const chat = openWindow()
  write(chat, gone.question, { approveMode: 'manual' })
  await person.until(() => (answer(chat)?.liveWorkItems.length ?? 0) > 0)
  write(chat, 'mine')
  const onRejected = vi.fn()
  // A reply on somebody else's behalf, queued next to the person's own message. When the chat is
  // lost, the own one stays in the queue, while the reply is rejected once and removed.
  chat.submitChat({ text: 'a reply', delivery: { onRejected } })
  await gone.lose()
  await person.until(() => shown(chat).isGone)
  const { conversationId, error, key } = shown(chat)
  expect(error).toBe('This chat no longer exists. Your next message starts a new one.')
  expect([conversationId, answer(chat)?.state, queue(chat)]).toEqual([null, 'failed', ['mine']])
  expect(onRejected).toHaveBeenCalledOnce()

  write(chat, 'help')
  await rests(chat)
  // What was still queued goes out together with the new message, as "mine" and "help" in one
  // question.
  expect(stored().messages[0]?.content).toBe('mine\n\nhelp')
  expect(shown(chat)).toMatchObject({ approveMode: 'manual', queuedMessages: [], error: null })
  // The lost chat has no conversation id any more, but its key still opens it, with its question
  // and the error.
  await chat.openChatConversation(key)
  expect(textsOf(chat)[0]).toBe(`user: ${gone.question}`)
  expect(shown(chat).error).toBe(error)
})

it('takes a new chat out of a project that was deleted on another device', async () => {
  const { chat, project } = openChatWindow(person)
  const { projects } = person.deployment.data.chats
  const creating = project.createProject('Moon lamp')
  // Creating the project needs passing time, so the test waits for its effect before it awaits the
  // promise.
  await person.until(() => project.store.getState().activeChatProjectTarget !== null)
  await creating
  chat.startNewChat()
  // Empties the deployment's own list, while the window still has the project as the target of its
  // new chat.
  projects.length = 0
  write(chat, 'help')
  // The first attempt fails on the missing project. The text comes back to the composer, and the
  // thread is freed of the project so that the second attempt can succeed.
  await person.until(() => shown(chat).projectTarget === UNFILED)
  expect(shown(chat).draft).toBe('help')
  write(chat, 'help')
  await rests(chat)
  expect([shown(chat).error, stored().project_id]).toEqual([null, null])
})

it('offers a message once more that was written to a chat which is gone', async () => {
  const chat = openWindow()
  write(chat, 'help')
  await rests(chat)
  const { id } = stored()
  await Promise.all([
    createChatClient(person.transport).deleteChatConversation(id),
    person.clock.advance(100),
  ])
  write(chat, 'think')
  await person.until(() => shown(chat).isGone)
  expect(shown(chat)).toMatchObject({ draft: 'think', status: 'error' })
  expect(textsOf(chat)).toHaveLength(2)

  const other = openWindow()
  // This window hasn't seen the chat before, so it has no messages to keep and shows just that the
  // chat is gone.
  await other.openChatConversation(id)
  expect(shown(other)).toMatchObject({ isGone: true, messages: [] })
})

it('keeps what was asked and answered while an older reading of the chat was on its way', async () => {
  const chat = openWindow()
  write(chat, 'help')
  await rests(chat)
  const { id } = stored()
  const body = await createChatClient(person.transport).getChatConversation(id)
  const path = `/v1/chat-conversations/${id}`
  // The reading that is asked for next returns the chat as it was with two messages, 300 ms late,
  // when "think" has been sent already. Taken over as it is, it would wipe out the new question.
  person.deployment.faults.add({ path, delayMs: 300, answer: { status: 200, body } })
  let isOpen = false
  void chat.openChatConversation(id).then(() => (isOpen = true))
  write(chat, 'think')
  await person.until(() => isOpen)
  await rests(chat)
  expect(textsOf(chat)).toHaveLength(4)
})

it('produces an answer again, also one that another window has replaced meanwhile', async () => {
  const chat = openWindow()
  write(chat, 'help')
  await rests(chat)
  const [question, old] = shown(chat).messages
  // A question can't be produced again, an answer can, and the repeated call is refused because
  // the first has made the thread busy.
  expect([
    chat.regenerateAssistantMessage(question?.id ?? ''),
    chat.regenerateAssistantMessage(old?.id ?? ''),
    chat.regenerateAssistantMessage(old?.id ?? ''),
  ]).toEqual([false, true, false])
  await rests(chat)
  const newest = stored().messages[1]
  expect(shown(chat).messages[1]).toMatchObject({ kind: 'stored', id: newest?.id })

  // Changes the id in the deployment alone, as if another window had replaced the answer. The
  // window then asks with an id that no longer exists and has to find the current one.
  if (newest) newest.id = crypto.randomUUID()
  chat.regenerateAssistantMessage(shown(chat).messages[1]?.id ?? '')
  await rests(chat)
  expect(shown(chat)).toMatchObject({ status: 'idle', error: null })
  expect(textsOf(chat)).toHaveLength(2)
})

it('edits the latest question, and shows the old one again when that is refused', async () => {
  const chat = openWindow()
  write(chat, 'think')
  await rests(chat)
  const id = shown(chat).messages[0]?.id ?? ''
  expect([chat.editUserMessage(id, ' '), chat.editUserMessage(id, 'help')]).toEqual([false, true])
  // The edit is shown at once: the new question stands there with an empty live answer before the
  // deployment has agreed.
  expect(textsOf(chat)).toEqual(['user: help', 'assistant: '])
  await rests(chat)
  expect(storedTexts()).toEqual(['help', 'Words in your mes'])

  const running = { turn_id: 'other', status: 'running', resume_from_seq: 0, presentation_id: '' }
  // A foreign turn makes the deployment refuse the edit. The window then shows the old question
  // again and follows that turn until it is cleared below.
  stored().active_turn = running
  chat.editUserMessage(id, 'think')
  await person.until(() => shown(chat).error !== null)
  await person.until(() => answer(chat) !== null)
  expect(shown(chat).error).toBeTruthy()
  stored().active_turn = null
  await rests(chat)
  expect(textsOf(chat)[0]).toBe('user: help')
})

it('tells whoever sent a message for somebody else whether it was taken', async () => {
  const chat = openWindow()
  const delivery = { onAccepted: vi.fn(), onRejected: vi.fn() }
  chat.submitChat({ text: 'help', delivery })
  await rests(chat)
  expect(delivery.onAccepted).toHaveBeenCalledOnce()
  expect(delivery.onRejected).not.toHaveBeenCalled()
})

it('tells who waits for a queued reply when its person signs out, and never sends it', async () => {
  const chat = openWindow()
  write(chat, 'A long guide')
  await writes(chat)
  write(chat, 'mine')
  const onRejected = vi.fn()
  chat.submitChat({ text: 'a reply', delivery: { onRejected } })
  // Rejects at once and without any passing time. The person's own message stays in the queue, as
  // nobody else waits for word of it.
  chat.rejectReplies()
  expect(onRejected).toHaveBeenCalledOnce()
  expect(queue(chat)).toEqual(['mine'])
})
