import { having, text, wholeNumber } from '@shared/json/checks'
import { parseJson } from '@shared/json/records'
import { joinInDraft } from '@shared/text/withReturned'
import type { Drafts, DraftState } from './createDrafts'

/**
 * What somebody has sent, and nobody knows yet whether it has arrived. It is kept beside the drafts, for all
 * windows and through a restart, because its text may stand in the draft of its chat again by then.
 */
export interface SentText {
  /** The deployment takes what has this name once. */
  key: string
  text: string
  sentAtMs: number
  /** The message before it; absent when it was to begin a chat. */
  after?: string
  /** The running answer that was to take it. */
  turnId?: string
  /** Which of several conversations it was for, where they share a draft. */
  conversation?: string
  /** A line for each of its files, as they lie beside the draft. */
  files?: string
}

const PREFIX = 'sent:'

/** Where a message that was sent lies among the drafts. */
export const sentNameOf = (key: string): string => PREFIX + key

const FILES = 'files:'

/** Where the files of a draft lie, beside its text. */
export const filesKeyOf = (draftKey: string): string => FILES + draftKey

/** The draft that a text or files belong to. */
export const chatOf = (key: string): string =>
  key.startsWith(FILES) ? key.slice(FILES.length) : key

const isSentName = (name: string): boolean => name.startsWith(PREFIX)

const keyOfSent = (name: string): string => name.slice(PREFIX.length)

type Texts = DraftState['texts']

const isKept = having(
  { text, sentAtMs: wholeNumber() },
  { after: text, chat: text, conversation: text, files: text, turnId: text },
)

/** What was sent from a chat, in whichever window. */
export const sentFrom = (texts: Texts, chat: string): SentText[] =>
  [...texts].flatMap(([name, value]) => {
    const message = value && isSentName(name) ? parseJson(value) : null
    if (!isKept(message)) return []
    const key = keyOfSent(name)
    // Earlier versions kept one message of a chat, under the chat's own name.
    const { chat: from = key, ...sent } = message
    return from === chat ? { ...sent, key } : []
  })

export const keepSent = (drafts: Drafts, chat: string, { key, ...message }: SentText): void =>
  drafts.replace(sentNameOf(key), JSON.stringify({ ...message, chat }))

/** It has arrived, or nobody wants to send it any more. */
export const forgetSent = (drafts: Drafts, { key }: Pick<SentText, 'key'>): void =>
  drafts.replace(sentNameOf(key), '')

/**
 * It has arrived with its files, and must not be sent once more. Another window may have moved what stood in the
 * chat's draft to the draft of the chat that it has found for it.
 */
export function takeFromDraft(
  drafts: Drafts,
  chat: string,
  message: Pick<SentText, 'key' | 'text'>,
): void {
  const kept = parseJson(drafts.textOf(sentNameOf(message.key)))
  const { chat: draft = chat, files = '' } = isKept(kept) ? kept : {}
  drafts.write(draft, withoutSent(drafts.textOf(draft), message.text))
  const taken = files.split('\n')
  const left = drafts.textOf(filesKeyOf(draft)).split('\n')
  drafts.write(filesKeyOf(draft), joinInDraft(left.filter((file) => !taken.includes(file))))
  // At last: no window may take for a new message what still stands there.
  forgetSent(drafts, message)
}

export const holdsSent = (draft: string, sent: string): boolean =>
  withoutSent(draft, sent) !== draft

/** What was written before and after it stays, also where somebody has carried its last sentence on. */
export function withoutSent(draft: string, sent: string): string {
  const text = sent.trim()
  for (let at = text ? draft.indexOf(text) : -1; at >= 0; at = draft.indexOf(text, at + 1)) {
    const [before, after] = [draft.slice(0, at), draft.slice(at + text.length)]
    if (/^[\p{L}\p{N}]/u.test(after) || !/(^|\n\n)\s*$/.test(before)) continue
    const rest = after.replace(/^[.,;:!?…]*\s*/, '')
    return rest ? before + rest : before.trimEnd()
  }
  return draft
}

export interface StoredText {
  id: string
  role: string
  text: string
}

/** Whether a chat holds by now what was sent to it. */
export const hasArrived = (
  { after, text }: Pick<SentText, 'after' | 'text'>,
  stored: readonly StoredText[],
): boolean =>
  stored
    .slice(stored.findIndex(({ id }) => id === after) + 1)
    .some((message) => message.role === 'user' && message.text.trim() === text.trim())

/**
 * What was sent from a chat and stands in its draft again. Whatever the chat holds by now is taken out of there.
 * `isUnderWay` names what this window is sending: if its draft says the same, somebody has written it anew.
 */
export function returnedTexts(
  drafts: Drafts,
  chat: string,
  stored: readonly StoredText[],
  isUnderWay: (key: string) => boolean = () => false,
): SentText[] {
  const returned = sentFrom(drafts.store.getState().texts, chat).filter(
    ({ key, text }) => !isUnderWay(key) && holdsSent(drafts.textOf(chat), text),
  )
  return returned.filter((message) => {
    const isThere = hasArrived(message, stored)
    if (isThere) takeFromDraft(drafts, chat, message)
    return !isThere
  })
}

/**
 * The name of a message that is sent again as it came back: it may have arrived the first time. What was to go into a
 * running answer becomes a message of its own, and that has another name. So has one with other files.
 */
export const returnedKey = (
  drafts: Drafts,
  chat: string,
  { text, files }: Pick<SentText, 'text' | 'files'>,
  isNew: boolean,
  isUnderWay: (key: string) => boolean,
): string | undefined =>
  sentFrom(drafts.store.getState().texts, chat).find(
    (each) =>
      each.text.trim() === text.trim() &&
      each.files === files &&
      !each.turnId &&
      (each.after === undefined) === isNew &&
      !isUnderWay(each.key),
  )?.key
