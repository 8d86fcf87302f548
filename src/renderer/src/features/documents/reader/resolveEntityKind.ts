import {
  entityKind,
  fallbackKindFromPath,
  isHintSufficient,
  type ReaderEntityHint,
  type ReaderEntityKind,
} from '@shared/knowledge/entityKind'
import { uniquePaths } from '@shared/knowledge/references'
import type { KnowledgeClient } from '@renderer/services/loomwell/knowledge/knowledgeClient'

export interface EntityLookups extends Pick<KnowledgeClient, 'getKnowledgeTree'> {
  /** Fails where no document is. */
  readDocument(path: string, options: { companyWide: boolean }): Promise<unknown>
}

const parentOf = (path: string) => path.slice(0, Math.max(path.lastIndexOf('/'), 0))

/** Finds out how to show what a path names. Never fails: without an answer the path itself decides. */
export const resolveEntityKind = async (
  lookups: EntityLookups,
  path: string,
  hint: ReaderEntityHint = {},
  companyWide = false,
): Promise<ReaderEntityKind> =>
  isHintSufficient(hint)
    ? entityKind(hint.type, hint.contentType)
    : resolveKindFromTree(lookups, path, companyWide)

async function resolveKindFromTree(
  { getKnowledgeTree, readDocument }: EntityLookups,
  path: string,
  companyWide: boolean,
): Promise<ReaderEntityKind> {
  const parent = parentOf(path)
  const entries = await getKnowledgeTree(parent || path, { companyWide }).catch(() => null)
  const entry = parent ? entries?.find((each) => each.path === path) : undefined
  if (entry) return entityKind(entry.type, entry.content_type)
  if (!parent && entries?.length) return 'folder'

  const guess = fallbackKindFromPath(path)
  if (guess || parent || !entries) return guess ?? 'document'
  return readDocument(path, { companyWide }).then(
    () => 'document',
    () => 'folder',
  )
}

/**
 * The path of the document that one of the candidates names, for a window of its own; null when none is
 * known to be a document. Names of files are no proof here.
 */
export async function resolveAuthoritativeDocumentPath(
  { getKnowledgeTree }: Pick<EntityLookups, 'getKnowledgeTree'>,
  paths: readonly string[],
  hint: ReaderEntityHint = {},
): Promise<string | null> {
  const candidates = uniquePaths(paths)
  if (hint.type) return (hint.type === 'document' && candidates[0]) || null
  for (const path of candidates.filter(parentOf)) {
    const entries = await getKnowledgeTree(parentOf(path)).catch(() => [])
    if (entries.some((entry) => entry.path === path && entry.type === 'document')) return path
  }
  return null
}
