/*
 * Answers with the result of a run and starts chats from it. Both routes open the run for the
 * signed-in person, and `resultOf` then builds the answer from the run and its attempts. The fork
 * does this before `idempotent.once`, so a run without a result fails before its key is looked at.
 */
import { z } from 'zod'
import type { WorkflowRun } from '../../data/workflowRuns/run.ts'
import { notFound } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import type { World } from '../../world.ts'
import { findRun, onlyProtocol } from './runs.ts'

/** What runs have brought, and the chats that go on from there. */
export function workflowResultRoutes({ signedIn }: Routes, world: World) {
  const { chats } = world.data
  const open = findRun(world)

  signedIn.get('/workflow-runs/:id/result', { query: onlyProtocol }, ({ param, user }) =>
    resultOf(open(param('id'), user)),
  )

  const fork = z.strictObject({ idempotency_key: z.string().min(1) })
  signedIn.post(
    '/workflow-runs/:id/result/forks',
    { body: fork, query: onlyProtocol },
    ({ body, param, user }) => {
      const { final_message, title, version_number, workflow_id, workflow_run_id } = resultOf(
        open(param('id'), user),
      )
      const scope = `${workflow_run_id} fork`
      return world.idempotent.once(scope, body.idempotency_key, body, () => {
        const conversation = chats.start({ title }, user)
        // The user's message has to come first, so that the result below reads as the reply to it.
        chats.say(conversation, {
          role: 'user',
          content: `Result of ${title}`,
          origin: 'workflow_result',
          origin_ref: { workflow_run_id, workflow_id, title, version_number },
        })
        chats.say(conversation, { role: 'assistant', content: final_message })
        return { conversation_id: conversation.id }
      })
    },
  )
}

function resultOf(run: WorkflowRun) {
  const { attempts, final_result, outcomes, started_at, terminal_at } = run
  // Clients read these words as: there is none.
  if (final_result === null) throw notFound('Not Found')
  // Adds up the time within attempts, not the pauses between them: attempts of 10 and 5 seconds
  // with an hour between them give 15000. An attempt without an end falls back to its own start
  // and counts as 0.
  const worked = attempts.map(
    (attempt) =>
      Date.parse(attempt.terminal_at ?? attempt.started_at) - Date.parse(attempt.started_at),
  )
  return {
    workflow_run_id: run.id,
    workflow_id: run.workflow_id,
    title: run.workflow_title,
    version_number: run.version_number,
    final_message: final_result,
    work_history: {
      version: 1,
      truncated: false,
      items: attempts.flatMap(({ work_history }) => work_history.items),
    },
    activities: outcomes,
    history_unavailable: false,
    started_at,
    terminal_at,
    active_duration_ms: worked.reduce((one, other) => one + other, 0),
  }
}
