/*
 * Chooses the one sentence shown below the results, from the query and the states of both
 * searches. Failures come before the hint at more files, and that before an empty result.
 */
import type { KnowledgeFileIndex } from './sources/knowledgeFileIndex'
import type { PaletteContents } from './sources/usePaletteContents'

const FAILED: readonly string[] = ['partial', 'unavailable']
const MORE_FILES = 'More files may be available. Refine your search.'

/** What there is to say about a search: why it found nothing, or that there may be more. */
export function paletteNotice(
  query: string,
  hasRows: boolean,
  index: KnowledgeFileIndex['status'],
  contents: PaletteContents['status'],
): string | null {
  if (!query) return hasRows ? null : 'Type to find a document.'
  const hasFailed = FAILED.includes(index) || FAILED.includes(contents)
  // Nothing counts as empty while either search is still loading.
  const isEmpty = !hasRows && index !== 'loading' && contents !== 'loading'
  if (hasFailed) {
    return isEmpty
      ? 'Search could not be completed. Try again.'
      : 'Some results could not be loaded.'
  }
  // Said with or without rows, since the match may lie beyond the limit.
  if (index === 'limited') return MORE_FILES
  if (!isEmpty) return null
  return contents === 'unknown' ? 'No matches returned.' : 'No matches.'
}
