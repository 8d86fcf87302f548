import { type ComponentProps, type ReactNode, use, useState } from 'react'
import { SurfaceContext } from '../surface'
import type { ImageAsset } from './imagePaths'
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
  const { url } = useAssetImage(asset, {
    companyWide,
    citationConversationId,
    referrer: documentPath,
  })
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
  const [failedUrl, setFailedUrl] = useState<string | null>(null)
  if (failedUrl === url) return fallback
  return (
    <img
      {...attributes}
      src={url}
      alt={alt}
      title={title || undefined}
      decoding="async"
      loading="lazy"
      referrerPolicy="no-referrer"
      onError={() => setFailedUrl(url)}
    />
  )
}
