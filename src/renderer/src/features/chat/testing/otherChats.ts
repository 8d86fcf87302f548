/*
 * Plays what a person does outside the main chats: in the chat beside a document, and in the
 * calendar. Text beside the document lies in the drafts of the window under one fixed key, while
 * the calendar writes to the composer draft of the shown thread. The acts tell words which words
 * may vanish or turn up twice, so that the checks at the end do not take these for losses.
 */
import { withReturned } from '@shared/text/withReturned'
import { draftKeyOf } from '../sideChat/createScopedChats'
import { DOCUMENT, type ChatWindow } from './chatWindow'
import { type ChatActs, type Play, writeOn } from './play'

const DRAFT = draftKeyOf(DOCUMENT)

/** What people do in the chat beside a document. */
export const besideDocument: ChatActs = {
  sideOpen: [2, (_, { beside }) => void beside()?.start()],
  sideType: [5, typeBeside],
  sideSend: [6, sendBeside],
  sideSteer: [2, steerBeside],
  sideStop: [2, (_, { beside }) => void beside()?.stop()],
  sideEdit: [1, editBeside],
}

function typeBeside({ words }: Play, window: ChatWindow, a: number) {
  const { drafts } = window
  drafts.write(DRAFT, writeOn(drafts.textOf(DRAFT), words.add(window, 'beside'), a))
}

function sendBeside(play: Play, window: ChatWindow, a: number) {
  const { beside, drafts } = window
  const chat = beside()
  if (chat?.store.getState().status === 'idle') chat.start()
  if (!drafts.textOf(DRAFT)) typeBeside(play, window, a)
  // The draft is emptied only when submit reports success; otherwise the text stays for another
  // try.
  if (chat?.submit(drafts.textOf(DRAFT))) drafts.write(DRAFT, '')
}

function steerBeside(_: Play, { beside, drafts }: ChatWindow) {
  const draft = drafts.textOf(DRAFT)
  const chat = beside()
  if (!chat || !draft) return
  // Emptied before the call, so that what is written meanwhile stands by itself. After a failure
  // the text is joined with the draft of that moment and does not overwrite it.
  drafts.write(DRAFT, '')
  chat.steer(draft).catch(() => {
    drafts.write(DRAFT, withReturned(draft, drafts.textOf(DRAFT)))
  })
}

function editBeside({ words }: Play, window: ChatWindow) {
  const chat = window.beside()
  const question = chat?.store.getState().messages.findLast(({ role }) => role === 'user')
  // Ends before a word is made, because a word that is written nowhere would be reported as lost.
  if (question?.kind !== 'stored') return
  const word = words.add(window, 'beside')
  // An edit that is taken up may remove the words of the old question. The new word may be missing
  // in both cases, as a refused edit never writes it.
  if (chat?.editUserMessage(question.id, `help ${word}`)) words.mayBeGone(question.text)
  words.mayBeGone(word)
}

/** What people do on the page of the calendar. */
export const inCalendar: ChatActs = {
  calendarOpen: [3, (_, { calendar }) => calendar.messages() ?? calendar.open()],
  calendarLeave: [2, (_, { calendar }) => calendar.close()],
  calendarType: [3, typeInCalendar],
  calendarSend: [5, sendInCalendar],
  calendarRetry: [2, (_, { calendar }) => calendar.messages()?.retry()],
  calendarTakeBack: [1, takeBackInCalendar],
}

/** The field takes nothing while a message is on its way. */
function takesText({ calendar }: ChatWindow): boolean {
  // Without calendar messages isOpen is undefined, and the answer is false.
  const { isOpen, isSending, pending } = calendar.messages()?.store.getState() ?? {}
  return isOpen === true && !isSending && !pending
}

function typeInCalendar({ words }: Play, window: ChatWindow) {
  const { chat, shown } = window
  if (!takesText(window)) return
  const word = words.add(window, 'calendar')
  chat.setComposerDraft(shown().key, (draft) => (draft ? `${draft} ${word}` : `Lunch ${word}`))
}

function sendInCalendar(play: Play, window: ChatWindow) {
  const { calendar, shown } = window
  if (!calendar.messages()) calendar.open()
  if (!shown().draft) typeInCalendar(play, window)
  // Asked also after typing, which does nothing while a message is on its way; a draft from before
  // must not be submitted then either.
  if (takesText(window)) calendar.messages()?.submit(shown().draft, 'text')
}

/** Nobody knows whether it has arrived, and its person wants to change it. */
function takeBackInCalendar({ words }: Play, { calendar }: ChatWindow) {
  const messages = calendar.messages()
  const { pending } = messages?.store.getState() ?? {}
  // Read before takeBack. The message may have arrived although its text returns to the field, so
  // its words may stand in both.
  if (pending) words.mayBeOffered(pending.prompt)
  messages?.takeBack()
}
