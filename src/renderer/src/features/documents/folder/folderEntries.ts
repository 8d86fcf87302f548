import { folderTitleFromPath, isFolderType } from '@shared/knowledge/entityKind'
import type { KnowledgeTreeEntry } from '@renderer/services/loomwell/knowledge/knowledgeClient'

export interface Crumb {
  label: string
  path: string
}

const segmentsOf = (path: string) => path.split('/').filter(Boolean)

/** The way from the folder that was opened down to the one on screen. */
export function folderBreadcrumb(rootPath: string, currentPath: string): Crumb[] {
  const segments = segmentsOf(currentPath)
  const depth = segmentsOf(rootPath).length
  return [
    { label: folderTitleFromPath(rootPath), path: rootPath },
    ...segments.slice(depth).map((label, index) => ({
      label,
      path: segments.slice(0, depth + index + 1).join('/'),
    })),
  ]
}

/** Folders first; otherwise the deployment's own order. */
export const sortFolderEntries = (entries: readonly KnowledgeTreeEntry[]): KnowledgeTreeEntry[] => {
  const isFolder = ({ type }: KnowledgeTreeEntry) => isFolderType(type)
  return [...entries.filter(isFolder), ...entries.filter((entry) => !isFolder(entry))]
}
