import { LoomwellProtocolError } from './errors'

const refuse = (message: string) => new LoomwellProtocolError('invalid_path', message)
const isDotSegment = (segment: string) => segment === '.' || segment === '..'

/** The canonical form of a knowledge path: relative, without blank or dot segments. */
export function normalizeRelativePath(path: string): string {
  const trimmed = path.trim()
  if (trimmed.startsWith('/')) throw refuse('Absolute paths are not allowed')
  const segments = trimmed
    .split('/')
    .map((segment) => segment.trim())
    .filter(Boolean)
  if (segments.some(isDotSegment)) throw refuse('Dot path segments are not allowed')
  return segments.join('/')
}

/** Percent-encodes everything but letters, digits and `-._~`. */
export const encodeSegment = (segment: string): string =>
  encodeURIComponent(segment).replace(
    /[!'()*]/g,
    (mark) => `%${mark.charCodeAt(0).toString(16).toUpperCase()}`,
  )

/** Encodes each segment of a path that is already known to be sound. */
export const encodePath = (path: string): string =>
  path.trim().replace(/^\/+/, '').split('/').map(encodeSegment).join('/')

export const encodedRelativePath = (path: string): string => encodePath(normalizeRelativePath(path))

/**
 * An identifier as one path segment. An empty or dot segment would change the address, so that a
 * request meant for one record would reach another endpoint.
 */
export function encodeIdentifier(
  id: unknown,
  encode: (segment: string) => string = encodeSegment,
): string {
  const segment = typeof id === 'number' ? String(id) : id
  if (typeof segment !== 'string' || !segment) throw refuse('Empty path segments are not allowed')
  if (isDotSegment(segment)) throw refuse('Dot path segments are not allowed')
  return encode(segment)
}

export const knowledgeAssetContentPath = (path: string, query: string): string =>
  `/knowledge/file-assets/${encodedRelativePath(path)}/content${query}`

export const knowledgeAssetByIdPath = (assetId: unknown, query: string): string =>
  `/knowledge/file-assets/by-id/${encodeIdentifier(assetId)}/content${query}`
