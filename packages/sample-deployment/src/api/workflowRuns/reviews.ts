/*
 * Shows a step at which a run waits for a person, with its past waits in pages, and takes the
 * person's answer. Both routes use `reviewRecord`, so an answer is checked against the same
 * choices and response mode that a client is shown. The answer has to name the run's present
 * generation, and only then does `workflowRuns.respond` get it.
 */
import { z } from 'zod'
import { nodeOf, type ReviewWait, type WorkflowRun } from '../../data/workflowRuns/run.ts'
import { conflict, invalid, notFound } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import { wholeNumber } from '../../http/schemas.ts'
import type { World } from '../../world.ts'
import { findRun, onlyProtocol, protocol } from './runs.ts'

const PAGE = 5
const MOST_TEXT = 65_536

/** Steps at which a run waits for its person's words. */
export function workflowReviewRoutes({ onlyWhile }: Routes, world: World) {
  const { data, idempotent, settings } = world
  const { workflowRuns } = data
  // The setting is handed over as a function, so that it can be read again later and not just
  // while the routes are set up.
  const { signedIn } = onlyWhile(() => settings.workflowReviews)
  const open = findRun(world)

  function reviewRecord(run: WorkflowRun, node_id: string, before = Infinity) {
    const node = nodeOf(run, node_id)
    if (node?.type !== 'human_review') throw notFound('No such review')
    // Without `before` the bound is Infinity, which keeps each wait of the node and so gives the
    // newest page.
    const older = run.waits.filter((wait) => wait.node_id === node_id && wait.wait_seq < before)
    // Relies on waits standing in rising order. Of waits 1 to 7 this takes 7, 6, 5, 4, 3, and
    // `next_before_seq` becomes 3; asking before 3 leaves 2 and 1, and null ends the reading.
    const records = older.slice(-PAGE).toReversed()
    // Falls back to the id when the target has no label or is not in the graph.
    const titleOf = (id: string) => nodeOf(run, id)?.label ?? id
    // A review is actionable only where the run stands now, so an earlier review of a waiting run
    // can be read but not answered. `notice` and `node_id` of each wait are kept out of the
    // records.
    return {
      workflow_run_id: run.id,
      node_id,
      title: node.label ?? run.workflow_title,
      question: node.question ?? null,
      status: run.status,
      actionable: run.status === 'waiting_for_human' && run.current_node_id === node_id,
      state_generation: run.state_generation,
      response_mode: node.response_mode ?? 'decision_only',
      choices: node.choices.map((choice) => ({
        value: choice.value,
        label: choice.label,
        target_label: titleOf(choice.to),
        available: workflowRuns.isOpen(run, node_id, choice),
        allow_empty_response: choice.allow_empty_response ?? false,
      })),
      records: records.map(({ notice: _notice, node_id: _node, ...record }: ReviewWait) => record),
      next_before_seq: older.length > PAGE ? (records.at(-1)?.wait_seq ?? null) : null,
      current_node_id: run.current_node_id,
    }
  }

  const reviewQuery = z.strictObject({
    protocol,
    node_id: z.string().optional(),
    wait_seq: wholeNumber.optional(),
    before_seq: wholeNumber.optional(),
  })
  signedIn.get('/workflow-runs/:id/review', { query: reviewQuery }, ({ param, query, user }) => {
    const run = open(param('id'), user)
    // Without `node_id` the run's current step is meant, and it too has to be a `human_review` to
    // be found.
    return reviewRecord(run, query.node_id ?? run.current_node_id ?? '', query.before_seq)
  })

  const response = z.strictObject({
    expected_state_generation: z.int(),
    idempotency_key: z.string().min(1),
    choice: z.string(),
    response_text: z.string().max(MOST_TEXT).nullable(),
  })
  signedIn.post(
    '/workflow-runs/:id/review-response',
    { body: response, query: onlyProtocol },
    ({ body, param, user }) => {
      const run = open(param('id'), user)
      return idempotent.once(`${run.id} review`, body.idempotency_key, body, () => {
        if (
          run.status !== 'waiting_for_human' ||
          body.expected_state_generation !== run.state_generation
        ) {
          throw conflict('This review was answered already')
        }
        // The body names no node, so the answer is always for the step where the run stands.
        const review = reviewRecord(run, run.current_node_id ?? '')
        const choice = review.choices.find(({ value }) => value === body.choice)
        if (!choice?.available) throw invalid('choice', 'There is no such choice')
        // Missing words matter only in the mode 'required'. A node that names no mode is
        // 'decision_only' and takes a bare choice.
        const isWordless = !choice.allow_empty_response && !body.response_text?.trim()
        if (review.response_mode === 'required' && isWordless) {
          throw invalid('response_text', 'Say why')
        }
        workflowRuns.respond(run, body)
        // The generation is read after `respond`, so that a change made there reaches the client.
        return { workflow_run_id: run.id, state_generation: run.state_generation }
      })
    },
  )
}
