import { useEffect, useState } from 'react'
import { parentPathFor } from '@shared/knowledge/treePaths'
import {
  createKnowledgeClient,
  type KnowledgeTreeEntry,
} from '@renderer/services/loomwell/knowledge/knowledgeClient'
import { isInSight } from '@renderer/services/loomwell/workspaceEvents'
import { useConnection } from '@renderer/services/session/connection'
import { isGalleryImage } from '../galleryImage'
import { type OpenFile, pathOf } from './openFiles'

/** The open image among those of its folder; it has no neighbour beyond either end. */
export interface GalleryPosition {
  /** From 1; 0 when it is not among them. */
  index: number
  total: number
  previous: KnowledgeTreeEntry | null
  next: KnowledgeTreeEntry | null
}

/** Names that differ only in their case keep one order, whatever that of the listing is. */
const byName = (a: KnowledgeTreeEntry, b: KnowledgeTreeEntry): number =>
  a.name.localeCompare(b.name, undefined, { sensitivity: 'accent' }) || a.name.localeCompare(b.name)

export const galleryImagesFrom = (entries: readonly KnowledgeTreeEntry[]): KnowledgeTreeEntry[] =>
  entries.filter(isGalleryImage).toSorted(byName)

export function galleryPositionFor(
  images: readonly KnowledgeTreeEntry[],
  path: string,
): GalleryPosition {
  const at = images.findIndex((image) => image.path === path)
  if (at < 0) return { index: 0, total: 0, previous: null, next: null }
  return {
    index: at + 1,
    total: images.length,
    previous: images[at - 1] ?? null,
    next: images[at + 1] ?? null,
  }
}

/**
 * Lists the folder of an open image once for all its images, and anew after a change of access. Who is on
 * the way to the next one steps on from there.
 */
export function useImageGallery(
  file: OpenFile | null,
  nextPath: string | null,
): GalleryPosition | null {
  const connection = useConnection()
  const image = file && isInSight(file.access) && file.node.kind === 'image' ? file : null
  const folder = image && parentPathFor(pathOf(image))
  const companyWide = image?.companyWide ?? false
  const key = folder === null ? null : JSON.stringify([folder, companyWide, image?.accessChange])
  const [listing, setListing] = useState<{ key: string; images: KnowledgeTreeEntry[] } | null>(null)
  const isListed = listing?.key === key

  useEffect(() => {
    if (!connection || key === null || folder === null || isListed) return
    let isMeant = true
    void createKnowledgeClient(connection.transport)
      .getKnowledgeTree(folder, { companyWide })
      .catch(() => [])
      .then((entries) => {
        if (isMeant) setListing({ key, images: galleryImagesFrom(entries) })
      })
    return () => {
      isMeant = false
    }
  }, [connection, key, folder, companyWide, isListed])

  if (!image || !isListed || !listing) return null
  const next = galleryPositionFor(listing.images, nextPath ?? '')
  return next.total > 0 ? next : galleryPositionFor(listing.images, pathOf(image))
}
