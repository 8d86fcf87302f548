import { pick } from '@shared/testing/randomFrom'
import { decidesApprovals, decidesProposals } from '../approvals/decisions'
import type { ChatWindow } from './chatWindow'
import { type ChatActs, type Play, writeOn } from './play'

/** What people do on the page of the chats. */
export const mainChat: ChatActs = {
  type: [16, type],
  send: [20, (play, window, a, b) => send(play, window, a, b, false)],
  steer: [5, (play, window, a, b) => send(play, window, a, b, true)],
  stop: [5, stop],
  sendQueue: [3, (_, { chat, shown }) => chat.sendQueuedMessages(shown().key)],
  steerQueued: [
    3,
    (_, { chat, shown }, a) => {
      const message = pick(shown().queuedMessages, a)
      if (message) chat.steerQueuedMessage(shown().key, message.id)
    },
  ],
  newChat: [4, (_, { chat }) => void chat.startNewChat()],
  open: [8, open],
  catchUp: [4, (_, { chat }) => void chat.catchUp()],
  decide: [8, decide],
}

export function type({ words }: Play, window: ChatWindow, a: number) {
  window.calendar.close()
  const word = words.add(window)
  window.chat.setComposerDraft(window.shown().key, (draft) => writeOn(draft, word, a))
}

function send(play: Play, window: ChatWindow, a: number, b: number, steers: boolean) {
  const { calendar, chat, shown } = window
  calendar.close()
  if (!shown().draft) type(play, window, a)
  const { approveMode, draft, key } = shown()
  const mode = b < 0.4 ? 'manual' : approveMode
  chat.submitChat({ text: draft, key, isFromComposer: true, steers, approveMode: mode })
}

function stop({ words }: Play, { chat, shown }: ChatWindow) {
  const asked = shown().messages.findLast(({ kind }) => kind === 'sent')
  if (asked?.kind === 'sent' && !asked.isAccepted) words.mayBeOffered(asked.text)
  void chat.stopChatGeneration()
}

function open({ world }: Play, { chat, place }: ChatWindow, a: number) {
  const { chatConversations, chatThreads } = chat.store.getState()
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
  for (const each of proposals)
    decidesProposals(controller)(each, decision).then(
      () => decisions.set(each.turn_id, decision),
      isLost,
    )
}
