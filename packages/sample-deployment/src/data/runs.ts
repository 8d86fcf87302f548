/*
 * Keeps background runs in memory, each with an append-only log of events from which most of its
 * changing state follows. launch creates a run and logs its first event; after that, append
 * numbers an event, stores it, applies it to the run and then informs the listeners. Pending
 * approvals are not stored but derived from the log and the run's status. Owners live in a
 * separate map, and lookups on behalf of a person go through it.
 */
import { isoTime, type DeploymentClock } from '../clock.ts'
import { notFound } from '../http/errors.ts'
import { newId, stableId } from '../ids.ts'
import type { Person } from './people.ts'

/**
 * Feeds RUN_STATUSES, the RunStatus type and isFinished, so a new final status needs to be added
 * only here.
 */
const FINAL_STATUSES = ['succeeded', 'failed', 'cancelled', 'stopped', 'timed_out'] as const
export const RUN_STATUSES = [
  'queued',
  'running',
  'waiting_for_approval',
  ...FINAL_STATUSES,
] as const
export type RunStatus = (typeof RUN_STATUSES)[number]

interface RunScope {
  space_ids: string[]
  access: 'read_only' | 'read_write'
}

interface RunArtifact {
  id: string
  run_id: string
  filename: string
  media_type: string
  size: number
  provenance: Record<string, string | number> | null
  loomwell_destination_path: string | null
  created_at: string
}

interface RunDocumentDiff {
  document_id: string
  canonical_path: string
  revision_before: string | null
  revision_after: string
  has_intervening_writers: boolean
  created_at: string
  updated_at: string
}

/** The whole state of one background run, with exactly the keys that clients admit. */
export interface Run {
  id: string
  conversation_id: string
  parent_turn_id: string
  parent_generation: number
  launch_order: number
  alias: string
  alias_catalogue_version: number
  agent_selector: string
  agent_definition_id: string | null
  agent_name: string
  agent_deleted: boolean
  identity_color_key: string
  identity_palette_version: number
  status: RunStatus
  task: string
  requested_scope: RunScope
  effective_scope: RunScope
  model: { provider: string; model: string }
  thinking: { level: string }
  delegated_result: string | null
  delegated_error: string | null
  /**
   * Equals the number of events logged for the run: 0 only until launch logs the first.
   */
  event_seq: number
  /**
   * Taken from the latest output_delta event, whose sender numbers the output; unlike event_seq,
   * it is not counted here.
   */
  output_seq: number
  working_list_cleared_at: string | null
  parent_active: boolean
  created_at: string
  updated_at: string
  /**
   * Set when a status event brings a final status, and null again if a later one leaves it.
   */
  completed_at: string | null
  artifacts: RunArtifact[]
  document_diffs: RunDocumentDiff[]
}

/** The shapes that the `data` of each kind of event has. */
interface RunEventData {
  status: { status: RunStatus }
  activity: {
    tool: string
    group: string | null
    state?: 'running' | 'succeeded' | 'failed'
    operation_id?: string
  }
  artifact: {
    artifact: {
      ok: true
      artifact_id: string
      filename: string
      media_type: string
      size: number
      source_workspace_path: string
      created_at: string
      run_status: RunStatus
    }
  }
  output_delta: { delta: string; output_seq: number }
  approval: {
    approval_id: string
    tool_call_id: string
    action_hash: string
    policy_generation: number
    state: 'pending' | 'allowed' | 'denied' | 'superseded' | 'expired'
    message: string
  }
  steering: { message: string }
  result: { final_response: string }
  error: { code: string; message: string; retryable: boolean }
  reasoning_summary: { text: string; attempt: number }
  attempt_reset: { attempt: number; reason: 'steering' | 'provider_recovery' }
}

/**
 * With the default parameter, kind and data are independent unions, so testing kind does not
 * narrow data. That is why the code below also checks for keys with "in".
 */
export interface RunEvent<Kind extends keyof RunEventData = keyof RunEventData> {
  id: string
  run_id: string
  event_seq: number
  kind: Kind
  data: RunEventData[Kind]
  created_at: string
}

/** An approval that waits for a person, as its card reads it. */
interface RunApproval {
  id: string
  run_id: string
  parent_turn_id: string
  tool_call_id: string
  action_hash: string
  policy_generation: number
  safe_preview: { operation: string; kind: string; summary: string } & Record<string, unknown>
  state: 'pending'
  created_at: string
  updated_at: string
  /** Binds a plan for documents to what the card shows. */
  envelope_sha256?: string
  exact_hash?: string
  expires_at?: string
  execution_id?: string
  answer_generation?: string
  owner_user_id?: string
  conversation_id?: string
}

/** What an approval says besides its event, when it shows a whole plan. */
type RunReview = Pick<RunApproval, 'safe_preview'> & Partial<RunApproval>

/**
 * What a caller of launch must supply; the rest of the run starts from fixed or derived values.
 */
type NewRun = Pick<
  Run,
  'conversation_id' | 'parent_turn_id' | 'alias' | 'agent_selector' | 'agent_name' | 'task'
>

export interface RunStore {
  readonly runs: Run[]
  /**
   * The run comes back with its queued event already logged and announced.
   */
  launch(run: NewRun, owner: Person): Run
  run(id: string, user: Person): Run
  of(user: Person): Run[]
  /**
   * Gives an empty list for an id without a log, and checks no owner; run does that.
   */
  events(runId: string): readonly RunEvent[]
  /** Adds the next event of a run, changes the run by it, and tells the listeners. */
  append<Kind extends keyof RunEventData>(run: Run, kind: Kind, data: RunEventData[Kind]): RunEvent
  /** Hears of every event of every run, after the run has changed. */
  onEvent(listener: (run: Run, event: RunEvent) => void): () => void
  /** Takes a run off the working list. */
  clear(run: Run): void
  /** Hears of a run whose status has changed, or that was cleared. */
  onStatus(listener: (run: Run) => void): () => void
  /** Has everybody who follows a run begin anew with it. */
  resync(run: Run): void
  onResync(listener: (run: Run) => void): () => void
  pendingApprovals(conversationId: string): RunApproval[]
  /** The plans that approvals show, by the approval's id. */
  readonly reviews: Map<string, RunReview>
}

/**
 * Uses some because the includes of this narrower tuple would not accept every RunStatus as its
 * argument.
 */
export const isFinished = (status: RunStatus): boolean =>
  FINAL_STATUSES.some((final) => final === status)

const COLOURS = ['teal', 'amber', 'violet', 'rose', 'sky', 'lime']

/**
 * Rebuilds the card from the latest approval event, and only while the run is waiting for
 * approval. Once the status moves on, the approval disappears from the list without anything being
 * deleted.
 */
function pendingApproval(
  run: Run,
  events: readonly RunEvent[],
  reviews: ReadonlyMap<string, RunReview>,
): RunApproval | null {
  const asked = events.findLast(({ kind }) => kind === 'approval')
  if (run.status !== 'waiting_for_approval' || !asked || !('approval_id' in asked.data)) return null
  const { approval_id, tool_call_id, action_hash, policy_generation, message } = asked.data
  // The review is spread last, so a stored plan replaces the generic safe_preview and any other
  // field that it names. Without a review, the event's message serves as the summary.
  return {
    id: approval_id,
    run_id: run.id,
    parent_turn_id: run.parent_turn_id,
    tool_call_id,
    action_hash,
    policy_generation,
    safe_preview: { operation: 'controlled_action', kind: 'other', summary: message },
    state: 'pending',
    created_at: asked.created_at,
    updated_at: asked.created_at,
    ...reviews.get(approval_id),
  }
}

export function createRunStore(clock: DeploymentClock): RunStore {
  const now = () => isoTime(clock.now())
  // Kept outside Run because a run has exactly the keys that clients admit, and an owner is not
  // among them.
  const owners = new Map<string, string>()
  // append replaces a run's array instead of pushing to it, so a list obtained from events earlier
  // stays as it was.
  const logs = new Map<string, RunEvent[]>()
  const listeners = new Set<(run: Run, event: RunEvent) => void>()
  const statusListeners = new Set<(run: Run) => void>()
  const resyncListeners = new Set<(run: Run) => void>()
  const tellStatus = (run: Run) => statusListeners.forEach((listener) => listener(run))

  /** What an event means for the run that it belongs to. */
  function apply(run: Run, { kind, data }: RunEvent) {
    // Most kinds are recognised by a key that only their data has. A message, however, also occurs
    // in approval and steering events, so the error case below must test the kind too.
    if (kind === 'status' && 'status' in data) {
      run.status = data.status
      run.completed_at = isFinished(data.status) ? now() : null
    }
    if ('artifact' in data) {
      const { artifact_id: id, created_at, filename, media_type, size } = data.artifact
      const place = { provenance: { kind: 'output' }, loomwell_destination_path: null }
      run.artifacts.push({ id, run_id: run.id, filename, media_type, size, ...place, created_at })
    }
    if ('output_seq' in data) run.output_seq = data.output_seq
    if ('final_response' in data) run.delegated_result = data.final_response
    if (kind === 'error' && 'message' in data) run.delegated_error = data.message
  }

  const store: RunStore = {
    runs: [],
    reviews: new Map(),
    launch(given, owner) {
      // Counted across the whole conversation and before the new run is added. With two earlier
      // runs the third gets launch_order 3 and colour index 2, violet; the seventh run starts over
      // at teal.
      const siblings = store.runs.filter((run) => run.conversation_id === given.conversation_id)
      const run: Run = {
        id: newId(),
        parent_generation: 1,
        launch_order: siblings.length + 1,
        alias_catalogue_version: 1,
        agent_definition_id: stableId(`agent ${given.agent_selector}`),
        agent_deleted: false,
        identity_color_key: COLOURS[siblings.length % COLOURS.length] ?? 'teal',
        identity_palette_version: 1,
        status: 'queued',
        requested_scope: { space_ids: [], access: 'read_only' },
        effective_scope: { space_ids: [], access: 'read_only' },
        model: { provider: 'Northlight AI', model: 'lumen-2' },
        thinking: { level: 'medium' },
        delegated_result: null,
        delegated_error: null,
        event_seq: 0,
        output_seq: 0,
        working_list_cleared_at: null,
        parent_active: true,
        created_at: now(),
        updated_at: now(),
        completed_at: null,
        artifacts: [],
        document_diffs: [],
        ...given,
      }
      store.runs.push(run)
      // The run and its owner must be registered before append, because the listeners called from
      // there may look the run up for its owner.
      owners.set(run.id, owner.id)
      store.append(run, 'status', { status: 'queued' })
      return run
    },
    run(id, user) {
      const run = store.runs.find((each) => each.id === id)
      // Somebody else's run gives the same error as an unknown id, so its existence is not
      // revealed.
      if (!run || owners.get(id) !== user.id) throw notFound('No such run')
      return run
    },
    of: (user) => store.runs.filter(({ id }) => owners.get(id) === user.id),
    events: (runId) => logs.get(runId) ?? [],
    // The order is part of the contract: log, sequence number and run are up to date before any
    // listener is called, so a listener can read all three. Status listeners come last, after the
    // event listeners. Numbers start at 1 and have no gaps, since each is the log's length plus
    // one.
    append(run, kind, data) {
      const log = logs.get(run.id) ?? []
      const event: RunEvent = {
        id: newId(),
        run_id: run.id,
        event_seq: log.length + 1,
        kind,
        data,
        created_at: now(),
      }
      logs.set(run.id, [...log, event])
      run.event_seq = event.event_seq
      run.updated_at = event.created_at
      apply(run, event)
      listeners.forEach((listener) => listener(run, event))
      if (kind === 'status') tellStatus(run)
      return event
    },
    onEvent(listener) {
      listeners.add(listener)
      // The returned function ends the subscription; void drops the boolean that delete gives.
      return () => void listeners.delete(listener)
    },
    clear(run) {
      // Clearing again keeps the first time, though the status listeners are told once more.
      run.working_list_cleared_at ??= now()
      tellStatus(run)
    },
    onStatus(listener) {
      statusListeners.add(listener)
      return () => void statusListeners.delete(listener)
    },
    // Changes nothing in the run and logs no event; it only passes the run to the listeners.
    resync: (run) => resyncListeners.forEach((listener) => listener(run)),
    onResync(listener) {
      resyncListeners.add(listener)
      return () => void resyncListeners.delete(listener)
    },
    // At most one approval per run; a null becomes an empty array, which flatMap drops.
    pendingApprovals: (conversationId) =>
      store.runs
        .filter((run) => run.conversation_id === conversationId)
        .flatMap((run) => pendingApproval(run, store.events(run.id), store.reviews) ?? []),
  }
  return store
}
