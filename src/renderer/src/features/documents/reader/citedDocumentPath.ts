import { isRfc4122Uuid } from '@shared/ids/uuid'
import { uniquePaths } from '@shared/knowledge/references'
import { isSafeReaderPath, isUrlLike } from '@shared/knowledge/safePaths'
import type { CitationSource } from '@renderer/features/markdown'

/** Where a cited document is; null for other sources, and when only its ids are known. */
export function citedDocumentPath(
  source: Pick<CitationSource, 'kind' | 'path' | 'absolutePath' | 'documentId' | 'id'>,
): string | null {
  if (source.kind !== 'loomwell_document') return null
  const candidates = uniquePaths([source.absolutePath?.trim(), source.path.trim()])
  const isPath = (text: string) =>
    text !== source.documentId &&
    text !== source.id &&
    !isUrlLike(text) &&
    !isRfc4122Uuid(text) &&
    isSafeReaderPath(text)
  return candidates.find(isPath) ?? null
}
