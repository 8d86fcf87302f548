import type { DraftChange, DraftOwner } from '@shared/bridge'
import { uniqueId } from '@shared/ids/uniqueId'
import type { Session } from '@shared/session'
import { joinTexts } from '@shared/text/joinTexts'
import { createStore } from 'zustand/vanilla'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { createPageDraftKeeper } from './draftKeeper'

export interface DraftState {
  /** By chat. */
  readonly texts: ReadonlyMap<string, string>
  /** What was written before is among them. */
  readonly isRead: boolean
}

/**
 * What the person on screen has begun to write, in whichever window. A window tells what it changes, never how its
 * text stands: so none brings back what another one has taken out, or loses what that has brought.
 */
export interface Drafts {
  readonly store: ReadableStore<DraftState>
  textOf(chat: string): string
  /** An empty text removes the draft, as sending it does. `before` is the text that was changed. */
  write(chat: string, text: string, before?: string): void
  /** Keeps beside the drafts what makes sense only as a whole. */
  replace(name: string, value: string): void
  /** Keeps what was sent from a chat until somebody has taken it; empty when all of it was taken. */
  writeSent(chat: string, text: string): void
  /** Another person or deployment is on screen; null while nobody is signed in. */
  enter(session: Session | null): void
  /** The person has logged out. */
  forget(): void
}

type Texts = DraftState['texts']
type OwnChange = Pick<DraftChange, 'id' | 'chat' | 'text' | 'before'>

const NOTHING: Texts = new Map()

export function createDrafts({ keeper = createPageDraftKeeper() } = {}): Drafts {
  const store = createStore<DraftState>(() => ({ texts: NOTHING, isRead: false }))
  let owner: DraftOwner | null = null
  /** As all windows have it. */
  let kept = NOTHING
  /** What this window has changed since, on its way to the others. */
  let own: readonly OwnChange[] = []
  let reading: Promise<void> | null = null

  const textOf = (chat: string) => store.getState().texts.get(chat) ?? ''
  const shown = () => own.reduce(withChange, kept)

  async function keep(change: DraftChange) {
    try {
      await keeper.write(change)
    } catch (failure) {
      console.warn('Unable to keep a draft.', failure)
    }
  }

  async function read(person: DraftOwner) {
    try {
      const saved = await keeper.read(person)
      if (owner !== person) return
      kept = new Map(Object.entries(saved))
      store.setState({ isRead: true, texts: shown() })
    } catch (failure) {
      console.warn('Unable to read the drafts.', failure)
    }
  }

  function change(made: Omit<OwnChange, 'id'>) {
    const next = { id: uniqueId(), ...made }
    own = [...own, next]
    store.setState({ texts: shown() })
    if (owner) void keep({ ...owner, ...next })
  }

  keeper.onChanged(async ({ instanceId, userId, id, chat, text }) => {
    // What was saved may be older.
    await reading
    if (owner?.instanceId !== instanceId || owner.userId !== userId) return
    own = own.filter((each) => each.id !== id)
    kept = withText(kept, chat, text)
    const texts = shown()
    // Most changes are this window's own, and nothing new.
    if (texts.get(chat) !== store.getState().texts.get(chat)) store.setState({ texts })
  })

  return {
    store,
    textOf,
    write(chat, text, before = textOf(chat)) {
      if (text !== before) change({ chat, text, before })
    },
    replace(name, value) {
      if (value !== textOf(name)) change({ chat: name, text: value })
    },
    writeSent(chat, text) {
      if (owner) void keep({ ...owner, chat, text, isSent: true })
    },
    enter(session) {
      owner = session && ownerOf(session)
      kept = NOTHING
      own = []
      store.setState({ texts: NOTHING, isRead: false })
      reading = owner && read(owner)
    },
    forget: () => keeper.forget?.(),
  }
}

const withChange = (texts: Texts, { chat, text, before }: OwnChange): Texts =>
  withText(texts, chat, joinTexts(before, text, texts.get(chat)))

function withText(texts: Texts, chat: string, text: string): Texts {
  const changed = new Map(texts)
  if (text) changed.set(chat, text)
  else changed.delete(chat)
  return changed
}

const ownerOf = ({ instanceId, apiBase, userId }: Session): DraftOwner => ({
  instanceId: instanceId ?? apiBase,
  userId,
})
