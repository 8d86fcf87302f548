import type { DraftChange, DraftOwner } from '@shared/bridge'
import type { Session } from '@shared/session'
import { withReturned } from '@shared/text/withReturned'
import { createStore } from 'zustand/vanilla'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { createPageDraftKeeper, type DraftKeeper } from './draftKeeper'
import type { WritingField } from './writingField'

export interface DraftState {
  /** By chat. A chat without a draft may have an empty one. */
  readonly texts: ReadonlyMap<string, string>
  /** What was written before is among them. */
  readonly isRead: boolean
}

/**
 * What the person on screen has begun to write, in whichever window. The last key counts; a window in
 * which somebody writes takes over what other windows bring once its field is left. Only what stands before the text
 * there comes at once, such as a message that could not be sent.
 */
export interface Drafts {
  readonly store: ReadableStore<DraftState>
  textOf(chat: string): string
  /** An empty text removes the draft, as sending it does. */
  write(chat: string, text: string): void
  /** Keeps what was sent from a chat until somebody has taken it; empty when all of it was taken. */
  writeSent(chat: string, text: string): void
  /** Another person or deployment is on screen; null while nobody is signed in. */
  enter(session: Session | null): void
  /** The person has logged out. */
  forget(session: Session): void
}

export interface DraftPorts {
  keeper?: DraftKeeper
  field?: WritingField
}

const NOTHING: DraftState = { texts: new Map(), isRead: false }

export function createDrafts({ keeper = createPageDraftKeeper(), field }: DraftPorts = {}): Drafts {
  const store = createStore<DraftState>(() => NOTHING)
  /** Came from other windows while somebody wrote here. */
  const held = new Map<string, string>()
  /** How many changes of a chat are on their way. All that comes meanwhile is older than they are. */
  const sending = new Map<string, number>()
  let owner: DraftOwner | null = null

  const textOf = (chat: string) => store.getState().texts.get(chat) ?? ''

  function take(changes: readonly (readonly [string, string])[]) {
    const { isRead, texts } = store.getState()
    const now = new Map([...texts, ...changes])
    // Until the saved ones are there, an empty one says that nothing is left of it.
    if (isRead) for (const [chat, text] of changes) if (!text) now.delete(chat)
    store.setState({ texts: now })
  }

  async function send(change: DraftChange) {
    const { chat } = change
    const count = (by: 1 | -1) => sending.set(chat, (sending.get(chat) ?? 0) + by)
    count(1)
    await keep(change)
    count(-1)
  }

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
      store.setState(({ texts }) => ({
        isRead: true,
        texts: new Map([...Object.entries(saved), ...texts]),
      }))
    } catch (failure) {
      console.warn('Unable to read the drafts.', failure)
    }
  }

  function write(chat: string, text: string) {
    if (text === textOf(chat)) return
    held.delete(chat)
    take([[chat, text]])
    if (owner) void send({ ...owner, chat, text })
  }

  keeper.onChanged(({ instanceId, userId, chat, text, returned }) => {
    const isOwn = owner?.instanceId === instanceId && owner.userId === userId
    if (!isOwn) return
    // A message that comes back stands before it, and the next key here must not undo that.
    const keepsWhatIsHere = text.endsWith(textOf(chat))
    if (sending.get(chat)) {
      // What is on its way from here does not hold it, and nobody else has it any more.
      if (returned) write(chat, withReturned(returned, textOf(chat)))
    } else if (field?.isFocused() && !keepsWhatIsHere) held.set(chat, text)
    else {
      held.delete(chat)
      take([[chat, text]])
    }
  })
  field?.onLeft(() => {
    if (held.size === 0) return
    const changes = [...held]
    held.clear()
    take(changes)
  })

  return {
    store,
    textOf,
    write,
    writeSent(chat, text) {
      if (owner) void keep({ ...owner, chat, text, isSent: true })
    },
    enter(session) {
      owner = session && ownerOf(session)
      held.clear()
      store.setState(NOTHING)
      if (owner) void read(owner)
    },
    forget: (session) => keeper.forget?.(ownerOf(session)),
  }
}

const ownerOf = ({ instanceId, apiBase, userId }: Session): DraftOwner => ({
  instanceId: instanceId ?? apiBase,
  userId,
})
