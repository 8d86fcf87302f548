import {
  anything,
  having,
  listOf,
  nullable,
  oneOf,
  text,
  type Check,
  type Checked,
} from '@shared/json/checks'
import { textOf } from '@shared/json/records'
import { isClassification } from '../classification'

const number: Check<number> = (value): value is number => typeof value === 'number'

const isSearchStatus = oneOf(['complete', 'partial', 'unavailable'])
const isResult = having(
  { node_id: text, path: text, title: text, snippet: text, rank: number },
  {
    document_id: nullable(text),
    accessSource: nullable(text),
    classification: nullable(isClassification),
    classification_source_node_id: nullable(text),
  },
)

const toSearchResult = (result: Checked<typeof isResult> & { updated_at?: unknown }) => ({
  nodeId: result.node_id,
  documentId: result.document_id,
  path: result.path,
  title: result.title,
  snippet: result.snippet,
  updatedAt: textOf(result.updated_at),
  rank: result.rank,
  accessSource: result.accessSource ?? undefined,
  /** Null is unclassified; deployments without classification say nothing. */
  classification: result.classification,
  classificationSourceNodeId: result.classification_source_node_id,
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

export const normalizeKnowledgeSearch = ({
  search_status,
  results,
}: Checked<typeof isSearchAnswer>): KnowledgeSearch => ({
  searchStatus: isSearchStatus(search_status) ? search_status : undefined,
  results: (results ?? []).filter(isResult).map(toSearchResult),
})
