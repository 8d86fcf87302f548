/*
 * Ties a side chat to the drafts store, so that what is typed, attached or under way outlives the
 * window. `keepSentTexts` mirrors the messages under way into the drafts and settles those that
 * came back, while `keepFiles` keeps attachments and draft in step in both directions. Both work
 * through subscriptions and stop acting once the session is aborted. `countedOnce` returns the
 * same chat with its own `submit` and `steer`, which hold back a text whose arrival is in doubt.
 */
import { joinInDraft } from '@shared/text/withReturned'
import { UNCONFIRMED } from '@renderer/services/chatStream'
import type { Drafts } from '@renderer/services/drafts/createDrafts'
import {
  createReturnedMessages,
  type ReturnedMessages,
} from '@renderer/services/drafts/returnedMessages'
import {
  filesKeyOf,
  forgetSent,
  keepSent,
  returnedKey,
  type SentText,
  takeFromDraft,
} from '@renderer/services/drafts/sentMessages'
import type { Connection } from '@renderer/services/session/connection'
import { textOfFiles, withKeptFiles } from '../threads/keptFiles'
import { filesOf, sentTexts } from '../threads/unacceptedMessages'
import { hasTakenSteer } from '../turns/deliverSteer'
import type { ScopedChatSession, ScopedChatSessionSnapshot } from './scopedChatTypes'

interface DraftPlace {
  connection: Connection
  drafts: Drafts
  /** Where the draft of the chat lies. */
  key: string
}

/** A side chat whose next message goes into all windows, and through a restart, until the deployment has taken it. */
export function withDraft(chat: ScopedChatSession, place: DraftPlace): ScopedChatSession {
  // Shared by both helpers: `keepSentTexts` settles the returned messages, and `countedOnce` asks
  // the same object whether a text is still doubtful.
  const returned = createReturnedMessages(place.drafts)
  keepSentTexts(chat, place, returned)
  keepFiles(chat, place)
  return countedOnce(chat, place, returned)
}

/**
 * A message that comes back and is sent again keeps its name. What carries it on waits until it is known whether it has
 * arrived.
 */
const countedOnce = (
  chat: ScopedChatSession,
  { drafts, key }: DraftPlace,
  returned: ReturnedMessages,
): ScopedChatSession => ({
  ...chat,
  submit(text, attachments) {
    const { conversationId, messages } = chat.store.getState()
    const isUnderWay = (name: string) => messages.some(({ id }) => id === name)
    const message = { text, ...filesOf(attachments) }
    const name = returnedKey(drafts, key, message, conversationId === null, isUnderWay)
    // With a name the message can be sent again under its old key. Without one, a doubtful text is
    // refused, and false tells the caller that nothing was sent.
    if (!name && returned.isDoubtful(key, text)) return false
    return chat.submit(text, attachments, name)
  },
  async steer(text, attachments) {
    // Steering has no name to pass on, so a doubtful text is always refused here, by an error
    // instead of false.
    if (returned.isDoubtful(key, text)) throw new Error(UNCONFIRMED)
    await chat.steer(text, attachments)
  },
})

function keepSentTexts(
  { refresh, store }: ScopedChatSession,
  { connection, drafts, key }: DraftPlace,
  returned: ReturnedMessages,
) {
  const { signal } = connection.session
  const underWay = (now: ScopedChatSessionSnapshot) => sentTexts(now, now.steering)
  const textOf = (sent: readonly SentText[]) => joinInDraft(sent.map(({ text }) => text))
  const filesIn = (sent: readonly SentText[]) => joinInDraft(sent.map(({ files = '' }) => files))

  // `isJustRead` is true after news from the chat store and false after a change of the draft.
  // Nothing is settled before the chat is ready.
  function settleDraft(isJustRead: boolean) {
    const { conversationId, messages, status } = store.getState()
    if (signal.aborted || status !== 'ready') return
    const stored = messages.filter((message) => message.kind === 'stored')
    // Reads the store at the time of the call, so it also sees messages sent after settling began.
    const isUnderWay = (id: string) => underWay(store.getState()).some((each) => each.key === id)
    returned.settle({ draft: key, stored, isUnderWay }, async (message) => {
      // Without a turn id only the stored messages can tell whether it arrived. They are read
      // again unless they have just changed.
      if (!message.turnId) return isJustRead ? undefined : refresh()
      const isTaken = await hasTakenSteer(connection, conversationId, message).catch(
        () => false, // The person has left.
      )
      // A check that fails counts as not taken, so the text stays in the draft.
      if (isTaken) takeFromDraft(drafts, key, message)
    })
  }

  store.subscribe((now, before) => {
    const hasNews = now.messages !== before.messages || now.steering !== before.steering
    if (!hasNews || signal.aborted) return
    const [sent, was] = [underWay(now), underWay(before)]
    // Messages also change while an answer streams. Comparing the joined texts avoids a write to
    // the drafts each time.
    if (textOf(sent) !== textOf(was)) drafts.writeSent(key, textOf(sent))
    if (filesIn(sent) !== filesIn(was)) drafts.writeSent(filesKeyOf(key), filesIn(sent))
    // Going from keys a, b to b, c keeps c and forgets a; b is left alone.
    for (const each of sent)
      if (!was.some((other) => other.key === each.key)) keepSent(drafts, key, each)
    for (const each of was)
      if (!sent.some((other) => other.key === each.key)) forgetSent(drafts, each)
    settleDraft(true)
  })
  const leave = drafts.store.subscribe(({ texts }, before) => {
    if (texts.get(key) !== before.texts.get(key)) settleDraft(false)
  })
  signal.addEventListener('abort', leave)
}

function keepFiles({ attachments }: ScopedChatSession, { connection, drafts, key }: DraftPlace) {
  const filesKey = filesKeyOf(key)
  function show() {
    const files = withKeptFiles(attachments.read(), drafts.textOf(filesKey))
    // Writing only when the list is another object keeps the two subscriptions below from setting
    // each other off endlessly.
    if (files !== attachments.read()) attachments.write(files)
  }
  // Brings in files kept earlier, as the subscriptions only tell of later changes.
  show()
  const { signal } = connection.session
  attachments.store.subscribe((files) => {
    if (!signal.aborted) drafts.write(filesKey, textOfFiles(files))
  })
  const leave = drafts.store.subscribe(({ texts }, before) => {
    if (texts.get(filesKey) !== before.texts.get(filesKey)) show()
  })
  signal.addEventListener('abort', leave)
}
