/*
 * Serves a run's record, graph, events and the attempts of its nodes, and takes the commands that
 * move it. Each route opens the run with `findRun`, which yields only the person's own runs. The
 * commands share `takeCommand`, which compares the generation and a condition of the command
 * before it carries anything out. Events are read forwards up to a fixed end, attempts backwards
 * from the newest.
 */
import { z } from 'zod'
import type { Person } from '../../data/people.ts'
import { type WorkflowRun, runRecord } from '../../data/workflowRuns/run.ts'
import { conflict, invalid, notFound } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import { positiveNumber, wholeNumber } from '../../http/schemas.ts'
import type { World } from '../../world.ts'

/** Older clients name no protocol. */
export const protocol = z.enum(['2', '3']).optional()
export const onlyProtocol = z.strictObject({ protocol })

/** Returns a person's own run. */
export const findRun =
  ({ data }: World) =>
  (id: string, user: Person): WorkflowRun => {
    const run = data.workflowRuns.runs.find((each) => each.id === id)
    // No run gives undefined, so an unknown id and another person's run fail alike.
    if (run?.user_id !== user.id) throw notFound('No such run')
    return run
  }

/** How runs go on, and what their people tell them. */
export function workflowRunRoutes({ signedIn }: Routes, world: World) {
  const { data, idempotent } = world
  const { workflowRuns } = data
  const open = findRun(world)

  signedIn.get('/workflow-runs/:id', { query: onlyProtocol }, ({ param, user }) =>
    runRecord(open(param('id'), user)),
  )
  signedIn.get('/workflow-runs/:id/definition', { query: onlyProtocol }, ({ param, user }) => ({
    graph: open(param('id'), user).graph,
  }))

  const eventQuery = z.strictObject({
    protocol,
    after_seq: wholeNumber,
    limit: positiveNumber.refine((limit) => limit <= 100, 'Expected at most 100'),
    high_water: wholeNumber.optional(),
  })
  signedIn.get('/workflow-runs/:id/events', { query: eventQuery }, ({ param, query, user }) => {
    const run = open(param('id'), user)
    // `high_water` starts as the present number of events and goes back to the client. Sent along
    // with the next request, it keeps the end fixed while the run adds more.
    const { after_seq, high_water = run.events.length, limit } = query
    // Uses a sequence number as an index, which holds only while event n stands at place n - 1.
    const ahead = run.events.slice(after_seq, high_water)
    // One event can be held back once, which shows as a gap in `seq`. The filter comes after the
    // slice so that the page is not filled up with a later event. Once held back, it is cleared
    // and comes with the next request that covers it.
    const events = ahead.slice(0, limit).filter(({ seq }) => seq !== run.missingEvent)
    if (events.length < Math.min(ahead.length, limit)) run.missingEvent = null
    // An empty page leaves the place unchanged. With event 3 held back, `after_seq` 2 and `limit`
    // 1 give no events, `next_seq` 2 and `has_more` true, and the same request then brings event
    // 3.
    const next_seq = events.at(-1)?.seq ?? after_seq
    return { events, next_seq, has_more: next_seq < high_water, high_water }
  })

  const threadQuery = z.strictObject({
    protocol,
    limit: positiveNumber,
    before_attempt: positiveNumber.optional(),
  })
  signedIn.get(
    '/workflow-runs/:id/nodes/:node/thread',
    { query: threadQuery },
    ({ param, query: { before_attempt = Infinity, limit }, user }) => {
      const run = open(param('id'), user)
      const node_id = param('node')
      const older = run.attempts.filter(
        (attempt) => attempt.node_id === node_id && attempt.attempt_number < before_attempt,
      )
      const attempts = older.slice(-limit)
      // The oldest attempt of the page bounds the next one: of attempts 1 to 5 with `limit` 2 come
      // 4 and 5 with 4 as bound, then 2 and 3 with 2, then 1 with null.
      const next_before_attempt =
        older.length > limit ? (attempts[0]?.attempt_number ?? null) : null
      return { workflow_run_id: run.id, node_id, attempts, next_before_attempt }
    },
  )

  const command = z.strictObject({
    expected_state_generation: z.int(),
    idempotency_key: z.string().min(1),
  })
  /** Each takes effect once, and only on the run that the person saw. */
  function takeCommand<Body extends z.output<typeof command>>(
    action: string,
    body: z.ZodType<Body>,
    isPossible: (run: WorkflowRun) => boolean,
    carryOut: (run: WorkflowRun, body: Body) => unknown,
  ) {
    signedIn.post(
      `/workflow-runs/:id/${action}`,
      { body, query: onlyProtocol },
      ({ body: given, param, user }) => {
        const run = open(param('id'), user)
        return idempotent.once(`${run.id} ${action}`, given.idempotency_key, given, () => {
          // A stale generation and a command that does not fit the state get the same conflict,
          // and both are found out before `carryOut` runs.
          if (given.expected_state_generation !== run.state_generation || !isPossible(run)) {
            throw conflict('The run has changed since')
          }
          // A command that returns nothing is answered with the run's record, built after the
          // change.
          return carryOut(run, given) ?? runRecord(run)
        })
      },
    )
  }
  // A run can be stopped once: not after its end, nor while a stop is already requested.
  // `workflowRuns.stop` is handed over as a bare function, so it must not rely on `this`.
  takeCommand(
    'stop',
    command,
    (run) => !run.terminal_at && !run.stop_requested_at,
    workflowRuns.stop,
  )
  takeCommand(
    'continue',
    command,
    ({ status }) => status === 'needs_attention',
    workflowRuns.resume,
  )
  takeCommand(
    'review-choice',
    command.extend({ choice: z.string() }),
    ({ status }) => status === 'waiting_for_human',
    (run, { choice }) => {
      // The choices come from the newest event, not from the graph. If that event carries no list
      // of them, each choice is refused.
      const known = run.events.at(-1)?.data['choices']
      const isOffered = Array.isArray(known) && known.some(({ value }) => value === choice)
      if (!isOffered) throw invalid('choice', 'There is no such choice')
      workflowRuns.respond(run, { choice, response_text: null })
    },
  )
  takeCommand(
    'retry',
    command.extend({ action_replay_confirmed: z.literal(true).optional() }),
    (run) => runRecord(run)['retry_allowed'] === true,
    (run, { action_replay_confirmed }) => {
      // The first try is refused with the field's name, so that a client can ask the person and
      // send the command again with `action_replay_confirmed` as true.
      if (runRecord(run)['retry_requires_confirmation'] && !action_replay_confirmed) {
        throw invalid('action_replay_confirmed', 'Actions of this step may happen again')
      }
      // Answers with the run that `retry` returns, not with the one that was opened.
      return runRecord(workflowRuns.retry(run))
    },
  )
}
