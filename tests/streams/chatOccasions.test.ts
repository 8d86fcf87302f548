/*
 * Follows a chat window through its special occasions: compacting, reasoning effort, suggestions,
 * the calendar conversation, replies to notices, local folders and generated PDFs. Each test opens
 * a window on a freshly signed-in person, acts through the chat controller and compares the thread
 * on screen with the conversations and requests of the deployment. Because time runs on the
 * person's clock, a promise that needs time is wrapped in during, which waits for it to settle
 * before handing it on. Thread keys tell which chat is on screen, while conversation ids exist
 * only once the deployment knows the chat.
 */
import type { ChatThreadController } from '@renderer/features/chat'
import type { CalendarInput } from '@renderer/features/chat/threads/specialActionTypes'
import { latestOrdinaryAnswer, quickActionsOf } from '@renderer/features/chat/threads/quickActions'
import { messageText } from '@renderer/features/transcript'
import type { ConnectPreparedRequest, ConnectPreparedResult } from '@shared/bridge'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { openChatWindow, threadOnScreen as shown } from './chatWindow'
import { signIn, type SignedIn } from './signedIn'

let person: SignedIn
beforeEach(async () => {
  person = await signIn()
})
afterEach(() => person.end())

const HOUR = 3_600_000
const chats = () => person.deployment.data.chats
const user = () => {
  const [first] = person.deployment.data.people
  if (!first) throw new Error('Nobody works here.')
  return first
}
/**
 * Returns the conversation added last. Tests that start one themselves rely on no other being
 * added after it.
 */
const stored = () => {
  const conversation = chats().conversations.at(-1)
  if (!conversation) throw new Error('Nothing was asked yet.')
  return conversation
}
const sent = (method: string, path: string) => person.deployment.traffic.to(method, path)
/**
 * Not streaming is not enough: the thread must also have been read, or its messages might not be
 * the stored ones yet.
 */
const rests = (chat: ChatThreadController) =>
  person.until(() => shown(chat).status !== 'streaming' && shown(chat).isRead)
const textsOf = (chat: ChatThreadController) => shown(chat).messages.map(messageText)
/** Lets time pass until the answer is there. */
async function during<T>(answer: Promise<T>): Promise<T> {
  let isThere = false
  const done = () => void (isThere = true)
  // Success and failure both end the wait. The promise itself is returned afterwards, so a
  // rejection still reaches the caller.
  answer.then(done, done)
  await person.until(() => isThere)
  return answer
}

async function ask(chat: ChatThreadController, text: string) {
  chat.submitChat({ text, isFromComposer: true })
  await rests(chat)
}

it('tells how a chat is being shortened, and when there was nothing to shorten', async () => {
  const { chat, error } = openChatWindow(person)
  const state = () => chat.compaction.getState()
  await expect(chat.compactActiveConversation(null)).rejects.toThrow(
    'Start a conversation before compacting it.',
  )
  await ask(chat, 'help')
  // The call returns while the deployment is still at work, so the state must say compacting after
  // it and not just during it.
  await during(chat.compactActiveConversation(null))
  expect(state()).toEqual({ isCompacting: true, isUnchanged: false })
  await person.until(() => !state().isCompacting)
  expect(state().isUnchanged).toBe(true)

  // A new message wipes the note that nothing was shortened, since it no longer fits the
  // conversation.
  await ask(chat, 'think')
  expect(state().isUnchanged).toBe(false)
  await during(chat.compactActiveConversation('fail'))
  await person.until(() => !state().isCompacting)
  expect(error()).toBe('Compacting this conversation failed. You can run /compact again.')
})

it('stops telling of a shortening that is never reported as done', async () => {
  const { chat } = openChatWindow(person)
  await ask(chat, 'help')
  // The state is set by hand with no work behind it, so no report of the end will ever come.
  stored().compaction_state = 'in_progress'
  await during(chat.openChatConversation(stored().id))
  expect(chat.compaction.getState().isCompacting).toBe(true)
  // After 121 seconds without news the window gives up by itself. Otherwise it would tell of the
  // shortening forever.
  await person.clock.advance(121_000)
  expect(chat.compaction.getState().isCompacting).toBe(false)
})

it('gives a running turn the thought that its person chooses, as soon as the turn has a name', async () => {
  const { chat, reasoning, error } = openChatWindow(person)
  const changes = () =>
    person.deployment.traffic.requests.filter(({ method, path }) =>
      `${method} ${path}`.match(/^PATCH .*\/reasoning$/),
    )
  reasoning.setReasoningEffort('medium')
  chat.submitChat({ text: 'A long guide' })
  // Both changes come before the turn has an id to address. Only the last of them may be sent,
  // once the id is known.
  reasoning.setReasoningEffort('high')
  reasoning.setReasoningEffort('none')
  await person.until(() => changes().length > 0)
  // Matching an array also compares its length, so a request for the skipped effort in between
  // would fail here.
  expect(changes()).toMatchObject([{ body: { reasoning_effort: 'none' } }])

  person.deployment.faults.add({ method: 'PATCH', answer: { status: 500 } })
  reasoning.setReasoningEffort('low')
  await person.until(() => error() !== '')
  expect(error()).toMatch(/^Could not update Thinking for the running turn\./)
})

it('suggests what to ask next once the deployment has thought of it', async () => {
  const { chat } = openChatWindow(person)
  await ask(chat, 'help')
  const suggestions = () => {
    // The result is undefined while there is no ordinary answer, which the tests below keep apart
    // from an answer with an empty list.
    const answer = latestOrdinaryAnswer(shown(chat).messages)
    return answer && quickActionsOf(answer)
  }
  const { messages } = shown(chat)
  expect(suggestions()).toEqual([])
  chat.awaitQuickActions()
  await person.until(() => suggestions()?.length === 2)
  // toBe compares identity: adding suggestions to the answer must leave the question's object as
  // it was.
  expect(shown(chat).messages[0]).toBe(messages[0])
})

const calendarInput = (more: Partial<CalendarInput> = {}): CalendarInput => ({
  prompt: 'What is on today?',
  key: crypto.randomUUID(),
  inputKind: 'text',
  intent: 'automatic',
  conversationId: null,
  ...more,
})

it('goes on with the calendar conversation for three hours, and with a named one always', async () => {
  const { chat } = openChatWindow(person)
  await during(chat.openCalendarConversation())
  const { key } = shown(chat)
  // Opening the calendar twice lands in the same thread and does not yet create a conversation in
  // the deployment.
  await during(chat.openCalendarConversation())
  expect(shown(chat)).toMatchObject({ key, calendarSelection: 'automatic', conversationId: null })

  chat.setComposerDraft(key, 'What is on today?')
  const { conversationId } = await during(chat.submitCalendarMessage(calendarInput()))
  await rests(chat)
  expect(shown(chat)).toMatchObject({ key, conversationId, calendarSelection: 'automatic' })
  // The draft had the same words as the message, so it is cleared once they are sent.
  expect([shown(chat).draft, textsOf(chat)[0]]).toEqual(['', 'What is on today?'])

  chat.startNewChat()
  // 2.9 hours are within the three, so both opening and expiring leave the conversation alone.
  // Another 0.2 make 3.1, and expiring then begins a new one.
  await person.clock.advance(2.9 * HOUR)
  await during(chat.openCalendarConversation())
  expect(shown(chat).key).toBe(key)
  chat.expireCalendarConversation()
  expect(shown(chat).key).toBe(key)
  await person.clock.advance(0.2 * HOUR)
  chat.expireCalendarConversation()
  expect(shown(chat)).toMatchObject({ conversationId: null, calendarSelection: 'automatic' })

  // The same old conversation, now asked for by name, does not expire although its three hours are
  // over.
  await during(chat.openCalendarConversation(conversationId ?? ''))
  chat.expireCalendarConversation()
  expect(shown(chat)).toMatchObject({ key, calendarSelection: 'explicit_resume' })

  // This one was started without a calendar context, so it is refused even when named.
  const other = chats().start({ title: 'Prices' }, user())
  await expect(during(chat.openCalendarConversation(other.id))).rejects.toThrow(
    'This is not a supported Calendar conversation.',
  )
})

it('brings back the chat from before when people leave the calendar, and there what they typed', async () => {
  const { chat } = openChatWindow(person)
  const { key } = shown(chat)
  chat.setComposerDraft(key, 'Half a sentence')
  await during(chat.openCalendarConversation())
  const { key: calendarKey } = shown(chat)
  chat.setComposerDraft(calendarKey, 'Half a question')
  // Leaving puts the earlier chat back on screen with its own draft, and the calendar thread keeps
  // what was typed there.
  chat.leaveCalendarConversation()
  expect(shown(chat)).toMatchObject({ key, draft: 'Half a sentence' })
  await during(chat.openCalendarConversation())
  expect(shown(chat)).toMatchObject({ key: calendarKey, draft: 'Half a question' })

  const other = chat.startNewChat()
  // The person is already in another chat, so leaving the calendar must not pull them out of it.
  chat.leaveCalendarConversation()
  expect(shown(chat).key).toBe(other)
})

it('takes what is being typed along when the calendar begins a new conversation', async () => {
  const { chat } = openChatWindow(person)
  await during(chat.openCalendarConversation())
  await during(chat.submitCalendarMessage(calendarInput()))
  await rests(chat)
  const { key } = shown(chat)
  chat.setComposerDraft(key, 'And on')
  await person.clock.advance(3.1 * HOUR)
  chat.expireCalendarConversation()
  expect(shown(chat)).toMatchObject({ conversationId: null, draft: 'And on' })
  // The draft is moved and not copied: the expired thread is left with an empty one.
  expect(chat.store.getState().chatThreads.get(key)?.draft).toBe('')
})

it('hands a message for the calendar to the turn that runs, and shows it there once', async () => {
  const { chat } = openChatWindow(person)
  await during(chat.openCalendarConversation())
  // This turn has to be still running when the next message comes, or that message would start a
  // turn of its own.
  const input = calendarInput({ prompt: 'What is on today? slow' })
  const { conversationId, turnId } = await during(chat.submitCalendarMessage(input))
  const more = calendarInput({ prompt: 'And tomorrow?', conversationId })
  // The message joins the running turn, which is why the turn id is the one of the first message.
  await expect(during(chat.submitCalendarMessage(more))).resolves.toMatchObject({
    disposition: 'steer',
    turnId,
  })
  const answer = shown(chat).messages.at(-1)
  const steered =
    answer?.kind === 'live' && answer.liveWorkItems.filter((it) => it.text === more.prompt)
  expect(steered).toHaveLength(1)
})

it('does not call back a person who went on to a chat while the calendar was opening', async () => {
  const { chat } = openChatWindow(person)
  const opening = chat.openCalendarConversation()
  // The new chat begins before the opening has finished, and the late result must not take the
  // screen back.
  const key = chat.startNewChat()
  await during(opening)
  expect(shown(chat).key).toBe(key)
})

it('answers a notice in its conversation, and leaves what is on screen', async () => {
  const { chat } = openChatWindow(person)
  const { id } = chats().start({ title: 'Prices' }, user())
  const { key } = shown(chat)
  chat.setComposerDraft(key, 'Half a thought')
  const reply = (prompt: string) => chat.submitNotificationFollowUp({ conversationId: id, prompt })

  // The conversation is idle, so the first reply starts a turn at once. It is a long answer, so
  // the second reply has to queue behind it.
  const first = await during(reply('A long guide'))
  expect(first).toMatchObject({ status: 'started', turnId: stored().active_turn?.turn_id })
  const second = await during(reply('help'))
  expect(second.status).toBe('queued')
  // Both replies went to a conversation that is not on screen, so the open thread keeps its key,
  // its draft and its empty list.
  expect(shown(chat)).toMatchObject({ key, draft: 'Half a thought', messages: [] })
  // A queued reply has no turn yet. Its completion settles later with the turn that finally
  // carried it.
  const { turnId } = await during(second.completion)
  expect(stored().messages.at(-1)).toMatchObject({ content: 'help', turn_id: turnId })
})

it('sends a reply once, although the person tries again before it has arrived', async () => {
  const { chat } = openChatWindow(person)
  const { id } = chats().start({ title: 'Prices' }, user())
  const reply = { conversationId: id, prompt: 'help hesitate' }
  const first = chat.submitNotificationFollowUp(reply)
  const early = chat.submitNotificationFollowUp(reply)
  // By now the message is stored but its sender has heard nothing, so the third try falls between
  // arrival and receipt, and the second came before arrival.
  await person.until(() => stored().messages.length === 1)
  const late = chat.submitNotificationFollowUp(reply)
  const outcomes = await during(Promise.all([first, early, late]))
  // Three calls share one turn id, so they were treated as one reply.
  expect(new Set(outcomes.map(({ turnId }) => turnId)).size).toBe(1)
  // Another minute gives any late repetition the time to show itself before the messages are
  // counted.
  await person.clock.advance(60_000)
  expect(stored().messages.filter(({ role }) => role === 'user')).toHaveLength(1)
})

it('tells whoever replied when the conversation is deleted before the reply has arrived', async () => {
  const { chat } = openChatWindow(person)
  const { id } = chats().start({ title: 'Prices' }, user())
  const reply = chat.submitNotificationFollowUp({ conversationId: id, prompt: 'help hesitate' })
  // The expectation is attached before the deletion, so the rejection has a handler at the moment
  // it comes.
  const outcome = expect(reply).rejects.toThrow('removed with its conversation')
  await person.until(() => stored().messages.length === 1)
  await during(chat.deleteConversation(id))
  await outcome
})

it('finds out that a reply has arrived although nobody could say so', async () => {
  const { chat } = openChatWindow(person)
  const { id } = chats().start({ title: 'Prices' }, user())
  const reply = chat.submitNotificationFollowUp({ conversationId: id, prompt: 'help silence' })
  await person.until(() => stored().messages.length > 0)
  // New connections are refused before the open one is dropped, so the window cannot slip back in
  // and hear the news that way.
  person.deployment.sockets.refuse(999)
  person.deployment.sockets.drop(1006)
  const { turnId } = await during(reply)
  // The turn id can only come from looking the message up, since no socket is left to report it.
  expect(turnId).toBe(stored().messages[0]?.turn_id)
})

it('tells whoever replied to a notice when the reply will never be sent', async () => {
  const { chat } = openChatWindow(person)
  const { id } = chats().start({ title: 'Prices' }, user())
  const reply = (prompt: string) => chat.submitNotificationFollowUp({ conversationId: id, prompt })
  await during(reply('A long guide'))
  const { completion } = await during(reply('help'))
  const outcome = expect(completion).rejects.toThrow(
    'The queued notification follow-up was removed with its conversation.',
  )
  // The second reply still waits in the queue, and deleting its conversation has to end the
  // promise instead of leaving it open.
  await during(chat.deleteConversation(id))
  await outcome

  const other = chats().start({ title: 'Photos' }, user())
  // A connection that has died.
  person.deployment.faults.add({ path: `/v1/chat-conversations/${other.id}`, delayMs: 600_000 })
  const unheard = chat.submitNotificationFollowUp({ conversationId: other.id, prompt: 'help' })
  await expect(during(unheard)).rejects.toThrow('timed out')

  person.deployment.sockets.refuse(999)
  const lost = chat.submitNotificationFollowUp({ conversationId: other.id, prompt: 'help' })
  await expect(during(lost)).rejects.toThrow()
  // Sockets are let in again. The two failed attempts must not stand in the way of the same reply,
  // which now starts.
  person.deployment.sockets.refuse(0)
  const again = chat.submitNotificationFollowUp({ conversationId: other.id, prompt: 'help' })
  await expect(during(again)).resolves.toMatchObject({ status: 'started' })
})

/** The program's side of choosing a folder, which prepares the conversation as the program does. */
function folderBridge(isActive = true) {
  // choose does nothing until connectPrepared runs and puts the resolver of its promise here. An
  // answer given earlier would be lost, so a setup has to have reached the bridge first.
  let choose = (_isChosen: boolean) => {}
  const requests: ConnectPreparedRequest[] = []
  const connectPrepared = async (request: ConnectPreparedRequest) => {
    requests.push(request)
    const isChosen = await new Promise<boolean>((resolve) => (choose = resolve))
    // Null stands for a person who closed the choice without taking a folder, and no conversation
    // is made then.
    if (!isChosen) return null
    const { approveMode, companyWideSearch, conversationId, pendingTitle, projectId } = request
    const conversation = chats().start({ title: pendingTitle ?? '', project_id: projectId }, user())
    // The conversation takes the id from the request, because the window has named it before the
    // deployment knows it.
    conversation.id = conversationId
    return {
      conversation: {
        id: conversationId,
        title: conversation.title,
        project_id: projectId,
        company_wide_search: companyWideSearch,
        approve_mode: approveMode,
      },
      connection: { active: isActive },
      shortcut: null,
      error: null,
    } as ConnectPreparedResult
  }
  const disconnect = vi.fn(async () => undefined)
  const localBridge = { connectPrepared, disconnect } as never
  // choose is wrapped so that each call reaches the resolver of the latest request and not the one
  // that was there when the bridge was made.
  return { bridge: { localBridge }, requests, disconnect, choose: (is: boolean) => choose(is) }
}
const OPTIONS = { companyWideSearch: false, approveMode: 'manual' } as const

it('gives a new chat a folder before its first question, under one name for every attempt', async () => {
  const { bridge, choose, requests } = folderBridge()
  const { chat } = openChatWindow(person, bridge)
  const { key } = shown(chat)
  const first = chat.setupLocalFolder(key, OPTIONS)
  // A second setup of the same chat while the first is open gives null at once and does not ask
  // again.
  await expect(chat.setupLocalFolder(key, OPTIONS)).resolves.toBeNull()
  expect(chat.localFolderSetups.getState()).toEqual(new Set([key]))
  choose(false)
  await expect(first).resolves.toBeNull()
  expect(chat.localFolderSetups.getState().size).toBe(0)

  const second = chat.setupLocalFolder(key, OPTIONS)
  choose(true)
  await expect(second).resolves.toMatchObject({ error: null })
  // Both attempts carry one conversation id, so giving up the first leaves no second name behind
  // for the same chat.
  expect(requests[1]?.conversationId).toBe(requests[0]?.conversationId)
  expect(shown(chat)).toMatchObject({
    conversationId: requests[0]?.conversationId,
    approveMode: 'manual',
    projectTarget: 'unfiled',
  })
  await ask(chat, 'help')
  // The first question goes into the conversation that the folder was connected to and does not
  // start another.
  expect(stored()).toMatchObject({ id: requests[0]?.conversationId })
  expect(textsOf(chat)).toHaveLength(2)
  // Once there has been a turn the call still resolves, with the reason in error, so callers must
  // look there and not only catch.
  await expect(chat.setupLocalFolder(key, OPTIONS)).resolves.toMatchObject({
    error: 'A local folder can only be added before the first Chat turn.',
  })
})

it.each([
  ['another chat', (chat: ChatThreadController) => void chat.startNewChat()],
  ['a question', (chat: ChatThreadController) => void chat.submitChat({ text: 'help' })],
])('connects no folder when %s came while it was chosen', async (_what, change) => {
  const { bridge, choose, disconnect } = folderBridge()
  const { chat } = openChatWindow(person, bridge)
  const setup = chat.setupLocalFolder(shown(chat).key, OPTIONS)
  // The change falls between the request and the choice, when the setup can no longer be held
  // back.
  change(chat)
  choose(true)
  await expect(setup).resolves.toMatchObject({
    conversation: null,
    error: 'Chat changed while folder setup was open. Nothing was connected to the new Chat.',
  })
  // The folder was already connected by the time the change is noticed, so it has to be
  // disconnected again, and just once.
  expect(disconnect).toHaveBeenCalledOnce()
})

it('keeps the chat open for a folder although the token was renewed meanwhile', async () => {
  const { bridge, choose } = folderBridge()
  const { chat } = openChatWindow(person, bridge)
  const setup = chat.setupLocalFolder(shown(chat).key, OPTIONS)
  // A renewed token belongs to the same person and must not be taken for a changed chat.
  person.renewToken()
  choose(true)
  await expect(setup).resolves.toMatchObject({ error: null })
})

it('makes a PDF in a chat that its person has left, and keeps what is being answered there', async () => {
  const { chat } = openChatWindow(person)
  await ask(chat, 'A pdf, please')
  const { conversationId, key } = shown(chat)
  chat.submitChat({ text: 'A long guide' })
  const answer = () => {
    // The thread is looked up by key, since the one on screen will soon be another.
    const last = chat.store.getState().chatThreads.get(key)?.messages.at(-1)
    // Anything but a live answer gives an empty text, so the check below also fails if the running
    // answer was replaced.
    return last?.kind === 'live' ? messageText(last) : ''
  }
  await person.until(() => answer().length > 300)
  const written = answer()
  const next = chat.startNewChat()
  await during(chat.finalizeGeneratedPdfDraft({ scopeType: 'chat', scopeId: conversationId ?? '' }))
  // The text may have grown meanwhile, but what was written before has to be its beginning still.
  expect(answer().startsWith(written)).toBe(true)
  expect(shown(chat).key).toBe(next)
})

it('makes a PDF of a draft, and has another one written without touching the composer', async () => {
  const { chat, error } = openChatWindow(person)
  await ask(chat, 'A pdf, please')
  const { conversationId: scopeId, key } = shown(chat)
  const draft = { scopeType: 'chat', scopeId: scopeId ?? '' }
  await during(chat.finalizeGeneratedPdfDraft(draft))
  const answer = shown(chat).messages.at(-1)
  // If the last message were not a stored one, this would be false and could not match the list.
  expect(answer?.kind === 'stored' && answer.generatedDocuments).toMatchObject([
    { currentPdf: { filename: 'Launch in two pages.pdf' } },
  ])

  chat.setComposerDraft(key, 'Half a thought')
  chat.regenerateGeneratedPdfDraft(draft)
  // The new draft is written as a turn of its own, and the half thought in the composer is neither
  // sent nor cleared.
  expect(shown(chat)).toMatchObject({ status: 'streaming', draft: 'Half a thought' })
  // The rewritten draft has no PDF yet. The call does not reject but shows its error to the
  // person.
  await chat.downloadGeneratedPdfDraft(draft)
  expect(error()).toBe('This PDF has not been generated yet.')
  // One request is the one from the beginning, so asking for the download did not quietly make a
  // PDF.
  expect(sent('POST', `/v1/chat-conversations/${scopeId}/generated-pdf/finalize`)).toHaveLength(1)
})
