import { z } from 'zod'
import { notFound } from '../http/errors.ts'
import type { Routes } from '../http/routes.ts'
import { wholeNumber } from '../http/schemas.ts'
import type { World } from '../world.ts'

/** What the shell asks of workflows and blueprints: whether a run waits for a person, and what there is to install. */
export function workflowRoutes({ signedIn }: Routes, { data }: World) {
  const reviewQuery = z.strictObject({
    protocol: wholeNumber.optional(),
    node_id: z.string().optional(),
    wait_seq: wholeNumber.optional(),
  })
  signedIn.get('/workflow-runs/:runId/review', { query: reviewQuery }, ({ param, user }) => {
    const notice = data.inbox
      .of(user)
      .find(({ origin_ref }) => origin_ref?.['workflow_run_id'] === param('runId'))
    if (!notice?.origin_ref) throw notFound('No such run')
    const { review_available, review_node_id, review_wait_seq, state_generation, title } =
      notice.origin_ref
    return {
      actionable: review_available === true,
      state_generation,
      node_id: review_node_id,
      wait_seq: review_wait_seq,
      title,
    }
  })
  signedIn.get('/blueprints/status', {}, () => ({
    installed: false,
    configured: false,
    enabled: false,
    reachable: false,
    repository_protocol_version: null,
    loomwell_scaffold_v1: false,
    review_content_v1: false,
    state: 'not_installed',
  }))
}
