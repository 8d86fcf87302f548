import { parentPathFor } from '@shared/knowledge/treePaths'
import { toast } from '@renderer/kit/toasts/toastStore'
import type { Connection } from '@renderer/services/session/connection'
import type { SpacesTree } from '../tree/createSpacesTree'
import type { TreeTarget } from '../tree/treeTarget'
import type { RelocationResult } from './MoveToFolderModal'

interface RelocationPorts {
  connection: Connection
  tree: SpacesTree
  /** Whoever shows the item, or something in it, opens it at its new path. */
  onMoved(from: string, to: string): void
}

/** Brings the tree and the page up to date with what the deployment has moved or copied. */
export function finishRelocation(
  { connection, tree, onMoved }: RelocationPorts,
  target: TreeTarget,
  { sourcePath, destinationPath, mode }: RelocationResult,
  message = `${mode === 'move' ? 'Moved' : 'Copied'} to "${destinationPath}"`,
) {
  // The window shows another person or deployment by now.
  if (connection.session.signal.aborted) return
  if (mode === 'move') {
    tree.forget(sourcePath)
    if (target.companionPath) tree.forget(target.companionPath)
    onMoved(sourcePath, destinationPath)
    tree.reload(parentPathFor(sourcePath))
  }
  tree.reload(parentPathFor(destinationPath))
  toast.success(message)
}
