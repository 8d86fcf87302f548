/*
 * Tests how drafts are shared between windows, outlive a window, and are matched with messages
 * that may or may not have reached the deployment. openProgram sets up one deployment, one person,
 * a chat called 'Plug' and one keeper; each openWindow then builds a workspace of its own on that
 * keeper. To play a program that has ended, a test writes entries with keep before it opens a
 * window, such as a draft under 'local:1' and a record of its sending under 'sent:1'. What windows
 * tell each other arrives later, so many expectations poll.
 */
import { expect, it } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { activeThread } from '@renderer/features/chat'
import type { ComposerAttachment } from '@renderer/features/transcript'
import { createDrafts } from '@renderer/services/drafts/createDrafts'
import type { ApproveMode } from '@renderer/services/chatStream'
import { createPageDraftKeeper } from '@renderer/services/drafts/draftKeeper'
import { signInTo, testConnection } from '@renderer/services/session/testing/signIn'
import { createWorkspace } from './workspace'

/** Windows of one program. */
async function openProgram() {
  const deployment = await startDeployment()
  const { person, session } = signInTo(deployment)
  const chat = deployment.data.chats.start({ title: 'Plug' }, person)
  const keeper = createPageDraftKeeper()
  // Texts of the changes marked as sent, in order. They are collected here and don't reach the
  // keeper.
  const underWay: string[] = []
  // Waits for one setImmediate, which lets promise callbacks that are already due run first.
  const settled = () => new Promise<void>((resolve) => setImmediate(resolve))

  async function openWindow() {
    // Each window signs in for itself, so closing one leaves the sessions of the others alone.
    const window = signInTo(deployment)
    const drafts = createDrafts({
      keeper: {
        ...keeper,
        async write(change) {
          // Nothing of a page runs on when it is closed.
          if (window.session.signal.aborted) return
          // Since these never reach the keeper, a test that lets the program end has to put such a
          // text back with keep.
          if (change.isSent) underWay.push(change.text)
          else await keeper.write(change)
        },
      },
    })
    const workspace = createWorkspace({
      connect: testConnection,
      drafts,
      hasLists: false,
      navigate: () => undefined,
    })
    workspace.enter(window.session)
    await settled()
    const thread = () => {
      const { activeChatKey, chatThreads, fallbackComposerChatKey } =
        workspace.chat.store.getState()
      // Until a chat is selected, what is written belongs to the fallback key. It is read anew on
      // each call, so the helpers below follow a change of chat.
      const key = activeChatKey ?? fallbackComposerChatKey
      const { draft = '', attachments = [], approveMode } = chatThreads.get(key) ?? {}
      return { key, draft, attachments, approveMode }
    }
    return {
      chat: workspace.chat,
      close: window.end,
      open: () => workspace.chat.openChatConversation(chat.id),
      text: () => thread().draft,
      mode: () => thread().approveMode,
      chooseMode: (mode: ApproveMode) => workspace.chat.setApproveMode(thread().key, mode),
      files: () => thread().attachments.map(({ filename }) => filename),
      // Adds to whatever the thread holds at that moment and doesn't replace it.
      attach: (...files: ComposerAttachment[]) =>
        workspace.chat.setComposerAttachments(thread().key, (before) => [...before, ...files]),
      async type(text: string) {
        workspace.chat.setComposerDraft(thread().key, text)
        await settled()
      },
    }
  }
  // Has to name the same owner as the workspace does, or windows wouldn't find what keep has
  // written.
  const owner = { instanceId: session.instanceId ?? session.apiBase, userId: person.id }
  const keep = (chat: string, text: string) => keeper.write({ ...owner, chat, text })
  // Joins all kept entries with commas. A single draft therefore comes out as its bare text, and
  // '' means that nothing with any text is left.
  const saved = async () => Object.values(await keeper.read(owner)).join()
  return { deployment, keep, openWindow, person, saved, underWay }
}

it('shows one draft of a chat in all windows', async () => {
  const { openWindow } = await openProgram()
  const [main, small] = [await openWindow(), await openWindow()]
  await main.open()
  await main.type('Ask Ines')
  await small.open()
  expect(small.text()).toBe('Ask Ines')
  await small.type('Ask Ines about the plug')
  expect(main.text()).toBe('Ask Ines about the plug')
  // Writes in the first window again, to show that a window that has just taken over a text can
  // still change it for the others.
  await main.type('Ask Tomás')
  expect(small.text()).toBe('Ask Tomás')
  main.chat.submitChat({ text: 'Ask Tomás', isFromComposer: true })
  await expect.poll(small.text).toBe('')
})

it('leaves a new chat to the window that has sent it, with whatever is written there', async () => {
  const { openWindow, saved } = await openProgram()
  const [main, other] = [await openWindow(), await openWindow()]
  await main.type('help hesitate')
  expect(other.text()).toBe('help hesitate')
  main.chat.submitChat({ text: 'help hesitate', isFromComposer: true })
  // Written after the sending, so it belongs to the chat that this window has just begun. The
  // other window is on a new chat by then and shows neither text.
  await main.type('And tomorrow?')
  expect(other.text()).toBe('')
  await other.type('Something else')
  expect(main.text()).toBe('And tomorrow?')
  // If the program ends now, it has to find out what has become of the question.
  expect(await saved()).toContain('{"text":"help hesitate"')
})

it('opens the calendar although another window sends the chat that was on screen', async () => {
  const { openWindow } = await openProgram()
  const [main, other] = [await openWindow(), await openWindow()]
  await main.type('help')
  // Not awaited yet, so that the other window sends while the calendar is still opening.
  const opening = main.chat.openCalendarConversation()
  other.chat.submitChat({ text: 'help', isFromComposer: true })
  await opening
  expect(activeThread(main.chat.store.getState()).calendarSelection).toBe('automatic')
})

const uploaded = (filename: string): ComposerAttachment => ({
  id: filename,
  filename,
  status: 'ready',
  backendAttachment: {
    kind: 'loomwell_document',
    status: 'ready',
    document_id: filename,
    path: `uploads/${filename}`,
    filename,
    content_type: 'text/markdown',
    size_bytes: 3,
  },
})

it('keeps the files of a draft that the deployment has, and forgets them once they are sent', async () => {
  const { openWindow } = await openProgram()
  const main = await openWindow()
  // One file that the deployment has and one that is still uploading. Only 'a.md' can be expected
  // in the next window.
  main.attach(uploaded('a.md'), { id: 'b', filename: 'b.pdf', status: 'uploading' })
  const next = await openWindow()
  expect([next.files(), next.text()]).toEqual([['a.md'], ''])

  await main.open()
  main.attach({ id: 'c', filename: 'c.pdf', status: 'uploading' }, uploaded('d.md'))
  await next.open()
  expect(next.files()).toEqual(['d.md'])
  next.attach(uploaded('e.md'))
  // The shared files come first, and the one that only this window is uploading follows at the
  // end.
  await expect.poll(main.files).toEqual(['d.md', 'e.md', 'c.pdf'])
  next.chat.submitChat({ text: 'Compare them', isFromComposer: true })
  // 'c.pdf' wasn't part of what the other window sent, so it stays in the draft here.
  await expect.poll(main.files).toEqual(['c.pdf'])
  const last = await openWindow()
  await last.open()
  expect(last.files()).toEqual([])
})

it('brings no file back with a deleted chat that nobody had sent', async () => {
  const { openWindow, saved } = await openProgram()
  const { attach, chat, type } = await openWindow()
  attach(uploaded('a.md'))
  // Read before startNewChat, which makes another chat the active one.
  const { activeChatKey } = chat.store.getState()
  chat.startNewChat()
  await chat.deleteConversation(activeChatKey ?? '')
  await type('Ask Ines')
  expect(await saved()).toBe('Ask Ines')
})

it('goes on with a new chat that a closed window has left', async () => {
  const { openWindow } = await openProgram()
  const closed = await openWindow()
  closed.chooseMode('manual')
  await closed.type('What is still open?')
  const next = await openWindow()
  expect([next.text(), next.mode()]).toEqual(['What is still open?', 'manual'])
  next.chat.submitChat({ text: next.text(), isFromComposer: true })
  // Opens a new window at each try, because what counts is what a fresh one finds.
  await expect.poll(async () => (await openWindow()).text()).toBe('')
})

it('shows the chat that a message had begun when the program ended before its receipt', async () => {
  const { deployment, keep, openWindow, person } = await openProgram()
  const { chats } = deployment.data
  const begin = (text: string) =>
    chats.say(chats.start({ title: text }, person), { role: 'user', content: text })
  begin('Who prints the labels?')
  for (const number of [1, 2, 3, 4, 5]) begin(`Another question, number ${number}`)
  const later = new Date(Date.now() + 1000).toISOString()
  // Dates the last five conversations a second ahead, so the chat with the matching question has
  // to be found behind newer ones.
  for (const chat of chats.conversations.slice(-5)) chat.updated_at = later
  // Both drafts were on their way when the program ended, but only 'Who prints the labels?' stands
  // in a chat. That one has to turn into the chat with its message, while 'Who paints them?' stays
  // a draft with an error.
  for (const [key, text] of Object.entries({
    'local:1': 'Who paints them?',
    'local:2': 'Who prints the labels?',
  })) {
    await keep(key, text)
    await keep(`sent:${key}`, JSON.stringify({ text, sentAtMs: Date.now() }))
  }
  const { chat } = await openWindow()
  const threads = () => chat.store.getState().chatThreads
  await expect
    .poll(() => threads().get('local:2'))
    .toMatchObject({ draft: '', error: null, messages: [{ text: 'Who prints the labels?' }] })
  await expect
    .poll(() => threads().get('local:1'))
    .toMatchObject({ draft: 'Who paints them?', error: 'This message was not sent.' })
  expect(chat.store.getState().activeChatKey).toBe('local:2')
})

it('finds out what has become of each message that comes back, also when its person has opened one of their chats', async () => {
  const { deployment, keep, openWindow, person, saved } = await openProgram()
  const { chats } = deployment.data
  const texts = ['Who prints them?', 'Who paints them?']
  const begun = texts.map((text) => {
    const chat = chats.start({ title: text }, person)
    chats.say(chat, { role: 'user', content: text })
    return chat.id
  })
  // Both messages came back in one draft with a blank line between them. Each has its own 'sent:'
  // record that points to 'local:1', so each has to be looked up and taken out by itself.
  await keep('local:1', texts.join('\n\n'))
  for (const text of texts)
    await keep(`sent:${text}`, JSON.stringify({ text, sentAtMs: Date.now(), chat: 'local:1' }))
  // Holds back the list of chats until answer() is called, so that the person has opened one of
  // the chats before the lookup can finish.
  const answer = deployment.faults.hold({ path: /chat-conversations$/ })
  const { chat } = await openWindow()
  await chat.openChatConversation(begun.at(-1) ?? '')
  answer()
  await expect.poll(saved).toBe('')
})

it('keeps what was sent until the deployment has taken it', async () => {
  const { deployment, openWindow, underWay } = await openProgram()
  const { chat, open, text, type } = await openWindow()
  await open()
  await type('A long guide')
  chat.submitChat({ text: text(), isFromComposer: true })
  // The text leaves the field at once and is noted as under way in the same step, before the
  // deployment has answered.
  expect([text(), underWay.at(-1)]).toEqual(['', 'A long guide'])
  // An empty text marks the message as taken.
  await expect.poll(() => underWay.at(-1)).toBe('')

  const { backendAttachment } = uploaded('a.md')
  // The field is optional in the type, so the guard gives undefined if there is no attachment.
  const attachments = backendAttachment && [backendAttachment]
  chat.submitChat({ text: 'And a short one', attachments })
  const sent = ['And a short one', expect.stringContaining('a.md')]
  expect(underWay.slice(-2)).toEqual(sent)
  await deployment.goDown()
  await type('Later')
  // The last two entries are still the message and its file: a new draft must neither replace nor
  // clear what hasn't been confirmed.
  expect([text(), ...underWay.slice(-2)]).toEqual(['Later', ...sent])
})

it('sends a message once whose receipt was lost, also when it comes back as a draft and is sent again', async () => {
  const { deployment, keep, openWindow, saved, underWay } = await openProgram()
  const chat = deployment.data.chats.conversations.find(({ title }) => title === 'Plug')
  const first = await openWindow()
  await first.open()
  const question = 'Ask Ines for help. silence.'
  first.chat.submitChat({ text: question, isFromComposer: true })
  // Counts the copies of the question in the chat, which shows whether it was delivered twice.
  const asked = () => chat?.messages.filter(({ content }) => content === question).length
  await expect.poll(asked).toBe(1)
  // The writes of a closed window are dropped, so the question remains the last entry in underWay
  // and can be kept below.
  first.close()
  await expect.poll(() => chat?.active_turn).toBe(null)
  // As the program does when it ends.
  await keep(`conversation:${chat?.id}`, underWay.at(-1) ?? '')

  // While chat requests fail with 503, the new window can't learn that the question has arrived,
  // so it shows it as a draft again.
  const unread = deployment.faults.add({ path: /chat-conversations/, answer: { status: 503 } })
  const next = await openWindow()
  void next.open()
  await expect.poll(next.text).toBe(question)
  next.chat.submitChat({ text: question, isFromComposer: true })
  unread()
  // Done means that the turn is idle, that there is more than the question itself, and that each
  // message is a stored one.
  const isAnswered = () => {
    const { messages, status } = activeThread(next.chat.store.getState())
    return (
      status === 'idle' && messages.length > 1 && messages.every(({ kind }) => kind === 'stored')
    )
  }
  await expect.poll(isAnswered).toBe(true)
  // Sent twice by the person, yet there is one copy in the chat, and nothing is left in the field
  // or the keeper.
  expect([asked(), next.text(), await saved()]).toEqual([1, '', ''])
})

it('finds out anew what has become of a message that comes back once more after another window has sent it again', async () => {
  const { deployment, keep, openWindow } = await openProgram()
  const text = 'Ask Ines.'
  await keep('sent:1', JSON.stringify({ text, sentAtMs: Date.now(), chat: 'local:1' }))
  await keep('local:1', text)
  const [main, other] = [await openWindow(), await openWindow()]
  // Reads the other window throughout, the one that doesn't send.
  const warning = () => other.chat.store.getState().chatThreads.get('local:1')?.error
  await expect.poll(warning).toBe('This message was not sent.')
  // From here on no lookup can succeed. When the text returns, the earlier finding that it wasn't
  // sent must not be used again, and the warning has to change.
  await deployment.goDown()
  main.chat.submitChat({ text: main.text(), isFromComposer: true })
  await expect.poll(other.text).toBe('')
  main.close()
  await keep('local:1', text)
  await expect.poll(warning).toBe('Could not confirm whether the message was sent.')
  const more = { text: `${text} And Tomás.`, isFromComposer: true }
  // Sending is refused as long as the fate of the first message is open, even when the draft has
  // grown since.
  expect(other.chat.submitChat(more)).toBe(false)
})

it('takes out of a draft what has arrived, wherever that stands in the chat by now', async () => {
  const { deployment, keep, openWindow } = await openProgram()
  const { chats } = deployment.data
  const chat = chats.conversations.find(({ title }) => title === 'Plug')
  if (!chat) throw new Error('There is no such chat.')
  // Puts a second message after 'Ask Ines.', so comparing the draft with the last message alone
  // wouldn't find it.
  for (const content of ['Ask Ines.', 'And Tomás?']) chats.say(chat, { role: 'user', content })
  const name = `conversation:${chat.id}`
  const sent = { text: 'Ask Ines.', sentAtMs: Date.now(), after: '', chat: name }
  await keep('sent:1', JSON.stringify(sent))
  // 'Ask Ines.' has arrived and is cut out together with the space behind it, which leaves 'Then
  // write to me.'.
  await keep(name, 'Ask Ines. Then write to me.')
  const { open, text } = await openWindow()
  void open()
  await expect.poll(text).toBe('Then write to me.')
})
