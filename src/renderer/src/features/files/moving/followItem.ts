import { companionAssetsPath } from '@shared/knowledge/treePaths'
import { noteMove } from '@renderer/services/loomwell/knowledge/nodeChanges'
import type { SpacesTree } from '../tree/createSpacesTree'
import type { TreeTarget } from '../tree/treeTarget'

export interface FollowPorts {
  tree: SpacesTree
  /** Whoever shows the item, or something in it, goes on with it at its new path. */
  onMoved(from: string, to: string): void
}

/** Everything in the window goes on with an item at its new path, and with the images that belong to it. */
export function followItem(
  { tree, onMoved }: FollowPorts,
  { path, companionPath }: Pick<TreeTarget, 'path' | 'companionPath'>,
  newPath: string,
) {
  function follow(from: string, to: string) {
    tree.forget(from)
    noteMove(from, to)
    onMoved(from, to)
  }
  follow(path, newPath)
  if (companionPath) follow(companionPath, companionAssetsPath(newPath))
}
