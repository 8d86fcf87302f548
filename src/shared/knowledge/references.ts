import { isRfc4122Uuid } from '../ids/uuid'
import {
  decodePathSegment,
  hasSafeReaderSegments,
  isSafeReferencePath,
  isUrlLike,
  normalizeReferencePath,
} from './safePaths'
import { normalizeWikiLinkTarget } from './wikiLinks'

/** Where a link inside a document or an answer may lead. */
export interface LoomwellReference {
  path: string
  /** As written, with the heading that it names. */
  target: string
  /** What to look up, the likeliest first; begins with `path`. */
  lookupPaths: string[]
}

const isPathLike = (text: string) => text !== '' && !isUrlLike(text) && !isRfc4122Uuid(text)

export const uniquePaths = (paths: readonly (string | null | undefined)[]): string[] =>
  Array.from(new Set(paths.flatMap((path) => path || [])))

/** Resolves a path that is written relative to a document. */
export function resolveRelativePath(path: string, basePath: string | undefined): string | null {
  if (!basePath || path.startsWith('/') || !isPathLike(path)) return null
  const folder = basePath.split('/').filter(Boolean).slice(0, -1)
  return normalizeReferencePath([...folder, path].join('/'))
}

/** Agents write paths of a project in the workspace also from the project's own top. */
export const loomwellDocumentLookupPaths = (path: string): string[] =>
  uniquePaths([path, /^workspace\/[^/]+\/(.+)$/s.exec(path)?.[1]])

function loomwellReferenceLookupPaths(path: string, basePath?: string): string[] {
  if (path.startsWith('/')) {
    const rooted = path.slice(1)
    return hasSafeReaderSegments(rooted) ? loomwellDocumentLookupPaths(rooted) : []
  }
  const candidates = [resolveRelativePath(path, basePath), normalizeReferencePath(path)]
  return uniquePaths(uniquePaths(candidates).flatMap(loomwellDocumentLookupPaths))
}

/** Reads the target of a link; null when it names no node of the knowledge store. */
export function parseLoomwellReferenceTarget(
  written: string,
  basePath?: string,
): LoomwellReference | null {
  const target = normalizeWikiLinkTarget(written)
  const linkedPath = target.replace(/#.*/s, '').trim()
  const isOwnHeading = target.startsWith('#')
  const path = isOwnHeading ? (basePath ?? '').trim() : linkedPath
  if (!isPathLike(path)) return null

  const candidates = loomwellReferenceLookupPaths(path, isOwnHeading ? undefined : basePath)
  const lookupPaths = candidates.filter(isSafeReferencePath)
  const [first] = lookupPaths
  return first === undefined
    ? null
    : { path: first, target: decodePathSegment(target), lookupPaths }
}
