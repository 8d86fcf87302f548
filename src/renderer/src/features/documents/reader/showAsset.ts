import type { ReaderEntityKind } from '@shared/knowledge/entityKind'
import type { KnowledgeAsset } from '@renderer/services/loomwell/assets/assetClient'

/**
 * An address for the bytes of a file; whoever asks for it revokes it. What is shown as a PDF can be nothing
 * else, such as a page with scripts.
 */
export function showAsset(kind: ReaderEntityKind, { blob, contentType }: KnowledgeAsset) {
  const type = kind === 'pdf' ? 'application/pdf' : contentType
  return { objectUrl: URL.createObjectURL(new Blob([blob], { type })), contentType: type }
}
