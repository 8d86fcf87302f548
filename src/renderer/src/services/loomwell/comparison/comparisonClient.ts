import { encodedRelativePath, knowledgeReadQuery } from '@shared/loomwellProtocol'
import type { Session } from '@shared/session'
import { InvalidAnswerError } from '../invalidAnswer'
import type { ReadContext } from '../readContext'
import type { LoomwellTransport } from '../transport'
import { parseComparisonResult, type ComparisonResult } from './comparisonResult'

/** A saved version, a revision, the current document at its revision, or no earlier state at all. */
type ComparisonEndpoint = { seq: number } | { revision: string; current?: true } | { absent: true }

export interface ComparisonRequest {
  node_id: string
  scope: ComparisonResult['scope']
  from: ComparisonEndpoint
  to: ComparisonEndpoint
  /** Where the next page of a long comparison begins. */
  cursor?: number
}

export interface ComparisonClient {
  /**
   * Fails with HTTP status 404, 405 or 501 where there is nothing to compare, and with 409 when the
   * document has changed since.
   */
  compare(
    path: string,
    request: ComparisonRequest,
    context?: ReadContext,
    signal?: AbortSignal,
  ): Promise<ComparisonResult>
}

export function createComparisonClient(
  { accessToken }: Pick<Session, 'accessToken'>,
  { fetchLoomwellJson }: Pick<LoomwellTransport, 'fetchLoomwellJson'>,
): ComparisonClient {
  return {
    async compare(path, jsonBody, context, signal) {
      if (!accessToken()) throw new Error('Not authenticated.')
      const document = `/knowledge/documents/${encodedRelativePath(path)}`
      const answer = await fetchLoomwellJson(
        `${document}/comparison${knowledgeReadQuery(context)}`,
        { method: 'POST', jsonBody, signal },
      )
      const result = parseComparisonResult(answer)
      if (!result) throw new InvalidAnswerError('The deployment sent an unexpected comparison.')
      return result
    },
  }
}
