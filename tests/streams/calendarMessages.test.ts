/*
 * Checks that a message to the calendar is neither lost nor sent twice across restarts, outages
 * and refusals. Each call of openCalendar stands for one start of the program: it builds a new
 * window and new calendar messages over the same deployment and the same storage map. A test
 * leaves the first one and opens a second to see what was carried over in storage. What the
 * deployment received is read with asked, and what the person sees comes from the state and the
 * thread on screen.
 */
import { createCalendarMessages } from '@renderer/features/calendar/conversation/createCalendarMessages'
import { messageText } from '@renderer/features/transcript'
import { createStoredValues } from '@renderer/kit/lib/storedValues'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { openChatWindow, threadOnScreen as shown } from './chatWindow'
import { signIn, type SignedIn } from './signedIn'

const HOUR = 3_600_000

let person: SignedIn
let storage: Map<string, string>
beforeEach(async () => {
  person = await signIn()
  storage = new Map()
})
afterEach(() => person.end())

/**
 * The storage is built by a function because the map exists only once beforeEach has run. The
 * methods look up the variable on each call, so they reach the map of the current test.
 */
const values = createStoredValues(() => ({
  getItem: (key) => storage.get(key) ?? null,
  setItem: (key, value) => void storage.set(key, value),
  removeItem: (key) => void storage.delete(key),
  key: (index) => [...storage.keys()][index] ?? null,
  length: storage.size,
}))

/** The calendar as it is there after each start of the program. */
async function openCalendar(conversationId?: string) {
  const { chat } = openChatWindow(person)
  const { session, clock } = person.context
  const messages = createCalendarMessages({ chat, clock, session, values, conversationId })
  let isGone = false
  const leave = messages.start(() => void (isGone = true))
  // A conversation that is gone never opens, so the wait ends on either outcome.
  await person.until(() => messages.store.getState().isOpen || isGone)
  const rests = () => person.until(() => !messages.store.getState().isSending)
  return { chat, messages, leave, rests, state: messages.store.getState, isGone: () => isGone }
}
/**
 * Only conversations with a calendar context count, so ordinary chats in the same deployment do
 * not disturb the result.
 */
const asked = () =>
  person.deployment.data.chats.conversations
    .filter(({ calendar_context }) => calendar_context)
    .flatMap(({ messages }) => messages)
    .filter(({ role }) => role === 'user')
    .map(({ content }) => content)

it('sends a message whose answer was lost once more after a restart, and the calendar has it once', async () => {
  const first = await openCalendar()
  first.messages.submit(' Move my 3pm to Friday silence ', 'text')
  // The message has arrived but its sender leaves before hearing so, which is the case where a
  // restart must send again without doubling it.
  await person.until(() => asked().length === 1)
  first.leave()

  const { chat, rests, state } = await openCalendar()
  await rests()
  expect(state()).toMatchObject({ pending: null, error: '' })
  // Empty storage means that the message is settled and a third start would not send it once more.
  expect(storage.size).toBe(0)
  await person.until(() => shown(chat).status !== 'streaming')
  // One entry although it was sent from two starts, and without the spaces that were typed around
  // it.
  expect(asked()).toEqual(['Move my 3pm to Friday silence'])
  expect(shown(chat).messages.map(messageText)).toContain('Move my 3pm to Friday silence')
})

it('asks before it carries out an old wish, and gives it back to whoever has changed their mind', async () => {
  const first = await openCalendar()
  await person.deployment.goDown()
  first.messages.submit('Move my 3pm to Friday', 'text')
  await first.rests()
  first.leave()
  await person.deployment.comeBack()
  // Four hours pass between the two starts, so the stored wish is no longer carried out unasked:
  // it stays pending and nothing reaches the deployment.
  await person.clock.advance(4 * HOUR)

  const { chat, messages, state } = await openCalendar()
  expect(state()).toMatchObject({ isSending: false, pending: { prompt: 'Move my 3pm to Friday' } })
  expect(asked()).toEqual([])
  // Taking back moves the text into the field and clears both the pending state and the storage,
  // so it exists in one place only.
  messages.takeBack()
  expect([shown(chat).draft, state().pending, storage.size]).toEqual([
    'Move my 3pm to Friday',
    null,
    0,
  ])
})

it('puts into the field what is said while nothing can be sent', async () => {
  const { chat, messages, rests } = await openCalendar()
  messages.submit('What is on today?', 'voice')
  // The first message is still on its way. The second is not queued but lands in the draft, where
  // the person can send it later.
  messages.submit('And tomorrow?', 'voice')
  await rests()
  expect(asked()).toEqual(['What is on today?'])
  expect(shown(chat).draft).toBe('And tomorrow?')
})

it('gives back a message that the deployment refuses, and goes on in a conversation that there is', async () => {
  const { chat, messages, rests, state } = await openCalendar()
  messages.submit('What is on today?', 'text')
  await rests()
  await person.until(() => shown(chat).status !== 'streaming')
  const { conversations } = person.deployment.data.chats
  // Emptying the array in place removes the conversation that the window still believes in, so the
  // next message goes to one that no longer exists.
  conversations.splice(0)
  // The field already holds the same words. After the refusal they must stand there once and not
  // twice.
  chat.setComposerDraft(shown(chat).key, 'And tomorrow?')
  messages.submit('And tomorrow?', 'text')
  await rests()
  expect(state().pending).toBeNull()
  expect(state().error).not.toBe('')
  expect(shown(chat)).toMatchObject({ draft: 'And tomorrow?', conversationId: null })
  messages.submit('And tomorrow?', 'text')
  await rests()
  // The first question went away with its conversation, so a single entry shows that the second
  // try began a new one.
  expect(asked()).toEqual(['And tomorrow?'])
})

it('puts aside a stored message that cannot be read, says so once, and takes others', async () => {
  const first = await openCalendar()
  await person.deployment.goDown()
  first.messages.submit('Lost', 'text')
  await first.rests()
  first.leave()
  await person.deployment.comeBack()
  // Takes the key of the first stored entry, or an empty one if nothing was stored, so the test
  // need not know how keys are named.
  const [[key = ''] = []] = storage
  // The JSON breaks off in the middle and cannot be parsed.
  storage.set(key, '{"prompt":')

  const { messages, rests, state, leave } = await openCalendar()
  expect(state().error).toContain('could not be restored')
  // The unreadable text is kept and not deleted, yet it must not block the message that follows.
  expect([...storage.values()]).toEqual(['{"prompt":'])
  messages.submit('What is on today?', 'text')
  await rests()
  expect(asked()).toEqual(['What is on today?'])
  leave()
  // A third start finds the same leftovers and stays quiet, so the person is told just once.
  expect((await openCalendar()).state().error).toBe('')
})

it('says that a conversation is gone instead of asking for it again and again', async () => {
  const other = person.deployment.data.chats.start(
    { title: 'Prices' },
    person.deployment.data.people[0] ?? expect.unreachable(),
  )
  // An ordinary chat without a calendar context is as good as gone here, just like an id that
  // nobody has ever used.
  expect((await openCalendar(other.id)).isGone()).toBe(true)
  expect((await openCalendar(crypto.randomUUID())).isGone()).toBe(true)
})
