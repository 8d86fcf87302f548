import { loomwellPathRootOf } from './pathRoots'

/** Parts of the store that only the deployment itself and its agents use. */
const BLOCKED_ROOTS: readonly string[] = ['users', '.agents', 'raw', 'folders']

/** How often a path may be percent-encoded and still be read. */
const MAX_DECODINGS = 3

/** Whether a text begins with a scheme, as addresses and drives do. */
export const isUrlLike = (text: string): boolean => /^[a-z][a-z0-9+.-]*:/i.test(text)

const hasForeignCharacters = (path: string) => path.includes('\\') || path.includes('\0')

const areSegmentsPlain = (path: string) =>
  path.split('/').every((segment) => segment !== '' && segment !== '.' && segment !== '..')

/** Decodes a part of a path; what is not valid percent-encoding stays as written. */
export function decodePathSegment(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

/** All signs that lead out of a folder are among these. Any other percent sign may belong to a name. */
const ENCODED_ASCII = /%[0-7][0-9a-f]/gi

/** Whether a rule holds for a path however often it was encoded, so that no encoding hides a way out. */
function isSafeWhenDecoded(path: string, isSafe: (path: string) => boolean): boolean {
  let text = path
  for (let decoding = 0; decoding < MAX_DECODINGS; decoding += 1) {
    if (!isSafe(text)) return false
    const decoded = text.replace(ENCODED_ASCII, decodeURIComponent)
    if (decoded === text) return true
    text = decoded
  }
  return false
}

/** Whether a path, as written, names a node that people may open. */
export const hasSafeReaderSegments = (path: string): boolean =>
  !hasForeignCharacters(path) &&
  areSegmentsPlain(path) &&
  !BLOCKED_ROOTS.includes((loomwellPathRootOf(path) ?? '').toLowerCase())

/** For paths that are opened as they stand: from a route, a citation or a list. */
export const isSafeReaderPath = (path: string): boolean =>
  isSafeWhenDecoded(path, hasSafeReaderSegments)

/** For paths found through a link in a text. Such a link may lead anywhere beside its document. */
export const isSafeReferencePath = (path: string): boolean =>
  !hasForeignCharacters(path) && isSafeWhenDecoded(path, areSegmentsPlain)

/** Resolves dot segments and encodings; null when the path leads out of the store or names nothing. */
export function normalizeReferencePath(path: string): string | null {
  if (hasForeignCharacters(path)) return null
  const kept: string[] = []
  for (const segment of path.replace(/\/+$/, '').split('/').map(decodePathSegment)) {
    if (segment === '') return null
    if (segment === '..' && kept.pop() === undefined) return null
    if (segment !== '.' && segment !== '..') kept.push(segment)
  }
  return kept.join('/') || null
}
