/*
 * Brings a window to rest and then lists, as readable lines, where its chats differ from what its
 * deployment has stored; an empty list means that they agree. Answers end and queued messages go
 * out first, then the stored chats are opened one after another, so the window may be left on
 * another chat than before. Chats with a scoped path are passed over there and compared through
 * the chat beside the document. Differences are collected and not thrown, so one does not hide the
 * next.
 */
import { messageText, type Transcript } from '@renderer/features/transcript'
import { calmDown, calmUntil } from './calmDown'
import type { ChatWindow } from './chatWindow'
import type { Play } from './play'
import type { StoredChat } from './world'

const workingThreads = ({ chat }: ChatWindow) =>
  [...chat.store.getState().chatThreads.values()].filter(({ status }) => status === 'streaming')

/** Every answer has its end, and after a stop or a failure people send what still waits. */
export async function comeToRest(play: Play, window: ChatWindow) {
  const { chat } = window
  const waiting = () =>
    [...chat.store.getState().chatThreads.values()].filter(
      ({ queuedMessages, status }) => queuedMessages.length > 0 && status !== 'streaming',
    )
  await calmUntil(play, () => workingThreads(window).length === 0)
  // What is sent here can fail again and leave more waiting, hence several rounds. The bound of
  // four ends the loop when a queue never empties; compareChat then reports what still waits.
  for (let round = 0; round < 4 && waiting().length > 0; round += 1) {
    for (const { key } of waiting()) chat.sendQueuedMessages(key)
    await calmDown(play)
    await calmUntil(play, () => workingThreads(window).length === 0)
  }
}

/** Whether a window shows each chat of its deployment as that has it, and at rest. */
export async function compareChats(play: Play, window: ChatWindow): Promise<string[]> {
  await comeToRest(play, window)
  const problems: string[] = []
  for (const chat of play.world.chatsOf(window.place))
    if (!chat.scoped_loomwell_path) problems.push(...(await compareChat(play, window, chat)))
  // Goes through the threads once more, because one without a stored chat was not opened above.
  for (const { key, messages } of workingThreads(window))
    problems.push(`works for ever: ${key} ${JSON.stringify(messages.map(messageText))}`)
  return [...problems, ...(await compareBeside(play, window))]
}

async function compareChat(play: Play, window: ChatWindow, chat: StoredChat): Promise<string[]> {
  const { shown } = window
  await window.chat.openChatConversation(chat.id)
  await play.world.pass(3000)
  // The end of a turn that was lost on its way is noticed after a while.
  await calmUntil(play, () => !chat.active_turn && shown().status !== 'streaming')
  const { conversationId, error, messages, queuedMessages, status } = shown()
  const here = `"${chat.messages[0]?.content.slice(0, 20)}" (${status}, ${error})`
  // One live entry beside one sent entry passes, as 1 > 1 is false; a live entry without a sent
  // one is reported.
  const count = (kind: string) => messages.filter((each) => each.kind === kind).length
  return [
    ...(conversationId === chat.id ? [] : [`opens another chat: ${here}`]),
    ...(status === 'streaming' ? [`works for ever: ${here}`] : []),
    ...(queuedMessages.length > 0 ? [`waits for ever: ${here}`] : []),
    // A question that never arrived says so by an answer of its own.
    ...(count('live') > count('sent') ? [`has no end: ${here}`] : []),
    ...compareMessages(chat.messages, messages),
  ]
}

async function compareBeside({ world }: Play, { beside, place }: ChatWindow): Promise<string[]> {
  const chat = beside()
  // A chat that was never started has loaded nothing that could be compared.
  if (!chat || chat.store.getState().status === 'idle') return []
  await chat.refresh()
  await world.pass(5000)
  const { isStreaming, messages, status } = chat.store.getState()
  const stored = world.chatsOf(place).findLast((each) => each.scoped_loomwell_path)?.messages ?? []
  // With ten stored messages and four shown as stored, the last four are compared. With none shown
  // the whole list counts, so an empty view of a chat that has messages is a problem.
  const count = messages.filter(({ kind }) => kind === 'stored').length
  return [
    ...(isStreaming || status !== 'ready' ? [`works for ever: beside a document, ${status}`] : []),
    // It begins with the last ones.
    ...compareMessages(count > 0 ? stored.slice(-count) : stored, messages),
  ]
}

function compareMessages(stored: StoredChat['messages'], shown: Transcript): string[] {
  const idsOf = (messages: readonly { id: string }[]) => messages.map(({ id }) => id).join()
  // Ids are compared in their order, and for stored entries only; the others appear just in the
  // text of the problem.
  if (idsOf(stored) === idsOf(shown.filter(({ kind }) => kind === 'stored'))) return []
  const texts = {
    stored: stored.map(({ content, role }) => `${role}: ${content.slice(0, 20)}`),
    shown: shown.map((each) => `${each.kind}: ${messageText(each).slice(0, 20)}`),
  }
  return [`shows other messages: ${JSON.stringify(texts)}`]
}
