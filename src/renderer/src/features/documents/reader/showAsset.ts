import { PDFS, PROGRAM_ORIGIN } from '@shared/framedPages'
import type { ReaderEntityKind } from '@shared/knowledge/entityKind'
import { lastSegment } from '@shared/text/pathSegments'
import type { KnowledgeAsset } from '@renderer/services/loomwell/assets/assetClient'

/** Larger ones take the main process too long. Their viewer knows them by a random name. */
const LARGEST_NAMED = 32 * 1024 ** 2

/**
 * An address for the bytes of a file; whoever asks for it revokes it. What is shown as a PDF can be nothing
 * else, such as a page with scripts. The program also has an address for it that ends in its name.
 */
export function showAsset(
  kind: ReaderEntityKind,
  path: string,
  { blob, contentType }: KnowledgeAsset,
) {
  const isPdf = kind === 'pdf'
  const type = isPdf ? 'application/pdf' : contentType
  const objectUrl = URL.createObjectURL(new Blob([blob], { type }))
  const hasName = isPdf && location.origin === PROGRAM_ORIGIN && blob.size <= LARGEST_NAMED
  const viewerUrl = hasName
    ? `${PDFS}${lastSegment(objectUrl)}/${encodeURIComponent(lastSegment(path) ?? path)}`
    : undefined
  return { objectUrl, viewerUrl, contentType: type }
}
