import { flag, having, text, type Checked } from '@shared/json/checks'
import { admit } from '../invalidAnswer'
import type { LoomwellTransport } from '../transport'

const isTrashed = having({ trashPath: text, trashEntryId: text })
const isTrashEntry = having({
  trashEntryId: text,
  originalPath: text,
  trashedAt: text,
  purgeAfter: text,
  /** Something else stands there by now. */
  destinationOccupied: flag,
})
const isRestored = having({ original_path: text })

/** Where an item lies in the trash, and what brings it back. */
type TrashPathResult = Checked<typeof isTrashed>
/** What the deployment remembers of an item that the person threw away. */
export type TrashEntry = Checked<typeof isTrashEntry>

export interface TrashClient {
  trashPath(path: string): Promise<TrashPathResult>
  /** Fails for what somebody else threw away, and for what lies deeper in a trashed folder. */
  lookupTrashEntry(path: string): Promise<TrashEntry>
  /** Returns where the item is again. */
  restoreTrashEntry(trashEntryId: string): Promise<string>
  /** Deletes a trashed folder for good. */
  purgeTrashFolder(path: string): Promise<void>
}

export function createTrashClient({
  fetchLoomwellJson,
}: Pick<LoomwellTransport, 'fetchLoomwellJson'>): TrashClient {
  const post = (path: string, jsonBody?: object) =>
    fetchLoomwellJson(path, { method: 'POST', jsonBody })
  return {
    trashPath: async (path) => admit(await post('/knowledge/paths/trash', { path }), isTrashed),
    lookupTrashEntry: async (path) =>
      admit(
        await fetchLoomwellJson(`/knowledge/trash/entry?path=${encodeURIComponent(path)}`),
        isTrashEntry,
      ),
    restoreTrashEntry: async (id) =>
      admit(await post(`/knowledge/trash/${encodeURIComponent(id)}/restore`), isRestored)
        .original_path,
    async purgeTrashFolder(path) {
      await post('/knowledge/paths/trash-folder/purge', { path })
    },
  }
}
