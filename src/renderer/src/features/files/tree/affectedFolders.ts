import {
  isSameOrDescendantPath,
  normalizeTreePath,
  parentPathFor,
} from '@shared/knowledge/treePaths'
import type { KnowledgeEvent } from '@renderer/services/loomwell/workspaceEvents'
import type { FolderListings } from './treeState'

type Change = Pick<KnowledgeEvent, 'path'> & Partial<Pick<KnowledgeEvent, 'parent_path'>>

interface Candidate {
  path: string
  parent: string | null
}

/** Deployments may name a path as they store it, below this folder. */
const STORAGE_PREFIX = 'folders/'

/** The path as the tree shows it; null unless a known folder holds it. */
function withoutStoragePrefix(path: string, folders: readonly string[]): string | null {
  if (!path.startsWith(STORAGE_PREFIX)) return null
  const shown = path.slice(STORAGE_PREFIX.length)
  return folders.some((folder) => isSameOrDescendantPath(shown, folder)) ? shown : null
}

function eventPathCandidates(change: Change, folders: readonly string[]): Candidate[] {
  const path = normalizeTreePath(change.path)
  const parent = change.parent_path
    ? normalizeTreePath(change.parent_path)
    : (parentPathFor(path) ?? '')
  const shown = withoutStoragePrefix(path, folders)
  if (shown === null) return [{ path, parent }]
  const shownParent = withoutStoragePrefix(parent, folders) ?? parentPathFor(shown)
  return [
    { path, parent },
    { path: shown, parent: shownParent },
  ]
}

const nearestAncestor = (path: string | null, folders: readonly string[]) =>
  folders
    .filter((folder) => path !== null && path !== folder && isSameOrDescendantPath(path, folder))
    .reduce<string | null>((best, each) => (each.length > (best?.length ?? 0) ? each : best), null)

/**
 * The known folders that show a change: the changed folder and the one that holds it, else the deepest
 * above. A folder that is being read for the first time counts: its answer may be from before the change.
 */
export function foldersAffectedBy(listings: FolderListings, change: Change): string[] {
  const keys = Array.from(listings.keys()).filter((key) => {
    const listing = listings.get(key)
    return listing?.loaded || listing?.loading
  })
  const folders = keys.map(normalizeTreePath)
  const affected = eventPathCandidates(change, folders).flatMap(({ path, parent }) => {
    const direct = folders.filter((folder) => folder === parent || folder === path)
    return direct.length > 0 ? direct : (nearestAncestor(parent, folders) ?? [])
  })
  const isAffected = new Set(affected)
  return keys.filter((key) => isAffected.has(normalizeTreePath(key)))
}
