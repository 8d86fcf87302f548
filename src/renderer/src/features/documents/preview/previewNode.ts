import { assetKindFromContentType } from '@shared/knowledge/entityKind'
import type { LoomwellDocument } from '@renderer/services/loomwell/knowledge/documentClient'
import { documentName, type DocumentReaderState } from '../reader/documentReaderTypes'

/** A file with its bytes at hand. */
export interface PreviewAsset {
  path: string
  title: string
  /** Whoever made it revokes it. */
  objectUrl: string
  /** Where the browser's viewer finds it under its own name. */
  viewerUrl?: string
  contentType?: string
}

/** What a host has read and wants to show. */
export type PreviewNode =
  | { kind: 'document'; document: LoomwellDocument }
  | { kind: 'folder'; path: string }
  | { kind: 'image' | 'pdf' | 'other'; asset: PreviewAsset }

/** Null as long as there is nothing to show. */
export function previewNodeOf(reader: DocumentReaderState): PreviewNode | null {
  const { status, view, path, document, objectUrl, viewerUrl, contentType } = reader
  if (status !== 'ready') return null
  if (document) return { kind: 'document', document }
  if (!path) return null
  if (view === 'folder') return { kind: 'folder', path }
  if (!objectUrl) return null
  const asset = { path, objectUrl, viewerUrl, contentType, title: documentName(reader) }
  return { kind: assetKindFromContentType(contentType) ?? 'other', asset }
}
