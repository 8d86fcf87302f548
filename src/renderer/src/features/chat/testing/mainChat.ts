/*
 * Plays what a person does on the main chat page: writing, attaching, sending, stopping, moving
 * between chats and answering agents. The numbers a and b that reach an act choose its variant, so
 * equal numbers make equal choices in an equal state. The acts work through the controllers of the
 * window, and leave in words and decisions what the checks at the end of the day must know.
 */
import { uniqueId } from '@shared/ids/uniqueId'
import { pick } from '@shared/testing/randomFrom'
import { decidesApprovals, decidesProposals } from '../approvals/decisions'
import { readyAttachments } from '../composer/attachments/reduceAttachments'
import type { ChatWindow } from './chatWindow'
import { type ChatActs, type Play, writeOn } from './play'

/** What people do on the page of the chats. */
export const mainChat: ChatActs = {
  type: [16, type],
  attach: [6, attach],
  send: [20, (play, window, a, b) => send(play, window, a, b, false)],
  steer: [5, (play, window, a, b) => send(play, window, a, b, true)],
  stop: [5, stop],
  sendQueue: [3, (_, { chat, shown }) => chat.sendQueuedMessages(shown().key)],
  steerQueued: [
    3,
    (_, { chat, shown }, a) => {
      // An empty queue gives no message, and then, as with a message that has attachments, nothing
      // happens.
      const message = pick(shown().queuedMessages, a)
      if (message?.attachments.length === 0) chat.steerQueuedMessage(shown().key, message.id)
    },
  ],
  newChat: [4, (_, { chat }) => void chat.startNewChat()],
  open: [8, open],
  catchUp: [4, (_, { chat }) => void chat.catchUp()],
  decide: [8, decide],
}

export function type({ words }: Play, window: ChatWindow, a: number) {
  // Closing comes first, because words.add takes the key of the shown thread as the home of the
  // word, and the draft is written to that thread too.
  window.calendar.close()
  const word = words.add(window)
  window.chat.setComposerDraft(window.shown().key, (draft) => writeOn(draft, word, a))
}

/** Hangs a file on the message that is being written. */
function attach({ words, world }: Play, window: ChatWindow) {
  window.calendar.close()
  const { data } = world.deployments[window.place]
  // Every second word ends in a dot, which has to go: "w7." becomes w7.pdf. The word is found
  // again later by this file name.
  const name = words.add(window).replace('.', '')
  const attachment = {
    status: 'ready' as const,
    path: `~/attachments/${name}.pdf`,
    filename: `${name}.pdf`,
    content_type: 'application/pdf',
    size_bytes: 1,
    kind: 'file_asset' as const,
    file_id: name,
    pointer_id: name,
  }
  // Entered straight into the data of the deployment, so no upload takes place; the chip below
  // carries the same object.
  data.attachments.push({ user_id: data.people[0]?.id ?? '', attachment })
  const chip = { id: uniqueId(), filename: attachment.filename, status: 'ready' as const }
  window.chat.setComposerAttachments(window.shown().key, (files) => [
    ...files,
    { ...chip, backendAttachment: attachment },
  ])
}

function send(play: Play, window: ChatWindow, a: number, b: number, isSteering: boolean) {
  const { calendar, chat, shown } = window
  calendar.close()
  if (!shown().draft) type(play, window, a)
  // Read again, since type may just have filled the draft.
  const { approveMode, draft, key } = shown()
  const attachments = readyAttachments(shown().attachments)
  // No record tells which files an answer has taken up.
  const steers = isSteering && attachments.length === 0
  const mode = b < 0.4 ? 'manual' : approveMode
  chat.submitChat({
    text: draft,
    attachments,
    key,
    isFromComposer: true,
    steers,
    approveMode: mode,
  })
}

function stop({ words }: Play, { chat, shown }: ChatWindow) {
  const asked = shown().messages.findLast(({ kind }) => kind === 'sent')
  // Without a receipt nobody knows whether the question arrived. Its words, also those in the
  // paths of files, may therefore stand in a message and in a draft without counting as doubled.
  if (asked?.kind === 'sent' && !asked.isAccepted)
    words.mayBeOffered([asked.text, ...(asked.attachments ?? []).map(({ path }) => path)].join(' '))
  void chat.stopChatGeneration()
}

function open({ world }: Play, { chat, place }: ChatWindow, a: number) {
  const { chatConversations, chatThreads } = chat.store.getState()
  // A thread without a conversation id can be opened only by its key, the others by their
  // conversation.
  const begun = [...chatThreads.values()].filter(({ conversationId }) => !conversationId)
  const own = chatConversations.filter(({ id }) =>
    world.chatsOf(place).some((each) => each.id === id),
  )
  const id = pick([...own.map((each) => each.id), ...begun.map(({ key }) => key)], a)
  if (id) void chat.openChatConversation(id)
}

/** Says Yes or No to all that agents ask there. */
function decide({ decisions }: Play, { approvals: controller }: ChatWindow, a: number) {
  const { approvals, proposals } = controller.store.getState()
  const decision = a < 0.7 ? 'allow' : 'deny'
  const isLost = () => undefined
  for (const each of approvals) decidesApprovals(controller)(each, decision).catch(isLost)
  // A decision is noted once its call has succeeded. After a failure there is no entry, and
  // ignoredDecisions expects nothing of that turn.
  for (const each of proposals)
    decidesProposals(controller)(each, decision).then(
      () => decisions.set(each.turn_id, decision),
      isLost,
    )
}
