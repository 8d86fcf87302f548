import { hasExtension, SHOWN_IMAGE_EXTENSIONS } from '@shared/knowledge/fileExtensions'
import {
  isLoomwellPathRoot,
  isPrivateRootAlias,
  isPrivateRootAliasSegment,
  loomwellPathRootOf,
  PRIVATE_ROOT,
} from '@shared/knowledge/pathRoots'
import { resolveRelativePath } from '@shared/knowledge/references'
import { isUrlLike, normalizeReferencePath } from '@shared/knowledge/safePaths'
import { isWebAddress } from '@shared/text/webAddress'
import { LOOMWELL_IMAGE_PREFIX } from '../dialect/links'

/** Where an image of the workspace is kept. */
export type ImageAsset = { readonly assetId: string } | { readonly path: string }

const isImageName = (address: string) =>
  hasExtension(address.replace(/[?#].*/s, ''), SHOWN_IMAGE_EXTENSIONS)

/** Tells links that lead to no image from those that may, wherever the text stands. */
export const mayBeImage = (href: string) =>
  href.startsWith(LOOMWELL_IMAGE_PREFIX) || isImageName(href)

/**
 * The knowledge path that the address of an image names. A document shows only images of its own root; an
 * answer, which has no path, those of every root.
 */
export function resolveLoomwellImagePath(
  address: string,
  documentPath: string | undefined,
): string | undefined {
  const written = address.trim()
  if (/^(#|\/\/)/.test(written) || isUrlLike(written)) return undefined
  const path = written.replace(/^\.\//, '').replace(/^\/+/, '')
  const ownRoot = loomwellPathRootOf(documentPath ?? '')?.toLowerCase()

  const [first = '', ...rest] = path.split('/')
  const root = isPrivateRootAliasSegment(first) ? PRIVATE_ROOT : first
  if (isLoomwellPathRoot(root)) {
    const isForeign = ownRoot !== undefined && ownRoot !== root
    return isForeign
      ? undefined
      : keepInRoot(normalizeReferencePath([root, ...rest].join('/')), root)
  }
  // A Space may have the code "personal".
  if (isPrivateRootAlias(first)) return normalizeReferencePath(path) ?? undefined
  return keepInRoot(resolveRelativePath(path, documentPath), ownRoot)
}

const keepInRoot = (path: string | null, root: string | undefined): string | undefined =>
  path && root && loomwellPathRootOf(path)?.toLowerCase() === root ? path : undefined

/** What an image in a text shows; undefined for one from the web. */
export const imageAsset = (
  address: string,
  documentPath: string | undefined,
): ImageAsset | undefined => {
  if (address.startsWith(LOOMWELL_IMAGE_PREFIX)) {
    return { assetId: address.slice(LOOMWELL_IMAGE_PREFIX.length) }
  }
  const path = resolveLoomwellImagePath(address, documentPath)
  return path === undefined ? undefined : { path }
}

/** The image that a link leads to, if it leads to one. */
export function linkedImage(
  href: string,
  documentPath: string | undefined,
): ImageAsset | { readonly url: string } | undefined {
  if (isWebAddress(href)) return isImageName(href) ? { url: href } : undefined
  const asset = imageAsset(href, documentPath)
  return asset && 'path' in asset && !isImageName(asset.path) ? undefined : asset
}
