import type { ComponentType } from 'react'
import type { KnowledgeFolder } from '@renderer/services/loomwell/knowledge/spaces'
import type { SpacesTree } from './createSpacesTree'
import type { TreeTarget } from './treeTarget'

/** A dialog for one folder. It closes itself, and reads nothing again: the tree does that once it is done. */
export interface FolderDialogProps {
  target: TreeTarget
  onDone(): void
  onClose(): void
}

/** What other subjects bring to the tree. Each entry or button shows once there is something behind it. */
export interface TreeAdditions {
  /** Behind "Classify folder…". */
  ClassifyFolderDialog?: ComponentType<FolderDialogProps>
  /** Behind "Create Space". */
  CreateSpaceDialog?: ComponentType<{ tree: SpacesTree; onClose(): void }>
  /** At the end of the row of a Space that the person manages. */
  SpaceTools?: ComponentType<{ space: KnowledgeFolder; tree: SpacesTree }>
}
