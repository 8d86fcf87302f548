import { lastSegment } from '../text/pathSegments'
import {
  IMAGE_EXTENSIONS,
  OTHER_ASSET_EXTENSIONS,
  TEXT_DOCUMENT_EXTENSIONS,
} from './fileExtensions'

/** How a node of the knowledge store is shown. */
export type ReaderEntityKind = 'document' | 'folder' | 'image' | 'pdf' | 'other'

/** What a caller knows of a path already. */
export interface ReaderEntityHint {
  type?: 'directory' | 'folder' | 'document' | 'file_asset'
  contentType?: string | null
  accessSource?: 'ordinary' | 'company_wide'
}

/** In lower case; empty for a name without a dot or with only a leading one. */
export function pathExtension(path: string): string {
  const name = lastSegment(path) ?? ''
  const dot = name.lastIndexOf('.')
  return dot > 0 ? name.slice(dot + 1).toLowerCase() : ''
}

export const folderTitleFromPath = (path: string): string => lastSegment(path) ?? path

export function assetKindFromContentType(
  contentType: string | null | undefined,
): 'image' | 'pdf' | 'other' | null {
  if (!contentType) return null
  if (contentType.startsWith('image/')) return 'image'
  return contentType === 'application/pdf' ? 'pdf' : 'other'
}

export const isFolderType = (type: string | undefined): boolean =>
  type === 'directory' || type === 'folder'

/** Whether a hint tells the kind of a node without asking the deployment. */
export const isHintSufficient = ({ type, contentType }: ReaderEntityHint): boolean =>
  type === 'file_asset' ? Boolean(contentType) : type !== undefined

/** The kind of a node by what its folder says of it; a sufficient hint says the same. */
export function entityKind(
  type: string | undefined,
  contentType: string | null | undefined,
): ReaderEntityKind {
  if (isFolderType(type)) return 'folder'
  return type === 'file_asset' ? (assetKindFromContentType(contentType) ?? 'other') : 'document'
}

/** A guess for a path of which no folder knows anything. */
export function fallbackKindFromPath(path: string): ReaderEntityKind | null {
  const extension = pathExtension(path)
  if (TEXT_DOCUMENT_EXTENSIONS.includes(extension)) return 'document'
  if (IMAGE_EXTENSIONS.includes(extension)) return 'image'
  if (extension === 'pdf') return 'pdf'
  return OTHER_ASSET_EXTENSIONS.includes(extension) ? 'other' : null
}

/** Other files have no text of their own: read as documents, they would come back empty. */
export function looksLikeRenderableDocument(path: string): boolean {
  const extension = pathExtension(path)
  return extension === '' || TEXT_DOCUMENT_EXTENSIONS.includes(extension)
}
