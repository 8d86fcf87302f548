/*
 * Moves items to the trash and purges folders from it, and brings the tree in line once the
 * deployment has answered. A move follows the item to its trash path, reloads the folders
 * concerned and offers an undo that takes the same way back. Failures become toasts unless the
 * session's signal is aborted.
 */
import { companionAssetsPath, parentPathFor } from '@shared/knowledge/treePaths'
import { toast } from '@renderer/kit/toasts/toastStore'
import { createTrashClient } from '@renderer/services/loomwell/knowledge/trashClient'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'
import { followItem, type FollowPorts } from '../moving/followItem'
import type { TreeTarget } from '../tree/treeTarget'

interface RemovalPorts extends FollowPorts {
  connection: Connection
}

/** Moves an item to the trash, from where it can be called back for a moment. */
export async function moveToTrash(
  { connection: { transport, session }, ...ports }: RemovalPorts,
  { path, name, companionPath }: TreeTarget,
) {
  const { tree } = ports
  const client = createTrashClient(transport)
  const access = tree.access()
  try {
    const { trashPath, trashEntryId } = await client.trashPath(path)
    // The access was taken before the request. If it has been aborted since, the tree stays
    // untouched and no undo is offered.
    if (access.aborted) return
    followItem(ports, { path, companionPath }, trashPath)
    // A Set, so that a folder found on both sides is reloaded once. Undo reloads the same folders.
    const changed = new Set([...tree.foldersShowing(trashPath), parentPathFor(path)])
    changed.forEach(tree.reload)

    async function undo() {
      try {
        const restored = await client.restoreTrashEntry(trashEntryId)
        if (access.aborted) return
        // The item now starts from the trash, so its companion path is built from trashPath; an
        // item that had none still has none.
        const trashed = {
          path: trashPath,
          companionPath: companionPath && companionAssetsPath(trashPath),
        }
        followItem(ports, trashed, restored)
        changed.forEach(tree.reload)
      } catch (failure) {
        if (!session.signal.aborted) toast.error(formatLoomwellError(failure))
      }
    }
    toast.success(`Moved "${name}" to trash`, {
      action: { label: 'Undo', onClick: () => void undo() },
    })
  } catch (failure) {
    if (!session.signal.aborted) toast.error(formatLoomwellError(failure))
  }
}

/** Deletes a folder in the trash for good. */
export async function deletePermanently(
  { connection: { transport, session }, tree }: RemovalPorts,
  { path, name }: TreeTarget,
) {
  try {
    await createTrashClient(transport).purgeTrashFolder(path)
    if (session.signal.aborted) return
    // Reached only after the purge has succeeded, so a failed one leaves the tree as it was.
    tree.forget(path)
    tree.reload(parentPathFor(path))
    toast.success(`Permanently deleted "${name}"`)
  } catch (failure) {
    if (!session.signal.aborted) toast.error(formatLoomwellError(failure))
  }
}
