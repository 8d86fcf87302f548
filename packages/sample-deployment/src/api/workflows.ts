/*
 * Takes workflows from their draft through saved versions to runs started by hand, and serves two
 * searchable lists, one of workflows and one of runs. Apart from deletion, a change to an existing
 * workflow goes through `idempotent.once` and first compares what the client last saw, a draft
 * version or a version id, with the present state. `requireDraft`, `requireVersion` and
 * `requireValid` throw when they disagree, so the writes have to stay below them. Answers are
 * built from the workflow after the change.
 */
import { z } from 'zod'
import type { Person } from '../data/people.ts'
import { readGraph } from '../data/workflowGraph.ts'
import { isWorkflowInput } from '../data/workflowRuns/input.ts'
import { runRecord, RUN_STATUSES, type WorkflowRun } from '../data/workflowRuns/run.ts'
import { workflowRecord, type Workflow } from '../data/workflows.ts'
import { ApiError, conflict, invalid } from '../http/errors.ts'
import { cursor, pageOf } from '../http/paging.ts'
import type { Routes } from '../http/routes.ts'
import { positiveNumber } from '../http/schemas.ts'
import newWorkflow from '../seed/workflows/new.yaml?raw'
import type { World } from '../world.ts'

/**
 * Fixed for the command centre, whose query takes no limit, unlike the log of runs.
 */
const CENTRE_PAGE = 20

/** Only the newer protocol is named. */
const protocol = z.strictObject({ protocol: z.literal('3').optional() })
const key = z.string().min(1)

/** Workflows: their drafts, their versions, and what starts them. */
export function workflowRoutes({ onlyWhile, signedIn }: Routes, world: World) {
  const { data, idempotent, settings } = world
  const { workflows, workflowRuns } = data
  const answer = (workflow: Workflow) => ({ workflow: workflowRecord(workflow) })
  const runsOf = (user: Person) => workflowRuns.runs.filter(({ user_id }) => user_id === user.id)

  // Asks for the validation alone, so that the draft route can pass in the issues of a text that
  // is not stored yet.
  function requireValid({ validation: { issues, valid } }: Pick<Workflow, 'validation'>) {
    if (valid) return
    const details = { issues }
    throw new ApiError(422, 'The workflow has issues', { code: 'validation_failed', details })
  }

  signedIn.get('/workflows', { query: protocol }, ({ user }) => ({
    workflows: workflows.of(user).map(workflowRecord),
  }))

  const creation = z.strictObject({ idempotency_key: key })
  // There is no workflow id yet, so the person's id makes the scope of the key.
  signedIn.post('/workflows', { body: creation, query: protocol }, ({ body, user }) =>
    idempotent.once(`${user.id} workflow`, body.idempotency_key, body, () =>
      answer(workflows.add(user, { text: newWorkflow })),
    ),
  )

  // Both paths give the same answer.
  for (const path of ['/workflows/:id', '/workflows/:id/workspace']) {
    signedIn.get(path, { query: protocol }, ({ param, user }) =>
      answer(workflows.open(param('id'), user)),
    )
  }
  signedIn.delete('/workflows/:id', { query: protocol }, ({ param, user }) =>
    workflows.remove(workflows.open(param('id'), user)),
  )

  const draft = z.strictObject({
    expected_draft_version: z.int(),
    idempotency_key: key,
    draft_yaml: z.string(),
  })
  signedIn.patch(
    '/workflows/:id/draft',
    { body: draft, query: protocol },
    ({ body, param, user }) => {
      const workflow = workflows.open(param('id'), user)
      return idempotent.once(`${workflow.id} draft`, body.idempotency_key, body, () => {
        // The state of the workflow is judged before the draft version, so a client with an old
        // version of an archived workflow hears that it is archived, not that its draft is stale.
        const { draft_writer, source, status } = workflow
        if (status === 'archived') throw conflict('This workflow is archived')
        if (draft_writer === 'builder') throw conflict('The Builder edits this draft')
        if (source?.validation_state === 'pending') throw conflict('The file is being checked')
        requireDraft(workflow, body.expected_draft_version)
        const { graph, issues } = readGraph(body.draft_yaml)
        // A text from which no graph can be read always throws here and never replaces the stored
        // draft. One that gives a graph is written even if it has issues, so unfinished work can
        // be kept; validity is asked for at publish and save.
        if (!graph) requireValid({ validation: { valid: false, issues, graph_current: false } })
        workflows.write(workflow, body.draft_yaml)
        return answer(workflow)
      })
    },
  )

  const version = z.strictObject({ expected_draft_version: z.int() })
  // The error's code tells clients that the draft is stale, as against the other conflicts of the
  // draft route, which carry none.
  function requireDraft({ draft_version }: Workflow, expected: number) {
    if (draft_version === expected) return
    throw conflict('The draft has changed since', { code: 'stale_revision' })
  }
  signedIn.post('/workflows/:id/draft/validate', { body: version }, ({ body, param, user }) => {
    const workflow = workflows.open(param('id'), user)
    requireDraft(workflow, body.expected_draft_version)
    // Reports the validation that the workflow already holds. Nothing is changed, so no
    // idempotency key is asked for.
    const { issues, valid } = workflow.validation
    return { valid, issues }
  })
  /** In older deployments a saved workflow is in service. */
  signedIn.post(
    '/workflows/:id/publish',
    { body: version.extend({ idempotency_key: key }) },
    ({ body, param, user }) => {
      const workflow = workflows.open(param('id'), user)
      return idempotent.once(`${workflow.id} publish`, body.idempotency_key, body, () => {
        requireDraft(workflow, body.expected_draft_version)
        // Has to come before `publish`, so that a draft with issues never becomes a version.
        requireValid(workflow)
        workflows.publish(workflow)
        // This is where publishing differs from saving: `/save` leaves the status to the
        // activation route.
        workflow.status = 'live'
        return answer(workflow)
      })
    },
  )

  const saving = z.strictObject({
    expected_draft_version: z.int(),
    idempotency_key: key,
    expected_source_revision: z.string().optional(),
    expected_source_hash: z.string().optional(),
  })
  signedIn.post(
    '/workflows/:id/save',
    { body: saving, query: protocol },
    ({ body, param, user }) => {
      const workflow = workflows.open(param('id'), user)
      return idempotent.once(`${workflow.id} save`, body.idempotency_key, body, () => {
        const { draft_version, source } = workflow
        // The draft and its file must both be as the client saw them. A workflow without a source
        // gives undefined on the right, so the client has to leave out revision and hash; sending
        // either is a conflict. A file still being checked is refused even when all values agree.
        if (
          body.expected_draft_version !== draft_version ||
          body.expected_source_revision !== source?.observed_revision ||
          body.expected_source_hash !== source?.observed_hash ||
          source?.validation_state === 'pending'
        ) {
          throw conflict('The draft has changed since', { code: 'stale_revision' })
        }
        requireValid(workflow)
        workflows.publish(workflow)
        return answer(workflow)
      })
    },
  )

  // Without a saved version the left side is undefined and matches no id, so a workflow has to be
  // saved before it can be activated or run.
  function requireVersion(workflow: Workflow, expected: string) {
    if (workflow.versions.at(-1)?.id === expected) return
    throw conflict('Another version was saved since', { code: 'stale_revision' })
  }

  const activation = z.strictObject({
    expected_version_id: key,
    active: z.boolean(),
    idempotency_key: key,
  })
  signedIn.post(
    '/workflows/:id/activation',
    { body: activation, query: protocol },
    ({ body, param, user }) => {
      const workflow = workflows.open(param('id'), user)
      return idempotent.once(`${workflow.id} activation`, body.idempotency_key, body, () => {
        requireVersion(workflow, body.expected_version_id)
        // Sets the status alone; the saved versions stay as they are.
        workflow.status = body.active ? 'live' : 'paused'
        return answer(workflow)
      })
    },
  )

  const running = z.strictObject({
    expected_version_id: key,
    idempotency_key: key,
    input_text: z.string().optional(),
  })
  signedIn.post(
    '/workflows/:id/run',
    { body: running, query: protocol },
    ({ body, param, user }) => {
      const workflow = workflows.open(param('id'), user)
      return idempotent.once(`${workflow.id} run`, body.idempotency_key, body, () => {
        requireVersion(workflow, body.expected_version_id)
        // Looks at the trigger of the saved version, as that is the one `requireVersion` has just
        // checked; the draft may already have another.
        const isWebhook = workflow.versions.at(-1)?.graph.trigger.type === 'webhook'
        // Turns a field left out into null, so that the tests below and `start` deal with a single
        // form of "no text".
        const { input_text = null } = body
        // The two sides have to agree: a webhook workflow without text is refused, and so is any
        // other workflow with text. An empty text counts as text here and goes on to the next
        // test.
        if (isWebhook !== (input_text !== null)) {
          throw invalid('input_text', 'Only a webhook brings text')
        }
        if (input_text !== null && !isWorkflowInput(input_text)) {
          throw invalid('input_text', 'Expected at most 32 KiB of text')
        }
        // Starts the run as 'manual' even when the text stands in for what a webhook would bring.
        return runRecord(workflowRuns.start(workflow, { source_kind: 'manual', input_text }))
      })
    },
  )

  const status = z.enum(['draft', 'live', 'paused', 'completed', 'archived'])
  const centre = protocol.extend({
    before: cursor.optional(),
    search: key.optional(),
    workflow_status: status.optional(),
  })
  // The setting is passed as a function, so it can be looked up again after the routes are set up.
  const centreRoutes = onlyWhile(() => settings.workflowCentre)
  centreRoutes.signedIn.get('/workflow-command-centre', { query: centre }, ({ query, user }) => {
    const all = workflows.of(user)
    // Sorted from oldest to newest because a Map keeps the last value set for a key: of runs
    // accepted at 09:00 and 11:00 the later one stays. Sorting the other way would show the oldest
    // run as the latest.
    const latest = new Map(
      runsOf(user)
        .toSorted((one, other) => one.accepted_at.localeCompare(other.accepted_at))
        .map((run) => [run.workflow_id, run]),
    )
    // A filter left out is undefined and so is found in the pair, as is one equal to the
    // workflow's own status; any other value drops the workflow.
    const found = all.filter(
      ({ status: own, title }) =>
        contains(title, query.search) && [undefined, own].includes(query.workflow_status),
    )
    const newestFirst = { by: ({ updated_at }: Workflow) => updated_at, newestFirst: true }
    const page = pageOf(found, newestFirst, { limit: CENTRE_PAGE, cursor: query.before })
    // Counts runs, not workflows, so two running runs of one workflow give 2.
    const count = (...wanted: WorkflowRun['status'][]) =>
      runsOf(user).filter((run) => wanted.includes(run.status)).length
    // The summary is taken from all of the person's workflows and runs, so its numbers stay the
    // same whatever the search, status filter or page.
    return {
      items: page.items.map((workflow) => {
        const run = latest.get(workflow.id)
        return { workflow: workflowRecord(workflow), latest_run: run ? runRecord(run) : null }
      }),
      next_cursor: page.next_cursor,
      summary: {
        total: all.length,
        active: all.filter((workflow) => workflow.status === 'live').length,
        running: count('queued', 'running'),
        needs_attention: count('needs_attention'),
      },
    }
  })

  // Unlike the other routes here, this one also accepts protocol '2', and the limit has to be
  // given.
  const log = z.strictObject({
    protocol: z.enum(['2', '3']).optional(),
    limit: positiveNumber,
    workflow_id: key.optional(),
    before: cursor.optional(),
    search: key.optional(),
    run_status: z.enum(RUN_STATUSES).optional(),
  })
  signedIn.get('/workflow-runs', { query: log }, ({ query, user }) => {
    // The three filters have to hold together, and each one left out lets all runs through. The
    // title is the one noted on the run, not looked up from the workflow.
    const found = runsOf(user).filter(
      (run) =>
        contains(run.workflow_title, query.search) &&
        [undefined, run.workflow_id].includes(query.workflow_id) &&
        [undefined, run.status].includes(query.run_status),
    )
    // Orders by the time at which runs were accepted, whereas the command centre orders workflows
    // by their last update.
    const newestFirst = { by: ({ accepted_at }: WorkflowRun) => accepted_at, newestFirst: true }
    const { limit, before } = query
    const { items, next_cursor } = pageOf(found, newestFirst, { limit, cursor: before })
    return { runs: items.map(runRecord), next_cursor }
  })
}

/**
 * Ignores case. A search left out becomes the empty text, which each title contains, so nothing is
 * filtered.
 */
const contains = (title: string, search = '') => title.toLowerCase().includes(search.toLowerCase())
