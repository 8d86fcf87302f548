import { type ComponentProps, type ReactNode, use } from 'react'
import { classNames } from '@renderer/kit/controls/classNames'
import { CopyButton } from '@renderer/kit/controls/CopyButton'
import { isWebAddress } from '@shared/text/webAddress'
import { LOOMWELL_IMAGE_PREFIX } from '../dialect/links'
import { SurfaceContext } from '../surface'
import { imageAsset, linkedImage } from './imagePaths'
import './images.css'
import { ShownImage, WorkspaceImage } from './WorkspaceImage'

/** An image within a text. */
export function MarkdownImage({
  src = '',
  alt = '',
  title,
  className,
  style,
  width,
  height,
}: ComponentProps<'img'>) {
  const { documentPath } = use(SurfaceContext)
  const asset = imageAsset(src, documentPath)
  const look = {
    alt,
    title,
    className: classNames('message-image', className),
    style,
    width,
    height,
  }
  if (!asset) {
    // Another address would ask the program's own pages for a file.
    return isWebAddress(src) ? <ShownImage {...look} url={src} fallback={alt} /> : alt
  }
  const image = <WorkspaceImage {...look} asset={asset} />
  return 'path' in asset ? (
    image
  ) : (
    <span className="message-image-frame">
      {image}
      <CopyButton
        label="Copy image reference"
        copiedLabel="Copied image reference"
        text={LOOMWELL_IMAGE_PREFIX + asset.assetId}
        variant="default"
      />
    </span>
  )
}

interface ImageLinkProps {
  href: string
  /** The words of the link. */
  text: string
  /** The link as such, for as long as there is no image. */
  children: ReactNode
}

/** Shows the image that a link leads to. */
export function ImageLink({ href, text, children }: ImageLinkProps) {
  const { documentPath } = use(SurfaceContext)
  const image = linkedImage(href, documentPath)
  if (!image) return children
  const look = {
    alt: text,
    title: href,
    className: 'message-image message-image--link-thumb',
    fallback: children,
  }
  return 'url' in image ? (
    <ShownImage {...look} url={image.url} />
  ) : (
    <WorkspaceImage {...look} asset={image} />
  )
}
