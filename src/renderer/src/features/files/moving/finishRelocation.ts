import { parentPathFor } from '@shared/knowledge/treePaths'
import { toast } from '@renderer/kit/toasts/toastStore'
import type { Connection } from '@renderer/services/session/connection'
import type { TreeTarget } from '../tree/treeTarget'
import { followItem, type FollowPorts } from './followItem'
import type { RelocationResult } from './MoveToFolderModal'

interface RelocationPorts extends FollowPorts {
  connection: Connection
}

/** Brings the tree and the page up to date with what the deployment has moved or copied. */
export function finishRelocation(
  { connection, ...ports }: RelocationPorts,
  { companionPath }: TreeTarget,
  { sourcePath, destinationPath, mode }: RelocationResult,
  message = `${mode === 'move' ? 'Moved' : 'Copied'} to "${destinationPath}"`,
) {
  // The window shows another person or deployment by now.
  if (connection.session.signal.aborted) return
  const { tree } = ports
  if (mode === 'move') {
    followItem(ports, { path: sourcePath, companionPath }, destinationPath)
    tree.reload(parentPathFor(sourcePath))
  }
  tree.reload(parentPathFor(destinationPath))
  toast.success(message)
}
