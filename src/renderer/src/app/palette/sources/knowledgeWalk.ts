import { createPool } from '@shared/async/pool'
import { textOf } from '@shared/json/records'
import { isFolderType } from '@shared/knowledge/entityKind'
import { isTrashPath, LOOMWELL_PATH_ROOTS, WORKSPACE_ROOT } from '@shared/knowledge/pathRoots'
import {
  createKnowledgeClient,
  type KnowledgeTreeEntry,
} from '@renderer/services/loomwell/knowledge/knowledgeClient'
import { createSpacesClient } from '@renderer/services/loomwell/knowledge/spaces'
import { isNotFound, type LoomwellTransport } from '@renderer/services/loomwell/transport'

const MAX_INDEXED_DIRECTORIES = 500
const FILE_INDEX_FETCH_CONCURRENCY = 8

export interface IndexedFile {
  path: string
  name: string
  type: string
  contentType: string | null
  updatedAt?: string
  /** "company_wide" where only the access of the whole company shows it. */
  accessSource?: string
}

/**
 * - "limited": there are more folders than are read
 * - "partial": some folders could not be read
 * - "unavailable": none could
 */
export type WalkOutcome = 'complete' | 'limited' | 'partial' | 'unavailable'

const isFolder = ({ type }: KnowledgeTreeEntry) => isFolderType(type)

const toFile = (entry: KnowledgeTreeEntry): IndexedFile => ({
  path: entry.path,
  name: entry.name,
  type: entry.type,
  contentType: entry.content_type ?? null,
  updatedAt: textOf(entry.updated_at),
  accessSource: entry.accessSource ?? undefined,
})

/** Reads the knowledge store folder by folder, those at the top first, and reports every file. */
export async function walkKnowledge(
  transport: LoomwellTransport,
  companyWide: boolean,
  signal: AbortSignal,
  onFile: (file: IndexedFile) => void,
): Promise<WalkOutcome> {
  const { getKnowledgeTree } = createKnowledgeClient(transport)
  const inTurn = createPool(FILE_INDEX_FETCH_CONCURRENCY)
  const folders = new Set<string>()
  let listed = 0
  let failed = 0
  let isLimited = false

  const spaces = await createSpacesClient(transport)
    .getKnowledgeFolders(companyWide)
    .catch(() => null)
  if (!spaces) failed += 1
  const mayLackSharedRoot = spaces?.every(({ path }) => path !== WORKSPACE_ROOT) ?? false

  async function list(path: string): Promise<KnowledgeTreeEntry[]> {
    signal.throwIfAborted()
    try {
      const entries = await getKnowledgeTree(path, { companyWide })
      listed += 1
      return entries
    } catch (error) {
      if (path === WORKSPACE_ROOT && mayLackSharedRoot && isNotFound(error)) listed += 1
      else failed += 1
      return []
    }
  }

  async function visit(path: string): Promise<void> {
    if (isTrashPath(path) || folders.has(path)) return
    if (folders.size === MAX_INDEXED_DIRECTORIES) {
      isLimited = true
      return
    }
    folders.add(path)
    const entries = await inTurn(() => list(path))
    signal.throwIfAborted()
    const kept = entries.filter((entry) => !isTrashPath(entry.path))
    for (const entry of kept) if (!isFolder(entry)) onFile(toFile(entry))
    await Promise.all(kept.filter(isFolder).map((folder) => visit(folder.path)))
  }

  await Promise.all([...LOOMWELL_PATH_ROOTS, ...(spaces ?? []).map(({ path }) => path)].map(visit))
  if (failed > 0) return listed > 0 ? 'partial' : 'unavailable'
  return isLimited ? 'limited' : 'complete'
}
