/*
 * Draws an image from a workspace asset or from a URL, and something in its place when that fails.
 * `WorkspaceImage` gets its URL from `useAssetImage` and hands it to `ShownImage`, which on a
 * loading error asks whether the file was a refused picture. On both paths a refused file ends in
 * `RefusedImage`, while other failures leave the fallback.
 */
import { type ComponentProps, type ReactNode, use, useState } from 'react'
import { createAssetClient } from '@renderer/services/loomwell/assets/assetClient'
import { useConnection } from '@renderer/services/session/connection'
import { SurfaceContext } from '../surface'
import type { ImageAsset } from './imagePaths'
import { RefusedImage } from './RefusedImage'
import { useAssetImage } from './useAssetImage'

type Attributes = Pick<ComponentProps<'img'>, 'title' | 'className' | 'style' | 'width' | 'height'>

export interface ImageLook extends Attributes {
  alt: string
  /** Drawn while there is no image, and when there will be none. */
  fallback?: ReactNode
}

/** An image of the workspace: read with the person's rights, never by its address. */
export function WorkspaceImage({ asset, ...look }: ImageLook & { asset: ImageAsset }) {
  const { documentPath, companyWide, citationConversationId } = use(SurfaceContext)
  const { url, refused } = useAssetImage(asset, {
    companyWide,
    citationConversationId,
    referrer: documentPath,
  })
  if (refused) return <RefusedImage file={refused} name={look.alt} />
  return url ? <ShownImage {...look} url={url} /> : look.fallback
}

/** Whoever keeps the image learns nothing of who looks at it. */
export function ShownImage({
  url,
  alt,
  title = alt,
  fallback,
  ...attributes
}: ImageLook & { url: string }) {
  const connection = useConnection()
  // Kept together with the URL that failed, so a new `url` is tried at once without a reset.
  const [failure, setFailure] = useState<{ url: string; refused?: Blob | null } | null>(null)
  if (failure?.url === url) {
    return failure.refused ? <RefusedImage file={failure.refused} name={alt} /> : fallback
  }

  async function lookWhy() {
    // Set before the request, so the fallback replaces the broken image during the wait and stays
    // if there is no connection.
    setFailure({ url })
    if (!connection) return
    const { fetchRefusedPicture } = createAssetClient(connection.transport)
    const refused = await fetchRefusedPicture(url).catch(() => null)
    // A late answer for an earlier URL must not overwrite the failure of a newer one.
    setFailure((newest) => (newest?.url === url ? { url, refused } : newest))
  }
  return (
    <img
      {...attributes}
      src={url}
      alt={alt}
      title={title || undefined}
      decoding="async"
      loading="lazy"
      referrerPolicy="no-referrer"
      onError={() => void lookWhy()}
    />
  )
}
