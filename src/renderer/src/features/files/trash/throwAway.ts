import { parentPathFor } from '@shared/knowledge/treePaths'
import { toast } from '@renderer/kit/toasts/toastStore'
import { createTrashClient } from '@renderer/services/loomwell/knowledge/trashClient'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'
import type { SpacesTree } from '../tree/createSpacesTree'
import type { TreeTarget } from '../tree/treeTarget'

export interface RemovalPorts {
  connection: Connection
  tree: SpacesTree
  /** Whoever shows the item, or something in it, goes on with it at its new path. */
  onMoved(from: string, to: string): void
}

/** Moves an item to the trash, from where it can be called back for a moment. */
export async function moveToTrash(
  { connection: { transport, session }, tree, onMoved }: RemovalPorts,
  { path, name, companionPath }: TreeTarget,
) {
  const client = createTrashClient(transport)
  const access = tree.access()
  try {
    const { trashPath, trashEntryId } = await client.trashPath(path)
    if (access.aborted) return
    tree.forget(path)
    if (companionPath) tree.forget(companionPath)
    onMoved(path, trashPath)
    const changed = new Set([...tree.foldersShowing(trashPath), parentPathFor(path)])
    changed.forEach(tree.reload)

    async function undo() {
      try {
        const restored = await client.restoreTrashEntry(trashEntryId)
        if (access.aborted) return
        tree.forget(trashPath)
        onMoved(trashPath, restored)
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
    tree.forget(path)
    tree.reload(parentPathFor(path))
    toast.success(`Permanently deleted "${name}"`)
  } catch (failure) {
    if (!session.signal.aborted) toast.error(formatLoomwellError(failure))
  }
}
