import { latest, type Latest } from '@shared/async/latest'
import { isSameOrDescendantPath } from '@shared/knowledge/treePaths'
import { CLIENT_ID } from '@renderer/services/loomwell/clientId'
import type { LoomwellDocument } from '@renderer/services/loomwell/knowledge/documentClient'
import { readUntilAnswered } from '@renderer/services/reading/readUntilAnswered'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { hasEditor } from '../documentKinds'
import { checkDocumentAccess } from './checkDocumentAccess'
import type { DocumentReaderState } from './documentReaderTypes'
import type { PrefetchCache } from './prefetchCache'
import { readerContentOf } from './readReaderContent'
import type { ReaderStore } from './readerStore'

interface FollowerPorts {
  readers: ReaderStore
  /** What was read ahead may be out of date. */
  prefetched: Pick<PrefetchCache<unknown>, 'drop' | 'clear'>
  /** Whatever is still on its way is not shown any more. */
  giveUpPending(): void
  /** Opens again what is on screen. */
  reopen(): void
}

type OpenDocument = DocumentReaderState & { document: LoomwellDocument }

const isOpen = (state: DocumentReaderState): state is OpenDocument =>
  state.status === 'ready' && state.document !== undefined
const isOpenAt = (path: string) => (state: DocumentReaderState) =>
  isOpen(state) && state.path === path
/** A folder that was moved takes along what is open in it. */
const isOpenIn = (path: string) => (state: DocumentReaderState) =>
  isOpen(state) && isSameOrDescendantPath(state.path ?? '', path)

const shownAs = (document: LoomwellDocument) => ({ document, path: document.path })

/** On whose right a reader shows its document; those of one kind are read again together. */
const scopeKeyOf = ({ path, companyWide, citationConversationId }: DocumentReaderState) =>
  JSON.stringify([path, companyWide, citationConversationId])

/** Keeps open documents as the deployment has them, in every chat. */
export function followKnowledge({ readers, prefetched, giveUpPending, reopen }: FollowerPorts) {
  /** One for each scope: a newer reading makes the one before it worthless. */
  const readings = new Map<string, Latest>()
  /** The change of access up to which everything shown has been verified. */
  const verified = new WeakMap<ReadableStore<number>, number>()

  const readShown = (connection: Connection, shown: OpenDocument) => {
    const { document, companyWide, citationConversationId } = shown
    return readerContentOf(connection).readAgain(document, { companyWide, citationConversationId })
  }

  async function refresh(connection: Connection, shown: OpenDocument) {
    const { session, clock } = connection
    const key = scopeKeyOf(shown)
    const attempt = readings.get(key) ?? latest()
    readings.set(key, attempt)
    const signal = attempt(session.signal)
    try {
      const fresh = await readUntilAnswered(() => readShown(connection, shown), signal, clock)
      readers.patch((state) =>
        isOpen(state) && scopeKeyOf(state) === key ? { ...state, ...shownAs(fresh) } : state,
      )
    } catch (failure) {
      if (signal.aborted) return
      const message = 'Unable to refresh open Loomwell document after knowledge event.'
      console.warn(message, failure)
    } finally {
      if (!signal.aborted) readings.delete(key)
    }
  }

  function refreshAll(connection: Connection, isMeant: (state: DocumentReaderState) => boolean) {
    const shown = readers.all().filter(isOpen).filter(isMeant)
    const scopes = new Map(shown.map((state) => [scopeKeyOf(state), state]))
    for (const state of scopes.values()) void refresh(connection, state)
  }

  /** Somebody may be writing in a document: it stays, as long as it is theirs to see. */
  function verifyAccess(connection: Connection, accessCheck: number) {
    giveUpPending()
    prefetched.clear()
    const shown = readers.current()
    if (!isOpen(shown) || !hasEditor(shown.document)) return reopen()
    readers.closeAll({ ...shown, history: [], accessCheck })
    const { session, clock } = connection
    const update = (change: Partial<DocumentReaderState>) =>
      readers.patch((state) =>
        state.accessCheck === accessCheck ? { ...state, accessCheck: undefined, ...change } : state,
      )
    void checkDocumentAccess(connection, {
      path: shown.document.path,
      accessChange: accessCheck,
      signal: session.signal,
      read: () => readUntilAnswered(() => readShown(connection, shown), session.signal, clock),
      pathOf: ({ path }) => path,
      onAllowed: (fresh) => update(shownAs(fresh)),
      onDenied: (failure) =>
        update({ status: 'error', document: undefined, error: formatLoomwellError(failure) }),
    })
  }

  return {
    refresh(connection: Connection | null, path: string) {
      if (connection) refreshAll(connection, isOpenAt(path))
    },

    /** Returns a function that ends it. */
    follow(connection: Connection | null): () => void {
      if (!connection) return () => undefined
      const { events, session } = connection
      const accessChanges = events.accessChanges.countFor(session)
      const checkAccess = () => {
        const count = accessChanges.getState()
        const isNews = count > (verified.get(accessChanges) ?? count)
        verified.set(accessChanges, count)
        if (isNews) verifyAccess(connection, count)
      }
      checkAccess()
      const ends = [
        accessChanges.subscribe(checkAccess),
        events.onKnowledgeEvent(({ path, payload }) => {
          prefetched.drop(path)
          if (payload.origin !== CLIENT_ID) refreshAll(connection, isOpenIn(path))
        }),
        events.onKnowledgeGap(() => {
          prefetched.clear()
          refreshAll(connection, isOpen)
        }),
        events.onDocumentStored((stored) => {
          const { path } = stored
          prefetched.drop(path)
          readers.patch((state) =>
            isOpenAt(path)(state) && state.document
              ? { ...state, document: { ...state.document, ...stored } }
              : state,
          )
          // A reading that was under way may bring the text from before.
          const isReading = (state: DocumentReaderState) =>
            isOpenAt(path)(state) && readings.has(scopeKeyOf(state))
          refreshAll(connection, isReading)
        }),
      ]
      return () => ends.forEach((end) => end())
    },
  }
}
