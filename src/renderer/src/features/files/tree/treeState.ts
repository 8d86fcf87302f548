import type { KnowledgeTreeEntry } from '@renderer/services/loomwell/knowledge/knowledgeClient'
import type { KnowledgeFolder } from '@renderer/services/loomwell/knowledge/spaces'

/** What a window knows of one folder. */
export interface FolderListing {
  /** In the order of the tree. They stay while the folder is read again. */
  readonly entries: readonly KnowledgeTreeEntry[]
  readonly loading: boolean
  /** The deployment has answered, or could not. */
  readonly loaded: boolean
  readonly error: boolean
}

export type FolderListings = ReadonlyMap<string, FolderListing>

export interface SpacesTreeState {
  readonly spaces: readonly KnowledgeFolder[]
  /** "unavailable" while the deployment is away and no list was read yet. */
  readonly spacesStatus: 'loading' | 'known' | 'unavailable'
  /** Open folders, and documents that show their images. */
  readonly expandedPaths: ReadonlySet<string>
  readonly listings: FolderListings
}

/** Names as people look for them: without regard to letter case and accents. */
const names = new Intl.Collator(undefined, { sensitivity: 'base' })

export const sortKnowledgeFolders = (spaces: readonly KnowledgeFolder[]): KnowledgeFolder[] =>
  spaces.toSorted(
    (one, other) => names.compare(one.name, other.name) || one.code.localeCompare(other.code),
  )
