import {
  entityKind,
  fallbackKindFromPath,
  isHintSufficient,
  type ReaderEntityHint,
  type ReaderEntityKind,
} from '@shared/knowledge/entityKind'
import { uniquePaths } from '@shared/knowledge/references'
import type {
  KnowledgeClient,
  KnowledgeTreeEntry,
} from '@renderer/services/loomwell/knowledge/knowledgeClient'
import { isNotFound } from '@renderer/services/loomwell/transport'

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

/** What the entries of its folder say of a path; a Space is known by its own. */
function knownKind(path: string, entries: readonly KnowledgeTreeEntry[]): ReaderEntityKind | null {
  if (!parentOf(path)) return entries.length > 0 ? 'folder' : null
  const entry = entries.find((each) => each.path === path)
  return entry ? entityKind(entry.type, entry.content_type) : null
}

type Folders = Pick<EntityLookups, 'getKnowledgeTree'>

/**
 * The folder that holds what a path names, or the Space itself. Null when it cannot be read: the next path
 * could then lead to something else.
 */
const listingFor = ({ getKnowledgeTree }: Folders, path: string, companyWide = false) =>
  getKnowledgeTree(parentOf(path) || path, { companyWide }).catch((failure: unknown) =>
    isNotFound(failure) ? [] : null,
  )

export interface FoundNode {
  paths: readonly [string]
  kind: ReaderEntityKind
}

/** The first of the paths at which there is anything; null when there is nothing at any. */
export async function findNode(
  folders: Folders,
  paths: readonly string[],
  companyWide = false,
): Promise<FoundNode | null> {
  for (const path of paths) {
    const entries = await listingFor(folders, path, companyWide)
    if (!entries) return null
    const kind = knownKind(path, entries)
    if (kind) return { paths: [path], kind }
  }
  return null
}

async function resolveKindFromTree(
  { getKnowledgeTree, readDocument }: EntityLookups,
  path: string,
  companyWide: boolean,
): Promise<ReaderEntityKind> {
  const parent = parentOf(path)
  const entries = await getKnowledgeTree(parent || path, { companyWide }).catch(() => null)
  const known = knownKind(path, entries ?? [])
  if (known) return known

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
  folders: Folders,
  paths: readonly string[],
  hint: ReaderEntityHint = {},
): Promise<string | null> {
  const candidates = uniquePaths(paths)
  if (hint.type) return (hint.type === 'document' && candidates[0]) || null
  for (const path of candidates.filter(parentOf)) {
    const entries = await listingFor(folders, path)
    if (!entries) return null
    if (entries.some((entry) => entry.path === path && entry.type === 'document')) return path
  }
  return null
}
