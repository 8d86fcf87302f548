import { requestOf } from '../requestCommand'
import type { LoomwellTransport } from '../transport'

/** Saves or declines a rule that an agent proposed, which has to be named in its exact words. */
export const decideRuleProposal = (
  transport: LoomwellTransport,
  proposalId: string,
  decision: { decision: 'save' | 'decline'; text: string },
  signal?: AbortSignal,
): Promise<unknown> =>
  requestOf(transport, { signal, cache: 'no-store' })(
    'POST /auto-review-rules/proposals/{proposalId}/decision',
    { proposalId },
    decision,
  )
