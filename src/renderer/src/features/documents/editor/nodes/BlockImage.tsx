import { Image } from '@tiptap/extension-image'
import { type NodeViewProps, NodeViewWrapper, ReactNodeViewRenderer } from '@tiptap/react'
import { use } from 'react'
import {
  type ImageAsset,
  imageAsset,
  RefusedImage,
  ShownImage,
  useAssetImage,
} from '@renderer/features/markdown'
import { classNames } from '@renderer/kit/controls/classNames'
import { isWebAddress } from '@shared/text/webAddress'
import { EditedDocument } from '../editedDocument'

/** An image on a line of its own. Those of the workspace are read with the person's rights. */
export const BlockImage = Image.extend({
  addNodeView: () => ReactNodeViewRenderer(BlockImageView),
}).configure({ inline: false, allowBase64: false })

function BlockImageView({ node, selected }: NodeViewProps) {
  const { path } = use(EditedDocument)
  const { src, alt, title } = node.attrs
  const asset = imageAsset(src ?? '', path)
  const texts = { alt: alt ?? '', title: title ?? undefined }
  if (asset) return <StoredImage {...texts} asset={asset} isSelected={selected} />
  return (
    <ImageFrame isSelected={selected}>
      {isWebAddress(src ?? '') ? (
        <ShownImage {...texts} className="message-image" url={src} fallback={noPreview(alt)} />
      ) : (
        noPreview(alt)
      )}
    </ImageFrame>
  )
}

const noPreview = (alt: string | null) => `${alt || 'Image'} — couldn't load preview`

interface StoredImageProps {
  asset: ImageAsset
  alt: string
  title?: string
  isSelected: boolean
}

function StoredImage({ asset, isSelected, ...texts }: StoredImageProps) {
  const { path, companyWide } = use(EditedDocument)
  const { url, hasFailed, refused } = useAssetImage(asset, { companyWide, referrer: path })
  if (url) {
    return (
      <ImageFrame isSelected={isSelected}>
        <img {...texts} className="message-image" src={url} />
      </ImageFrame>
    )
  }
  if (refused) {
    return (
      <ImageFrame isSelected={isSelected}>
        <RefusedImage file={refused} name={texts.alt} />
      </ImageFrame>
    )
  }
  return (
    <ImageFrame isSelected={isSelected} state={hasFailed ? 'error' : 'loading'}>
      {hasFailed ? noPreview(texts.alt) : `Loading ${texts.alt || 'image'}…`}
    </ImageFrame>
  )
}

interface ImageFrameProps {
  isSelected: boolean
  state?: 'loading' | 'error'
  children: React.ReactNode
}

const ImageFrame = ({ isSelected, state, children }: ImageFrameProps) => (
  <NodeViewWrapper
    className={classNames(
      'markdown-doc-image-node',
      state && `markdown-doc-image-node--${state}`,
      isSelected && 'is-selected',
    )}
    data-drag-handle
  >
    {children}
  </NodeViewWrapper>
)
