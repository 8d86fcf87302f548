import { having, oneOf, text, wholeNumber } from '@shared/json/checks'
import { parseJson } from '@shared/json/records'
import { withReturned } from '@shared/text/withReturned'
import type { StoreApi } from 'zustand/vanilla'
import type { ApproveMode } from '@renderer/services/chatStream'
import type { Drafts, DraftState } from '@renderer/services/drafts/createDrafts'
import { unacceptedMessages, unacceptedText } from './unacceptedText'
import {
  chatOf,
  chipOf,
  filesKeyOf,
  textOfFiles,
  textOfUploads,
  unacceptedFiles,
  withKeptFiles,
} from './keptFiles'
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
  type FirstQuestion,
} from './chatThread'

/** The same in every window; the key of a thread is not. */
const draftKeyOf = ({ conversationId, key }: ChatThread): string =>
  conversationId === null ? key : conversationChatKey(conversationId)

/** Tells the drafts what has changed in a thread's composer, and on its way from there. */
export function keepDraft(drafts: Drafts, before: ChatThread | undefined, now: ChatThread) {
  keepSent(drafts, before, now)
  const key = draftKeyOf(now)
  const formerKey = before ? draftKeyOf(before) : key
  const hasMoved = formerKey !== key
  const files = textOfFiles(now.attachments)
  drafts.write(modeKeyOf(key), chosenMode(now))
  const question = firstQuestionOf(now)
  // Another window may have sent this chat, and keeps its question there.
  if (question || (before && firstQuestionOf(before))) drafts.write(sentKeyOf(key), question)
  if (!hasMoved) {
    if (now.draft !== (before?.draft ?? '')) drafts.write(key, now.draft)
    if (files !== textOfFiles(before?.attachments ?? [])) drafts.write(filesKeyOf(key), files)
    return
  }
  // In another window somebody may have written there before this one knew the conversation.
  drafts.write(key, withReturned(drafts.textOf(key), now.draft))
  drafts.write(filesKeyOf(key), withReturned(drafts.textOf(filesKeyOf(key)), files))
  drafts.write(formerKey, '')
  drafts.write(filesKeyOf(formerKey), '')
  drafts.write(modeKeyOf(formerKey), '')
  drafts.write(sentKeyOf(formerKey), '')
}

const sentKeyOf = (draftKey: string): string => `sent:${draftKey}`

/** What a new chat was begun with: if the program ends now, its draft may have been taken all the same. */
function firstQuestionOf(thread: ChatThread): string {
  const { conversationId, doubtfulQuestion, draft, messages } = thread
  if (conversationId !== null) return ''
  const offered = doubtfulQuestion && beginsWith(draft, doubtfulQuestion) ? doubtfulQuestion : null
  const question = unacceptedMessages(messages)[0] ?? offered
  return question ? JSON.stringify({ text: question.text, sentAtMs: question.sentAtMs }) : ''
}

const isFirstQuestion = having({ text, sentAtMs: wholeNumber() })

const beginsWith = (draft: string, question: FirstQuestion): boolean =>
  draft.trim().startsWith(question.text.trim())

const keptQuestion = (draftKey: string, texts: DraftState['texts']): FirstQuestion | null => {
  const question = parseJson(texts.get(sentKeyOf(draftKey)) ?? '')
  return isFirstQuestion(question) ? question : null
}

/** A window has sent this new chat and waits for its conversation. Whatever is written there stays there. */
function isUnderWay(draftKey: string, texts: DraftState['texts']): boolean {
  const question = keptQuestion(draftKey, texts)
  return question !== null && !beginsWith(texts.get(draftKey) ?? '', question)
}

const modeKeyOf = (draftKey: string): string => `mode:${draftKey}`

/** Agents must not do more in a new chat because the program was closed before its first message. */
function chosenMode(thread: ChatThread): string {
  if (thread.conversationId !== null || thread.approveMode === 'auto_review') return ''
  const isBegun = threadHasUnsentContent(thread) || sentTextOf(thread) !== ''
  return isBegun ? thread.approveMode : ''
}

const isApproveMode = oneOf<ApproveMode>(['manual', 'auto_review', 'always'])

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
const keptQueueOf = ({ queuedMessages }: ChatThread) =>
  queuedMessages.filter(({ delivery }) => !delivery?.isKeptBySender)

const sentTextOf = (thread: ChatThread): string =>
  [unacceptedText(thread.messages), ...keptQueueOf(thread).map(({ text }) => text)]
    .filter(Boolean)
    .join('\n\n')

const sentFilesOf = (thread: ChatThread): string =>
  [
    textOfFiles(
      [
        ...unacceptedFiles(thread.messages),
        ...keptQueueOf(thread).flatMap(({ attachments }) => attachments),
      ].map(chipOf),
    ),
    textOfUploads(thread.attachments),
  ]
    .filter(Boolean)
    .join('\n')

/** What may come back as a draft: the texts of messages, and beside them their files. */
const SENT = [
  { keyOf: (draftKey: string) => draftKey, textOf: sentTextOf },
  { keyOf: filesKeyOf, textOf: sentFilesOf },
]

function keepSent(drafts: Drafts, before: ChatThread | undefined, now: ChatThread) {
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

/** Another window has sent the new chat, which was only being written here. */
const isBegunElsewhere = (thread: ChatThread, texts: DraftState['texts']): boolean =>
  thread.conversationId === null &&
  thread.messages.length === 0 &&
  thread.queuedMessages.length === 0 &&
  isUnderWay(thread.key, texts)

/**
 * Shows in each thread what was begun in its chat, also in another window or before a restart. `onDoubtful`
 * hears of a draft that was sent, and nobody knows whether it has arrived.
 */
export function followDrafts(
  store: StoreApi<ChatThreadState>,
  drafts: Drafts,
  onDoubtful: (key: ChatThreadKey, question: FirstQuestion) => void,
) {
  drafts.store.subscribe(({ texts, isRead }, before) => {
    if (!isRead) return
    const { activeChatKey, chatThreads, fallbackComposerChatKey } = store.getState()
    const hasNews = (key: string) => !before.isRead || texts.get(key) !== before.texts.get(key)
    const changed = new Map<ChatThreadKey, ChatThread>()
    const begunElsewhere = new Set<ChatThreadKey>()
    for (const thread of chatThreads.values()) {
      const key = draftKeyOf(thread)
      if (hasNews(sentKeyOf(key)) && isBegunElsewhere(thread, texts)) {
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
      .filter((key) => isLocalChatKey(key) && !chatThreads.has(key) && !isUnderWay(key, texts))
    for (const key of unknown) changed.set(key, createChatThread({ key, ...begunIn(key, texts) }))
    if (changed.size === 0 && begunElsewhere.size === 0) return
    // Whoever has closed the window over a new chat goes on with it.
    const newest = unknown.filter((key) => !isCalendarChatKey(key)).at(-1)
    const isUntouched = activeChatKey === null && !chatThreads.has(fallbackComposerChatKey)
    const kept = [...chatThreads].filter(([key]) => !begunElsewhere.has(key))
    store.setState({
      chatThreads: new Map([...kept, ...changed]),
      ...(newest && isUntouched && { fallbackComposerChatKey: newest }),
      // What people write here from now on is for a chat of its own.
      ...(begunElsewhere.has(activeChatKey ?? fallbackComposerChatKey) && {
        activeChatKey: null,
        fallbackComposerChatKey: newLocalChatKey(),
      }),
    })
    for (const key of unknown) {
      const question = keptQuestion(key, texts)
      if (question) onDoubtful(key, question)
    }
  })
}
