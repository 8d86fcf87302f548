import { anything, flag, having, listOf, nullable, text, type Checked } from '@shared/json/checks'
import { encodeIdentifier, uriQuery } from '@shared/loomwellProtocol'
import { admit } from '../invalidAnswer'
import { readContextArgs, type ReadContext } from '../readContext'
import { commandsOf } from '../requestCommand'
import type { LoomwellTransport } from '../transport'
import {
  isStoredVersion,
  normalizeDocumentVersion,
  normalizeHistoryEvent,
  type DocumentVersion,
  type HistoryEvent,
} from './versionRecords'

/** What the person saw when they chose to restore; the deployment refuses when it is no longer so. */
interface RestoreExpectations {
  expectedDocumentId?: string
  expectedRevision?: string
}

const isRestored = having({ content: text, revision: text })
const isTrashed = having({ trashPath: text }, { trashEntryId: nullable(text) })
const isTrashEntry = having({
  trashEntryId: text,
  originalPath: text,
  trashedAt: text,
  /** When it is deleted for good. */
  purgeAfter: text,
  destinationOccupied: flag,
})

type RestoredDocument = Checked<typeof isRestored>
type TrashedItem = Checked<typeof isTrashed>
type TrashEntry = Checked<typeof isTrashEntry>

/** What documents were, and what has been thrown away. */
export interface HistoryClient {
  /** Oldest first. */
  fetchDocumentHistory(path: string, context?: ReadContext): Promise<HistoryEvent[]>
  fetchDocumentVersion(path: string, seq: number, context?: ReadContext): Promise<DocumentVersion>
  restoreDocumentVersion(
    path: string,
    seq: number,
    expectations?: RestoreExpectations,
  ): Promise<RestoredDocument>

  trashPath(path: string): Promise<TrashedItem>
  /** Fails unless the person may put the item back themselves. */
  lookupTrashEntry(path: string): Promise<TrashEntry>
  /**
   * Fails with HTTP status 409 when something else is at its old place, with 403 when the person may no
   * longer write there, with 404 when it is restored or deleted already.
   */
  restoreTrashEntry(trashEntryId: string): Promise<{ originalPath: string }>
  /** Deletes a folder in the trash for good. */
  purgeTrashFolder(path: string): Promise<void>
}

const hasEvents = having({}, { events: nullable(listOf(anything)) })
const hasOriginalPath = having({ original_path: text })

export function createHistoryClient({
  runCommand,
  fetchLoomwellJson,
}: Pick<LoomwellTransport, 'runCommand' | 'fetchLoomwellJson'>): HistoryClient {
  const ask = commandsOf(runCommand, 'loomwell_knowledge_document_')
  const post = (path: string, jsonBody?: object) =>
    fetchLoomwellJson(path, { method: 'POST', jsonBody })

  return {
    async fetchDocumentHistory(path, context) {
      const answer = await ask('history_get', { path, ...readContextArgs(context) })
      const { events } = admit(answer, hasEvents)
      return (events ?? []).flatMap((event) => normalizeHistoryEvent(event) ?? [])
    },
    async fetchDocumentVersion(path, seq, context) {
      const answer = await ask('version_get', { path, seq, ...readContextArgs(context) })
      return normalizeDocumentVersion(admit(answer, isStoredVersion))
    },
    restoreDocumentVersion: async (path, seq, expectations) =>
      admit(await ask('version_restore', { path, seq, ...expectations }), isRestored),

    trashPath: async (path) => admit(await post('/knowledge/paths/trash', { path }), isTrashed),
    lookupTrashEntry: async (path) =>
      admit(await fetchLoomwellJson(`/knowledge/trash/entry${uriQuery({ path })}`), isTrashEntry),
    async restoreTrashEntry(trashEntryId) {
      const id = encodeIdentifier(trashEntryId, encodeURIComponent)
      const answer = await post(`/knowledge/trash/${id}/restore`)
      return { originalPath: admit(answer, hasOriginalPath).original_path }
    },
    async purgeTrashFolder(path) {
      await post('/knowledge/paths/trash-folder/purge', { path })
    },
  }
}
