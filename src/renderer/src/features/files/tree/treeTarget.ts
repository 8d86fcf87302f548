import type { ReaderEntityHint } from '@shared/knowledge/entityKind'
import type { TrashEntry } from '@renderer/services/loomwell/knowledge/trashClient'
import type { NodeRow } from './treeRows'

/** What a menu or dialog is about. It keeps the place where the item was when somebody chose it. */
export interface TreeTarget {
  readonly path: string
  readonly name: string
  readonly isFolder: boolean
  /** How to open it again elsewhere; absent for a folder. */
  readonly hint?: ReaderEntityHint
  /** The folder with the images of a document. */
  readonly companionPath?: string
}

const KINDS = ['directory', 'folder', 'document', 'file_asset'] as const

export function hintOf({ entry, isCompanyWide }: NodeRow): ReaderEntityHint {
  return {
    type: KINDS.find((kind) => kind === entry.type),
    contentType: entry.content_type,
    accessSource: isCompanyWide ? 'company_wide' : 'ordinary',
  }
}

export const targetOf = (row: NodeRow): TreeTarget => ({
  path: row.entry.path,
  name: row.entry.name || 'Untitled',
  isFolder: row.isFolder,
  hint: row.isFolder ? undefined : hintOf(row),
  companionPath: row.isFolder ? undefined : (row.expansionKey ?? undefined),
})

/** What lies over the tree: there is one at a time, and each knows what it is about. */
export type TreeOverlay =
  | {
      readonly kind: 'menu'
      readonly target: TreeTarget
      readonly isRoot: boolean
      readonly at: { x: number; y: number }
    }
  | { readonly kind: 'move' | 'copy' | 'trash' | 'purge' | 'classify'; readonly target: TreeTarget }
  | { readonly kind: 'recover'; readonly target: TreeTarget; readonly trashEntry: TrashEntry }
  | { readonly kind: 'createSpace' }
