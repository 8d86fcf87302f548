/*
 * Turns the deployment's search answers into the results that the app uses, and asks whether a
 * person may search the whole company. `isSearchAnswer` checks just the outer shape, so that
 * `normalizeKnowledgeSearch` can then judge the rows one by one and convert the readable ones.
 */
import { anything, having, listOf, nullable, oneOf, text, type Checked } from '@shared/json/checks'
import { isRecord, recordOf, textOf } from '@shared/json/records'
import type { LoomwellTransport } from '../transport'

const isSearchStatus = oneOf(['complete', 'partial', 'unavailable'])
const isResult = having(
  { node_id: text, path: text },
  {
    title: nullable(text),
    snippet: nullable(text),
    rank: anything,
    document_id: nullable(text),
    updated_at: anything,
    accessSource: nullable(text),
  },
)

/**
 * `rank` is passed on unchecked, and a null `document_id` stays null, whereas a null
 * `accessSource` becomes undefined.
 */
const toSearchResult = (result: Checked<typeof isResult>) => ({
  nodeId: result.node_id,
  documentId: result.document_id,
  path: result.path,
  /** Empty for a document without one. */
  title: result.title ?? '',
  snippet: result.snippet ?? '',
  updatedAt: textOf(result.updated_at),
  rank: result.rank,
  accessSource: result.accessSource ?? undefined,
})

export type KnowledgeSearchResult = ReturnType<typeof toSearchResult>

export interface KnowledgeSearch {
  /** Whether everything was searched; absent where the deployment does not say. */
  searchStatus?: Checked<typeof isSearchStatus>
  /** The best first. */
  results: KnowledgeSearchResult[]
}

export const isSearchAnswer = having(
  {},
  { search_status: anything, results: nullable(listOf(anything)) },
)

/**
 * Expects an answer that `isSearchAnswer` has admitted. Rows are filtered before they are mapped
 * and keep their order; missing or null `results` give an empty list.
 */
export const normalizeKnowledgeSearch = ({
  search_status,
  results,
}: Checked<typeof isSearchAnswer>): KnowledgeSearch => ({
  searchStatus: isSearchStatus(search_status) ? search_status : undefined,
  results: (results ?? []).filter(isResult).map(toSearchResult),
})

/** Whether the deployment lets this person search the whole company. */
export async function maySearchEverywhere(
  { fetchLoomwellJson }: Pick<LoomwellTransport, 'fetchLoomwellJson'>,
  signal: AbortSignal,
): Promise<boolean> {
  const answer = await fetchLoomwellJson('/knowledge/capabilities', { signal })
  const { companyWideSearch: search } = recordOf(answer)
  // Compares with `true` itself, so an odd or absent value denies the wide search.
  return isRecord(search) && search.supported === true && search.eligible === true
}
