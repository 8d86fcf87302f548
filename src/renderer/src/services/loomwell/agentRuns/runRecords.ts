import { isRfc4122Uuid } from '@shared/ids/uuid'
import {
  exactly,
  filledText,
  flag,
  listOf,
  nullable,
  oneOf,
  where,
  wholeNumber,
  type Checked,
} from '@shared/json/checks'
import { isTimestamp } from './timestamps'

const RUN_STATUSES = [
  'queued',
  'running',
  'waiting_for_approval',
  'succeeded',
  'failed',
  'cancelled',
  'stopped',
  'timed_out',
] as const
export type RunStatus = (typeof RUN_STATUSES)[number]

const ENDED: ReadonlySet<RunStatus> = new Set([
  'succeeded',
  'failed',
  'cancelled',
  'stopped',
  'timed_out',
])
export const isTerminalRunStatus = (status: RunStatus): boolean => ENDED.has(status)

export const runStatus = oneOf(RUN_STATUSES)

const unique = (texts: readonly string[]) => new Set(texts).size === texts.length

/** The spaces that a run may reach. */
const scope = exactly({
  space_ids: where(listOf(isRfc4122Uuid), unique),
  access: oneOf(['read_only', 'read_write']),
})
export type AgentRunScope = Checked<typeof scope>

/** Where an artifact came from: whichever of these facts the deployment knows. */
const provenance = nullable(
  exactly(
    {},
    {
      filename: filledText,
      media_type: filledText,
      path: filledText,
      loomwell_destination_path: filledText,
      source: filledText,
      tool: filledText,
      kind: filledText,
      content_type: filledText,
      document_id: filledText,
      asset_id: filledText,
      file_id: filledText,
      sha256: filledText,
      checksum: filledText,
      size: wholeNumber(),
      byte_count: wholeNumber(),
    },
  ),
)

const artifactMembers = {
  id: isRfc4122Uuid,
  run_id: isRfc4122Uuid,
  filename: filledText,
  media_type: filledText,
  size: wholeNumber(),
  provenance,
  loomwell_destination_path: nullable(filledText),
  created_at: isTimestamp,
}

const artifact = exactly(artifactMembers)

/** An artifact as the result of a run lists it. */
export const resultArtifact = exactly(artifactMembers, {
  artifact_id: filledText,
  file_id: nullable(filledText),
  source_workspace_path: nullable(filledText),
  state: oneOf(['ready']),
  run_status: runStatus,
})

/** An artifact as the events of a run name it. */
export const artifactHandle = exactly(
  {
    ok: oneOf([true]),
    artifact_id: filledText,
    filename: filledText,
    media_type: filledText,
    size: wholeNumber(),
    source_workspace_path: filledText,
    created_at: isTimestamp,
    run_status: runStatus,
  },
  { file_id: nullable(filledText) },
)

/** A document of the knowledge store that a run changed. */
const documentDiff = exactly({
  document_id: filledText,
  canonical_path: filledText,
  revision_before: nullable(filledText),
  revision_after: filledText,
  has_intervening_writers: flag,
  created_at: isTimestamp,
  updated_at: isTimestamp,
})

const projection = exactly({
  id: isRfc4122Uuid,
  conversation_id: isRfc4122Uuid,
  /** The chat turn that launched the run. */
  parent_turn_id: isRfc4122Uuid,
  parent_generation: wholeNumber(),
  launch_order: wholeNumber(1),
  alias: filledText,
  alias_catalogue_version: wholeNumber(),
  agent_selector: filledText,
  agent_definition_id: nullable(isRfc4122Uuid),
  agent_name: filledText,
  agent_deleted: flag,
  identity_color_key: filledText,
  identity_palette_version: wholeNumber(),
  status: runStatus,
  task: filledText,
  requested_scope: scope,
  effective_scope: scope,
  model: exactly({ provider: filledText, model: filledText }),
  thinking: exactly({ level: oneOf(['none', 'minimal', 'low', 'medium', 'high', 'xhigh']) }),
  /** What the run handed back to the turn that launched it. */
  delegated_result: nullable(filledText),
  delegated_error: nullable(filledText),
  /** The number of the run's last event. */
  event_seq: wholeNumber(),
  output_seq: wholeNumber(),
  /** When the person took the run off the working list. */
  working_list_cleared_at: nullable(isTimestamp),
  parent_active: flag,
  created_at: isTimestamp,
  updated_at: isTimestamp,
  completed_at: nullable(isTimestamp),
  artifacts: listOf(artifact),
  document_diffs: listOf(documentDiff),
})
export type AgentRun = Checked<typeof projection>

export const isAgentRun = where(
  projection,
  (run) =>
    (run.delegated_result !== null) === (run.status === 'succeeded') &&
    (run.delegated_error !== null) === (run.status === 'failed' || run.status === 'timed_out'),
)

/** The part of a run that the status feed of its conversation carries. */
export const statusSummary = exactly({
  id: isRfc4122Uuid,
  parent_turn_id: isRfc4122Uuid,
  parent_generation: wholeNumber(),
  launch_order: wholeNumber(1),
  alias: filledText,
  alias_catalogue_version: wholeNumber(),
  agent_name: filledText,
  identity_color_key: filledText,
  identity_palette_version: wholeNumber(),
  status: runStatus,
  working_list_cleared_at: nullable(isTimestamp),
  parent_active: flag,
  event_high_water: wholeNumber(),
  updated_at: isTimestamp,
})
export type AgentRunStatusSummary = Checked<typeof statusSummary>

/** A run as REST answers it; its timestamps stay as they were sent. */
export const parseWireProjection = (value: unknown): AgentRun | null =>
  isAgentRun(value) ? value : null
