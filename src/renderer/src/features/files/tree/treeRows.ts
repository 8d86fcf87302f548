import { isFolderType } from '@shared/knowledge/entityKind'
import {
  formatLoomwellPathForDisplay,
  PRIVATE_ROOT,
  SKILLS_ROOT,
} from '@shared/knowledge/pathRoots'
import { companionAssetsPath } from '@shared/knowledge/treePaths'
import type { KnowledgeTreeEntry } from '@renderer/services/loomwell/knowledge/knowledgeClient'
import type { KnowledgeFolder } from '@renderer/services/loomwell/knowledge/spaces'
import type { SpacesTreeState } from './treeState'

/** A Space, a folder, a document or a file. */
export interface NodeRow {
  readonly kind: 'node'
  readonly key: string
  readonly depth: number
  readonly entry: KnowledgeTreeEntry
  readonly label: string
  readonly isFolder: boolean
  readonly isTrash: boolean
  /** What opening the row shows: a folder, or the images of a document; null for everything else. */
  readonly expansionKey: string | null
  readonly isOpen: boolean
  /** Only the search of the whole company shows it. */
  readonly isCompanyWide: boolean
  /** Whether a secondary click offers anything. */
  readonly hasMenu: boolean
  readonly space?: KnowledgeFolder
}

interface NoteRow {
  readonly kind: 'note'
  readonly key: string
  readonly depth: number
  readonly text: string
  /** Something could not be read. */
  readonly isFailure?: boolean
}

export type TreeRow =
  | NodeRow
  | { readonly kind: 'divider'; readonly key: string }
  | { readonly kind: 'newFolder'; readonly key: string; readonly depth: number }
  | NoteRow

type RowContent = Pick<SpacesTreeState, 'spaces' | 'spacesStatus' | 'expandedPaths' | 'listings'>

/** What a row hands down to those beneath it. */
interface Inherited {
  depth: number
  isCompanyWide: boolean
  hasMenu: boolean
}

/** The areas that everybody has, whatever Spaces there are. */
export const FILE_AREAS: readonly { label: string; path: string }[] = [
  { label: formatLoomwellPathForDisplay(PRIVATE_ROOT), path: PRIVATE_ROOT },
  { label: 'Skills', path: SKILLS_ROOT },
]

const entryOfSpace = ({ name, code, audience, accessSource }: KnowledgeFolder) => ({
  name,
  path: code,
  type: 'folder',
  private: audience === 'members',
  accessSource,
})

/** The whole tree as a list, from top to bottom. A draft of a new folder stands first in its folder. */
export function treeRows(content: RowContent, newFolderIn: string | null): TreeRow[] {
  const { spaces, spacesStatus, expandedPaths, listings } = content
  const rows: TreeRow[] = []

  function addNode(entry: KnowledgeTreeEntry, above: Inherited, space?: KnowledgeFolder) {
    const { depth } = above
    const isFolder = isFolderType(entry.type)
    const isTrash = entry.name === '.trash'
    const isIllustrated = entry.type === 'document' && entry.has_linked_images === true
    const imagesPath = isIllustrated ? companionAssetsPath(entry.path) : null
    const expansionKey = isFolder ? entry.path : imagesPath
    const isOpen = expansionKey !== null && expandedPaths.has(expansionKey)
    const isCompanyWide = above.isCompanyWide || entry.accessSource === 'company_wide'
    rows.push({
      kind: 'node',
      key: entry.path,
      depth,
      entry,
      label: isTrash ? 'Trash' : entry.name || 'Untitled',
      isFolder,
      isTrash,
      expansionKey,
      isOpen,
      isCompanyWide,
      hasMenu: above.hasMenu && !isCompanyWide && !isTrash,
      space,
    })
    // Images belong to their document: nobody moves them by themselves.
    const hasMenu = above.hasMenu && !isIllustrated
    if (isOpen) addChildren(expansionKey, { depth: depth + 1, isCompanyWide, hasMenu })
  }

  function addChildren(path: string, inherited: Inherited) {
    const { depth } = inherited
    const { entries = [], loading, loaded, error } = listings.get(path) ?? {}
    const hasDraft = newFolderIn === path
    const note = (text: string, isFailure = false) =>
      rows.push({ kind: 'note', key: `${path}/ ${text}`, depth, text, isFailure })
    if (hasDraft) rows.push({ kind: 'newFolder', key: `${path}/ new`, depth })
    if (loading && !loaded && entries.length === 0) note('Loading')
    if (error) return void note('Unavailable', true)
    for (const entry of entries) addNode(entry, inherited)
    if (!hasDraft && !loading && entries.length === 0) note('Empty')
  }

  const top = { depth: 0, isCompanyWide: false, hasMenu: true }
  for (const space of spaces) addNode(entryOfSpace(space), top, space)
  if (spacesStatus === 'unavailable') {
    rows.push({ kind: 'note', key: ' spaces', depth: 0, text: 'Unavailable', isFailure: true })
  }
  if (rows.length > 0) rows.push({ kind: 'divider', key: ' divider' })
  for (const { label, path } of FILE_AREAS) addNode({ name: label, path, type: 'folder' }, top)
  return rows
}

export const isNodeRow = (row: TreeRow | undefined): row is NodeRow => row?.kind === 'node'
