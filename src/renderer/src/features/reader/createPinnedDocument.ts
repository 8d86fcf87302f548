import { latest } from '@shared/async/latest'
import { createStore } from 'zustand/vanilla'
import type { PinnedApplication } from '@renderer/features/documents'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { CLIENT_ID } from '@renderer/services/loomwell/clientId'
import {
  createDocumentClient,
  type LoomwellDocument,
} from '@renderer/services/loomwell/knowledge/documentClient'
import { readUntilAnswered } from '@renderer/services/reading/readUntilAnswered'
import {
  failureMessage,
  isNotFound,
  LoomwellHttpError,
} from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'

interface PinnedDocumentState {
  /** Stays on screen while it is read again. */
  readonly document?: LoomwellDocument
  /** Why there is none. */
  readonly error?: string
}

export interface PinnedDocument {
  readonly store: ReadableStore<PinnedDocumentState>
  /** Reads it, and keeps it as the deployment has it until the returned function is called. */
  start(): () => void
  /** Somebody may have changed it. */
  refresh(): void
}

const isRefused = (failure: unknown) =>
  failure instanceof LoomwellHttpError && [401, 403].includes(failure.httpStatus)

/** The document of one pin. A pin knows it by its id, so that it is found again after a move. */
export function createPinnedDocument(
  { transport, session, clock, events }: Connection,
  { documentId, path }: Pick<PinnedApplication, 'documentId' | 'path'>,
  onFoundById: (documentId: string) => void,
): PinnedDocument {
  const { readDocument, readDocumentById } = createDocumentClient(transport)
  const store = createStore<PinnedDocumentState>()(() => ({}))
  const reads = latest()
  let isReading = false
  /** Whether it was read since the person's access last changed. */
  let isVerified = true

  async function find(): Promise<LoomwellDocument> {
    const { document } = store.getState()
    const id = document?.id || documentId
    try {
      if (id) return await readDocumentById(id)
    } catch (failure) {
      // After any other failure another document could take its place for good.
      if (!isNotFound(failure)) throw failure
    }
    const found = await readDocument(document?.path ?? path)
    if (found.id && found.id !== documentId) onFoundById(found.id)
    return found
  }

  async function read() {
    const signal = reads(session.signal)
    isReading = true
    try {
      store.setState({ document: await readUntilAnswered(find, signal, clock) }, true)
      isVerified = true
    } catch (failure) {
      if (signal.aborted) return
      // What people are working with stays, unless they may no longer see it.
      if (store.getState().document && isVerified && !isRefused(failure))
        return console.debug('[app-refresh] refetch failed', failure)
      const error = failureMessage(failure, 'Unable to load this pinned application.')
      store.setState({ error }, true)
    } finally {
      if (!signal.aborted) isReading = false
    }
  }

  const refresh = () => void read()

  return {
    store,
    refresh,
    start() {
      const isShown = (changed: string) => changed === (store.getState().document?.path ?? path)
      const ends = [
        events.onKnowledgeEvent((event) => {
          if (isShown(event.path) && event.payload.origin !== CLIENT_ID) refresh()
        }),
        events.onKnowledgeGap(refresh),
        events.accessChanges.countFor(session).subscribe(() => {
          isVerified = false
          refresh()
        }),
        events.onDocumentStored((stored) => {
          const { document } = store.getState()
          if (!document || !isShown(stored.path)) return
          store.setState({ document: { ...document, ...stored } })
          // What is under way may bring the text from before.
          if (isReading) refresh()
        }),
        reads.abort,
      ]
      refresh()
      return () => ends.forEach((end) => end())
    },
  }
}
