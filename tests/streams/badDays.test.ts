/*
 * Puts chats through lost networks, lost receipts and failed sign-ins, and checks that what is
 * shown in the end matches what the deployment stored. The tests take the deployment down and
 * bring it back while the person's clock is moved by hand, so minutes of outage cost no real
 * waiting. The helpers read the thread on screen and the latest stored conversation, which the
 * assertions hold against each other. The last test does the same for a side chat, which has a
 * store of its own and pages of older messages.
 */
import type { ChatThreadController } from '@renderer/features/chat'
import { createScopedChats } from '@renderer/features/chat/sideChat/createScopedChats'
import { messageText } from '@renderer/features/transcript'
import { testConnection } from '@renderer/services/session/testing/signIn'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { openChatWindow, threadOnScreen as shown } from './chatWindow'
import { signIn, type SignedIn } from './signedIn'

const DOCUMENT = 'engineering/Notes/Supplier call.md'
const TEN_MINUTES = 600_000

let person: SignedIn
beforeEach(async () => {
  person = await signIn()
})
afterEach(() => person.end())

/**
 * Takes the conversation added last, so a test that starts another one in between would compare
 * with the wrong one.
 */
const stored = () => {
  const conversation = person.deployment.data.chats.conversations.at(-1)
  if (!conversation) throw new Error('Nothing was asked yet.')
  return conversation
}
const texts = (chat: ChatThreadController) => shown(chat).messages.map(messageText)
const length = (chat: ChatThreadController) => texts(chat).join('').length
/**
 * An empty chat counts as at rest too, because every holds for an empty list. Callers therefore
 * need a message on screen first.
 */
const rests = (chat: ChatThreadController) =>
  person.until(() => shown(chat).messages.every(({ kind }) => kind === 'stored'))

async function askForGuide() {
  const { chat } = openChatWindow(person)
  chat.submitChat({ text: 'A long guide', isFromComposer: true })
  // More than 500 characters have arrived but the answer is still being written, so the network
  // goes down in the middle of it.
  await person.until(() => length(chat) > 500)
  return chat
}

it('shows the whole answer after ten minutes without a network, and never a part of it as all', async () => {
  const chat = await askForGuide()
  await person.deployment.goDown()
  // From 0 to 720,000 in steps of 10,000 makes 73 rounds, a little over twelve minutes. The status
  // is checked in every round, so even a short moment of looking finished would fail.
  for (let passed = 0; passed <= TEN_MINUTES * 1.2; passed += 10_000) {
    await person.clock.advance(10_000)
    expect(shown(chat).status).toBe('streaming')
  }
  await person.deployment.comeBack()
  await rests(chat)
  // The whole text is compared with the stored one, which would show a gap or a doubled part where
  // the stream was picked up again.
  expect(texts(chat)).toEqual(stored().messages.map(({ content }) => content))
  expect(shown(chat)).toMatchObject({ status: 'idle', error: null })
})

it('shows a chat that was opened without a network once there is one', async () => {
  const { chats, person: personWith } = person.deployment.data
  const conversation = chats.start({ title: 'Prices' }, personWith(person.userId))
  chats.say(conversation, { role: 'user', content: 'What is still open?' })
  const { chat, error } = openChatWindow(person)
  await person.deployment.goDown()
  await chat.openChatConversation(conversation.id)
  // Opening does not reject without a network. It leaves the chat empty and shows some error,
  // whatever its words.
  expect([texts(chat), error()]).toEqual([[], expect.stringMatching(/./)])
  await person.clock.advance(TEN_MINUTES)
  await person.deployment.comeBack()
  // Nobody opens the chat a second time here: it has to load by itself, and the error has to go.
  await person.until(() => texts(chat).length > 0)
  expect([texts(chat), error()]).toEqual([['What is still open?'], ''])
})

it('sends a message once although its receipt was lost and the sign-in could not be renewed', async () => {
  const { chat } = openChatWindow(person)
  const before = person.deployment.data.chats.conversations.length
  chat.submitChat({ text: 'help, doubt', isFromComposer: true })
  // The new conversation proves that the message arrived. Only then does the token expire, so what
  // fails is the way back and not the sending.
  await person.until(() => person.deployment.data.chats.conversations.length > before)
  person.expireToken()
  person.renewal.works = false
  await person.clock.advance(20_000)
  expect(shown(chat)).toMatchObject({ status: 'streaming', error: null })
  person.renewal.works = true
  await rests(chat)
  // Exactly one conversation more means that trying again did not ask the question a second time.
  expect(person.deployment.data.chats.conversations).toHaveLength(before + 1)
  expect(texts(chat)).toEqual(['help, doubt', expect.stringMatching(/^Words/)])
})

it('keeps what never arrived when a side chat is opened again, and leaves no hole in it', async () => {
  const { session, clock } = person.context
  const nextFrame = (run: () => void) => clock.after(16, run)
  const { chats, person: personWith } = person.deployment.data
  const owner = personWith(person.userId)
  const conversation = chats.start({ title: 'Notes', scoped_loomwell_path: DOCUMENT }, owner)
  const say = (from: number, to: number) => {
    // Odd numbers come from the user and even ones from the assistant, and each text is its own
    // number, so a hole or a wrong order shows at once.
    for (let index = from; index <= to; index += 1)
      chats.say(conversation, { role: index % 2 ? 'user' : 'assistant', content: `${index}` })
  }
  say(1, 4)
  const chat = createScopedChats(testConnection(session, person.context), {
    nextFrame,
  }).getOrCreateScopedChatSession(DOCUMENT)
  const now = chat.store.getState
  const reopen = () => {
    const before = now().messages
    chat.start()
    // Being ready may still be true from the last time. A new messages array shows that the list
    // was really read again.
    return person.until(() => now().status === 'ready' && now().messages !== before)
  }
  await reopen()
  await person.deployment.goDown()
  chat.submit('Is anybody there?')
  await person.until(() => !now().isStreaming)
  await person.deployment.comeBack()
  // Six messages are added while the window knows only the first four, so opening again has to
  // close the gap between them.
  say(5, 10)
  await reopen()
  const shownTexts = () => now().messages.map(messageText)
  expect(shownTexts()).toContain('Is anybody there?')
  // Older pages are loaded until no cursor is left, since one page need not hold everything.
  while (now().messagesNextCursor) await chat.loadMoreMessages()
  // Number turns the unsent question into NaN, which is dropped, so exactly 1 to 10 must remain,
  // in order and without doubles.
  expect(shownTexts().filter((text) => Number(text))).toEqual(
    Array.from({ length: 10 }, (_, index) => `${index + 1}`),
  )
})
