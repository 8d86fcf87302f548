import type { DraftChange, DraftOwner } from '../bridge'
import { flag, having, text } from '../json/checks'
import { joinTexts } from '../text/joinTexts'
import { withReturned } from '../text/withReturned'
import { type Clock, systemClock } from '../time/clock'

/** What people have begun to write, for all windows and until it is sent. */
export interface KeptDrafts {
  /** The drafts of one person, by chat, the oldest first. */
  read(owner: DraftOwner): Record<string, string>
  /** Returns what the draft says then. */
  write(change: DraftChange, page?: object): string
  /** Makes drafts again of what a page has sent, when nobody can hear any more whether it was taken. */
  takeBack(page: object): DraftChange[]
  /** Nobody is signed in there any more, or nowhere when no deployment is named. */
  forget(instanceId?: string): void
  /** Does at once what waits for its moment. Returns whether everything is kept. */
  save(): boolean
}

/** Where they outlast the program or its page. */
export interface DraftStorage {
  read(): unknown
  /** Asked again later if it fails. */
  write(drafts: readonly DraftChange[]): void
}

/** What belongs together comes within this time, as a message that leaves its draft. */
const SAVE_DELAY_MS = 50
/** Whoever types on is saved this often: a program that is killed loses no more than a word. */
const SAVE_INTERVAL_MS = 300
/** A full disk has room again some time, and by then nobody may be typing any more. */
const RETRY_MS = 5000

export const isDraftOwner = having({ instanceId: text, userId: text })
export const isDraftChange = having(
  { instanceId: text, userId: text, chat: text, text },
  { before: text, id: text, isSent: flag },
)

/** Without a storage they last as long as the page. */
export function createKeptDrafts(storage?: DraftStorage, clock: Clock = systemClock): KeptDrafts {
  const saved = storage?.read()
  let drafts = Array.isArray(saved) ? withLostMessages(saved.filter(isDraftChange)) : []
  let cancelSave: (() => void) | null = null
  let savedAt = -Infinity

  function save() {
    if (!cancelSave) return true
    cancelSave()
    cancelSave = null
    try {
      storage?.write(drafts.map(({ page: _, ...draft }) => draft))
    } catch (error) {
      console.warn('[drafts] failed to save what was written', error)
      cancelSave = clock.after(RETRY_MS, save)
    }
    savedAt = clock.monotonic()
    return cancelSave === null
  }

  function change(next: KeptDraft[]) {
    drafts = next
    if (!storage || cancelSave) return
    const pause = savedAt + SAVE_INTERVAL_MS - clock.monotonic()
    cancelSave = clock.after(Math.max(SAVE_DELAY_MS, pause), save)
  }

  return {
    read: (owner) =>
      Object.fromEntries(
        drafts
          .filter((each) => !each.isSent && isOf(each, owner))
          .map((each) => [each.chat, each.text]),
      ),
    write({ instanceId, userId, chat, text: written, before, isSent = false }, page) {
      const place = { instanceId, userId, chat }
      const owner = isSent ? page : undefined
      const former = drafts.find(
        (each) => isSameChat(each, place) && each.isSent === isSent && each.page === owner,
      )
      const text = joinTexts(before, written, former?.text)
      const others = drafts.filter((each) => each !== former)
      change(text ? [...others, { ...place, text, isSent, page: owner }] : others)
      return text
    },
    takeBack: (page) =>
      drafts
        .filter((each) => each.isSent && each.page === page)
        .map((sent) => {
          const draft = drafts.find((each) => isSameChat(each, sent) && !each.isSent)
          const { chat, instanceId, userId } = sent
          const text = withReturned(sent.text, draft?.text ?? '')
          const joined = { instanceId, userId, chat, text, isSent: false }
          change([...drafts.filter((each) => each !== sent && each !== draft), joined])
          return joined
        }),
    forget(instanceId) {
      change(drafts.filter((each) => instanceId !== undefined && each.instanceId !== instanceId))
      save()
    },
    save,
  }
}

type DraftPlace = Pick<DraftChange, 'instanceId' | 'userId' | 'chat'>

/** What was sent belongs to its page. */
type KeptDraft = DraftChange & { isSent: boolean; page?: object }

/** What was on its way when the program ended stands in its chat again, before what was written since. */
function withLostMessages(saved: readonly DraftChange[]): KeptDraft[] {
  const chats = new Map<string, KeptDraft>()
  const sentFirst = saved.toSorted((a, b) => Number(b.isSent ?? false) - Number(a.isSent ?? false))
  for (const draft of sentFirst) {
    const chat = JSON.stringify([draft.instanceId, draft.userId, draft.chat])
    const text = withReturned(chats.get(chat)?.text ?? '', draft.text)
    chats.set(chat, { ...draft, text, isSent: false })
  }
  return [...chats.values()]
}

const isSameChat = (a: DraftPlace, b: DraftPlace): boolean => a.chat === b.chat && isOf(a, b)

const isOf = (draft: DraftOwner, owner: DraftOwner): boolean =>
  draft.instanceId === owner.instanceId && draft.userId === owner.userId
