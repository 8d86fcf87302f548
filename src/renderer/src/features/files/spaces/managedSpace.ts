import { createStore } from 'zustand/vanilla'
import type { KnowledgeFolder } from '@renderer/services/loomwell/knowledge/spaces'
import type { SpacesTree } from '../tree/createSpacesTree'

/**
 * The Space whose members are on screen. The rows of the tree come and go with every change of access, so
 * the dialog does not belong to one of them.
 */
export const managedSpace = createStore<{ tree: SpacesTree; space: KnowledgeFolder } | null>()(
  () => null,
)

export const closeManagedSpace = () => managedSpace.setState(null, true)
