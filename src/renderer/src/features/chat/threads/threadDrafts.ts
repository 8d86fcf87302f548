import { oneOf } from '@shared/json/checks'
import { joinInDraft, withReturned } from '@shared/text/withReturned'
import type { StoreApi } from 'zustand/vanilla'
import type { ApproveMode } from '@renderer/services/chatStream'
import type { Drafts, DraftState } from '@renderer/services/drafts/createDrafts'
import {
  chatOf,
  filesKeyOf,
  forgetSent,
  holdsSent,
  keepSent,
  sentFrom,
  type SentText,
  sentNameOf,
} from '@renderer/services/drafts/sentMessages'
import { sentTexts, unacceptedMessages } from './unacceptedMessages'
import { chipOf, cutOff, textOfFiles, withKeptFiles } from './keptFiles'
import type { ChatThreadState } from './chatSessionTypes'
import {
  conversationChatKey,
  createChatThread,
  isCalendarChatKey,
  isLocalChatKey,
  newLocalChatKey,
  threadHasUnsentContent,
  type ChatThread,
  type ChatThreadKey,
} from './chatThread'

/** The same in every window; the key of a thread is not. */
export const draftKeyOf = ({ conversationId, key }: ChatThread): string =>
  conversationId === null ? key : conversationChatKey(conversationId)

/** Whether a message with that name is in the transcript, or waits to be sent. */
export const isIn =
  ({ messages, queuedMessages }: ChatThread) =>
  (key: string): boolean =>
    messages.some(({ id }) => id === key) || queuedMessages.some(({ id }) => id === key)

/** Tells the drafts what has changed in a thread's composer, and on its way from there. */
export function keepDraft(drafts: Drafts, before: ChatThread | undefined, now: ChatThread) {
  keepUntaken(drafts, before, now)
  followSent(drafts, before, now)
  const key = draftKeyOf(now)
  const formerKey = before ? draftKeyOf(before) : key
  const hasMoved = formerKey !== key
  const files = textOfFiles(now.attachments)
  drafts.replace(modeKeyOf(key), chosenMode(now))
  if (!hasMoved) {
    drafts.write(key, now.draft, before?.draft ?? '')
    drafts.write(filesKeyOf(key), files, textOfFiles(before?.attachments ?? []))
    return
  }
  // In another window somebody may have written there before this one knew the conversation.
  drafts.write(key, withReturned(drafts.textOf(key), now.draft))
  drafts.write(filesKeyOf(key), withReturned(drafts.textOf(filesKeyOf(key)), files))
  drafts.write(formerKey, '')
  drafts.write(filesKeyOf(formerKey), '')
  drafts.replace(modeKeyOf(formerKey), '')
}

/** Remembers what a thread has sent until it was taken, or somebody has changed it where it stands as a draft again. */
function followSent(drafts: Drafts, before: ChatThread | undefined, now: ChatThread) {
  const key = draftKeyOf(now)
  const known = sentFrom(drafts.store.getState().texts, before ? draftKeyOf(before) : key)
  const [was, is] = [before ? sentMessagesOf(before) : [], sentMessagesOf(now)]
  const has = (list: readonly SentText[], message: SentText) =>
    list.some((each) => each.key === message.key)
  for (const message of new Map(
    [...is, ...was, ...known].map((each) => [each.key, each]),
  ).values()) {
    const isLeft = has(was, message)
      ? now.draft === before?.draft
      : holdsSent(before?.draft ?? '', message.text) && !holdsSent(now.draft, message.text)
    if (isLeft && !has(is, message)) forgetSent(drafts, message)
    else keepSent(drafts, key, message)
  }
}

/** What this window has sent, and the deployment has not taken yet. */
const sentMessagesOf = (thread: ChatThread): SentText[] =>
  sentTexts(
    thread,
    thread.queuedMessages.filter(({ isSteering }) => isSteering),
  )

/** What a window has sent from a new chat whose conversation it awaits. Whatever is written there stays there. */
const underWayFrom = (draftKey: string, texts: DraftState['texts']): SentText[] =>
  sentFrom(texts, draftKey).filter(({ text }) => !holdsSent(texts.get(draftKey) ?? '', text))

const modeKeyOf = (draftKey: string): string => `mode:${draftKey}`

/** Agents must not do more in a new chat because the program was closed before its first message. */
function chosenMode(thread: ChatThread): string {
  if (thread.conversationId !== null || thread.approveMode === 'auto_review') return ''
  const isBegun = threadHasUnsentContent(thread) || sentTextOf(thread) !== ''
  return isBegun ? thread.approveMode : ''
}

const isApproveMode = oneOf<ApproveMode>(['manual', 'auto_review', 'always'])

/** What lies in the draft of the thread's chat by now. */
export const draftedIn = (thread: ChatThread, texts: DraftState['texts']): ChatThread => {
  const key = draftKeyOf(thread)
  const attachments = withKeptFiles(thread.attachments, texts.get(filesKeyOf(key)))
  return { ...thread, draft: texts.get(key) ?? '', attachments }
}

/** What was begun in a chat that has no thread in this window yet. */
export const begunIn = (draftKey: string, texts: DraftState['texts']): Partial<ChatThread> => {
  const approveMode = texts.get(modeKeyOf(draftKey))
  return {
    draft: texts.get(draftKey) ?? '',
    attachments: withKeptFiles([], texts.get(filesKeyOf(draftKey))),
    ...(isApproveMode(approveMode) && { approveMode }),
  }
}

/** What somebody else keeps is no business of the chat. */
const untakenIn = ({ messages, queuedMessages }: ChatThread) => [
  ...unacceptedMessages(messages),
  ...queuedMessages.filter(({ delivery }) => !delivery?.isKeptBySender),
]

const sentTextOf = (thread: ChatThread): string =>
  joinInDraft(untakenIn(thread).map(({ text }) => text))

const sentFilesOf = (thread: ChatThread): string => {
  const sent = untakenIn(thread).flatMap(({ attachments = [] }) => attachments)
  return textOfFiles([...sent.map(chipOf), ...cutOff(thread.attachments)])
}

/** What may come back as a draft: the texts of messages, and beside them their files. */
const SENT = [
  { keyOf: (draftKey: string) => draftKey, textOf: sentTextOf },
  { keyOf: filesKeyOf, textOf: sentFilesOf },
]

function keepUntaken(drafts: Drafts, before: ChatThread | undefined, now: ChatThread) {
  const key = draftKeyOf(now)
  const formerKey = before ? draftKeyOf(before) : key
  for (const { keyOf, textOf } of SENT) {
    const former = before ? textOf(before) : ''
    const text = textOf(now)
    if (formerKey === key && former === text) continue
    if (formerKey !== key && former) drafts.writeSent(keyOf(formerKey), '')
    if (text || former) drafts.writeSent(keyOf(key), text)
  }
}

const isBegun = ({ conversationId, messages, queuedMessages }: ChatThread): boolean =>
  conversationId !== null || messages.length > 0 || queuedMessages.length > 0

/**
 * Shows in each thread what was begun in its chat, also in another window or before a restart. `onReturned`
 * hears of each draft that somebody else has left there, which may have been sent, or has taken from there.
 */
export function followDrafts(
  store: StoreApi<ChatThreadState>,
  drafts: Drafts,
  onReturned: (key: ChatThreadKey) => void,
) {
  drafts.store.subscribe(({ texts, isRead }, before) => {
    if (!isRead) return
    const { activeChatKey, chatThreads, fallbackComposerChatKey } = store.getState()
    const hasNews = (key: string) => !before.isRead || texts.get(key) !== before.texts.get(key)
    const changed = new Map<ChatThreadKey, ChatThread>()
    const begunElsewhere = new Set<ChatThreadKey>()
    for (const thread of chatThreads.values()) {
      const key = draftKeyOf(thread)
      // Another window has sent the new chat, which was only being written here.
      if (
        !isBegun(thread) &&
        underWayFrom(key, texts).some((each) => hasNews(sentNameOf(each.key)))
      ) {
        begunElsewhere.add(thread.key)
        continue
      }
      const filesKey = filesKeyOf(key)
      const draft = hasNews(key) ? (texts.get(key) ?? '') : thread.draft
      const attachments = hasNews(filesKey)
        ? withKeptFiles(thread.attachments, texts.get(filesKey))
        : thread.attachments
      if (draft !== thread.draft || attachments !== thread.attachments)
        changed.set(thread.key, { ...thread, draft, attachments })
    }
    const unknown = [...texts]
      .flatMap(([key, text]) => (text ? chatOf(key) : []))
      .filter((key) => isLocalChatKey(key) && !chatThreads.has(key))
      .filter((key) => underWayFrom(key, texts).length === 0)
    for (const key of unknown) changed.set(key, createChatThread({ key, ...begunIn(key, texts) }))
    const returned = before.isRead ? [...changed.keys()] : [...chatThreads.keys(), ...unknown]
    if (changed.size + begunElsewhere.size + returned.length === 0) return
    // Whoever has closed the window over a new chat goes on with it.
    const newest = unknown.filter((key) => !isCalendarChatKey(key)).at(-1)
    const isUntouched = activeChatKey === null && !chatThreads.has(fallbackComposerChatKey)
    const isShownElsewhere = begunElsewhere.has(activeChatKey ?? fallbackComposerChatKey)
    const kept = [...chatThreads].filter(([key]) => !begunElsewhere.has(key))
    store.setState({
      chatThreads: new Map([...kept, ...changed]),
      ...(newest && isUntouched && { fallbackComposerChatKey: newest }),
      // What people write here from now on is for a chat of its own.
      ...(isShownElsewhere && { activeChatKey: null }),
      ...((isShownElsewhere || begunElsewhere.has(fallbackComposerChatKey)) && {
        fallbackComposerChatKey: newLocalChatKey(),
      }),
    })
    for (const key of [...begunElsewhere, ...returned]) onReturned(key)
  })
}
