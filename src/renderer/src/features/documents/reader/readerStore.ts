import { createStore } from 'zustand/vanilla'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import {
  closedDocumentReaderState,
  type DocumentReaderSnapshot,
  type DocumentReaderState,
} from './documentReaderTypes'

const CLOSED: DocumentReaderSnapshot = {
  documentReader: closedDocumentReaderState,
  documentReadersByChatKey: new Map(),
}

/** The reader on screen and those of the other chats. Files leave the memory with the last one that shows them. */
export interface ReaderStore {
  readonly store: ReadableStore<DocumentReaderSnapshot>
  current(): DocumentReaderState
  all(): DocumentReaderState[]
  /** On screen, and for the chat that is. */
  show(state: DocumentReaderState): void
  showChat(key: string): void
  keep(key: string, state: DocumentReaderState): void
  forget(key: string): void
  /** Changes every reader that the function gives a new state. */
  patch(change: (state: DocumentReaderState) => DocumentReaderState): void
  /** Forgets the readers of the other chats, and what was on screen unless another state is given. */
  closeAll(shown?: DocumentReaderState): void
  /** The readers left behind keep their files; whoever has taken a snapshot may bring them back. */
  restore(snapshot: DocumentReaderSnapshot | null): void
}

type Readers = DocumentReaderSnapshot['documentReadersByChatKey']

const filesOf = ({ documentReader, documentReadersByChatKey }: DocumentReaderSnapshot) =>
  new Set(
    [documentReader, ...documentReadersByChatKey.values()].flatMap(
      ({ objectUrl }) => objectUrl ?? [],
    ),
  )

/** Whatever was still loading when its reader went out of sight has been given up. */
const settled = (state: DocumentReaderState | undefined): DocumentReaderState =>
  !state || state.status === 'loading' ? closedDocumentReaderState : state

export function createReaderStore(activeChatKey: () => string | null): ReaderStore {
  const store = createStore(() => CLOSED)
  const readers = () => store.getState().documentReadersByChatKey

  function change(update: Partial<DocumentReaderSnapshot>) {
    const before = filesOf(store.getState())
    store.setState(update)
    const kept = filesOf(store.getState())
    for (const url of before) if (!kept.has(url)) URL.revokeObjectURL(url)
  }

  function showAmong(others: Readers, documentReader: DocumentReaderState) {
    const key = activeChatKey()
    const documentReadersByChatKey = key ? new Map(others).set(key, documentReader) : others
    change({ documentReader, documentReadersByChatKey })
  }

  return {
    store,
    current: () => store.getState().documentReader,
    all: () => [store.getState().documentReader, ...readers().values()],
    show: (state) => showAmong(readers(), state),
    showChat: (key) => change({ documentReader: settled(readers().get(key)) }),
    keep: (key, state) => change({ documentReadersByChatKey: new Map(readers()).set(key, state) }),
    forget: (key) =>
      change({
        documentReadersByChatKey: new Map(Array.from(readers()).filter(([each]) => each !== key)),
      }),
    patch(update) {
      const { documentReader } = store.getState()
      const documentReadersByChatKey = new Map(
        Array.from(readers(), ([key, state]) => [key, update(state)]),
      )
      const isChanged = Array.from(readers()).some(
        ([key, state]) => documentReadersByChatKey.get(key) !== state,
      )
      const shown = update(documentReader)
      if (isChanged) change({ documentReadersByChatKey })
      if (shown !== documentReader) change({ documentReader: shown })
    },
    closeAll: (shown) => (shown ? showAmong(new Map(), shown) : change(CLOSED)),
    restore: (snapshot) =>
      store.setState(
        snapshot ? { ...snapshot, documentReader: settled(snapshot.documentReader) } : CLOSED,
      ),
  }
}
