/*
 * Turns a proposal to delete or restore paths into a review of its moves, or into null. Parsing
 * checks the form of the preview, compares it with the intent and the proposal, and then tests
 * that moves, targets and directories fit together and match the bound counts. The digest it
 * returns is only stated, not checked: isTrashReviewProved has to be awaited for that, because
 * hashing is asynchronous.
 */
import {
  exactly,
  filledText,
  listOf,
  nullable,
  oneOf,
  safeInteger,
  type Checked,
} from '@shared/json/checks'
import { isRecord, type JsonRecord, recordOf } from '@shared/json/records'
import { sha256 } from '@shared/sha256'
import type { ChangeProposal } from '../changeProposal'
import { canonicalJson, isSameJson } from '../exactReview/canonicalJson'
import {
  areDifferent,
  isClassification,
  isDigest,
  isPlainUuid,
  isTrashPath,
  isWithin,
} from '../exactReview/reviewValues'

const kind = oneOf(['folder', 'document', 'file_asset'])
const isTarget = exactly({
  source_path: isTrashPath,
  destination_path: isTrashPath,
  kind,
  classification: isClassification,
  linked_source_path: nullable(isTrashPath),
})
const isMove = exactly({
  source_path: isTrashPath,
  destination_path: isTrashPath,
  kind,
  node_count: safeInteger(1),
  role: oneOf(['primary', 'companion']),
  targets: listOf(isTarget),
})
const isBinding = exactly({
  version: oneOf([2]),
  sha256: isDigest,
  phase_count: safeInteger(),
  move_count: safeInteger(),
  mkdir_count: safeInteger(),
  target_count: safeInteger(1),
  review_sha256: isDigest,
})
/**
 * Two is the upper limit: a primary move and at most one companion.
 */
const areMoves = listOf(isMove, 2)
const areDirectories = listOf(isTrashPath)
type TrashMove = Checked<typeof isMove>

const TRASH_TOOLS = ['deletePath', 'restorePath'] as const
const isTrashTool = oneOf(TRASH_TOOLS)
/**
 * One of these in the preview marks a Trash proposal, and all three must be equal in preview and
 * intent.
 */
const MARKERS = ['trash_review', 'trash_binding', 'trash_directories'] as const

/** Everything that goes to the Trash or comes back from it. */
export interface TrashReview {
  operation: (typeof TRASH_TOOLS)[number]
  moves: readonly TrashMove[]
  /** To be created first. */
  directories: readonly string[]
  /**
   * As stated in the binding; isTrashReviewProved compares it with the digest of the lists above.
   */
  digest: string
}

/**
 * Either sign is enough, so a deletion without any list is still claimed here and then refused by
 * the parser.
 */
export const isTrashProposal = ({ tool_name, preview_json }: ChangeProposal): boolean =>
  isTrashTool(tool_name) || MARKERS.some((name) => Object.hasOwn(recordOf(preview_json), name))

/** Null when anything is missing, or said differently in two places. */
export function parseTrashReview(proposal: ChangeProposal): TrashReview | null {
  const preview = recordOf(proposal.preview_json)
  const intent = recordOf(proposal.intent_json)
  const { tool_name: operation } = proposal
  const { trash_review: moves, trash_directories: directories, trash_binding: binding } = preview
  // The form checks come first because the later lines read members of binding, moves and
  // directories. Each directory must lie above some destination; the added slash keeps
  // 'operations/Tr' from passing as a parent of 'operations/Trash/Old prices'.
  const isSound =
    isTrashTool(operation) &&
    preview.operation === operation &&
    intent.operation === operation &&
    preview.kind === 'manifest' &&
    proposal.preview_kind === 'manifest' &&
    preview.exact === true &&
    isBinding(binding) &&
    areMoves(moves) &&
    areDirectories(directories) &&
    binding.sha256 === preview.plan_hash &&
    isBoundTo(proposal, preview, intent.native_knowledge_write) &&
    moves.every(isWholeMove) &&
    binding.phase_count === binding.move_count + binding.mkdir_count &&
    binding.move_count === moves.length &&
    binding.mkdir_count === directories.length &&
    areTargetsComplete(moves, binding.target_count) &&
    areDifferent(directories) &&
    directories.every((directory) =>
      moves.some(({ destination_path }) => destination_path.startsWith(`${directory}/`)),
    )
  return isSound ? { operation, moves, directories, digest: binding.review_sha256 } : null
}

/** What is shown, what was bound to the proposal and what will be executed have to be one. */
function isBoundTo(proposal: ChangeProposal, preview: JsonRecord, producer: unknown): boolean {
  // A missing generation_id passes, because the preview's value is then compared with itself.
  const { generation_id } = proposal
  return (
    isRecord(producer) &&
    [...MARKERS, ...EXECUTION].every((name) => isSameJson(preview[name], producer[name])) &&
    producer.tool_name === proposal.tool_name &&
    isDigest(preview.action_hash) &&
    preview.action_hash === proposal.canonical_args_hash &&
    isDigest(preview.tool_graph_hash) &&
    isPlainUuid(preview.execution_id) &&
    isPlainUuid(preview.answer_generation) &&
    (generation_id ?? preview.answer_generation) === preview.answer_generation &&
    filledText(preview.call_id) &&
    preview.call_id === proposal.sdk_call_id &&
    safeInteger(1)(preview.policy_generation) &&
    preview.policy_generation === proposal.approval_policy_generation
  )
}

/**
 * Compared between preview and intent only for equality; the form of most of them is tested in
 * isBoundTo.
 */
const EXECUTION = [
  'plan_hash',
  'action_hash',
  'tool_graph_hash',
  'execution_id',
  'answer_generation',
  'call_id',
  'policy_generation',
] as const

/** Whether a move lists everything below it, each at the same place under the destination. */
function isWholeMove({ targets, ...move }: TrashMove, place: number): boolean {
  // The first target has to be the moved item itself. An empty list leaves it undefined, and the
  // comparison below fails.
  const [first] = targets
  // The rest of each source path is carried over to the destination. For 'operations/Old
  // prices/Spring.md' the rest is '/Spring.md', so the target must be the move's destination
  // followed by exactly that.
  return (
    move.source_path !== move.destination_path &&
    move.role === (place === 0 ? 'primary' : 'companion') &&
    targets.length === move.node_count &&
    first?.source_path === move.source_path &&
    first.kind === move.kind &&
    targets.every(
      ({ source_path, destination_path }) =>
        isWithin(source_path, move.source_path) &&
        destination_path === move.destination_path + source_path.slice(move.source_path.length),
    )
  )
}

function areTargetsComplete(moves: readonly TrashMove[], count: number): boolean {
  // Moves are taken together here, so a path may not appear in both of them, neither as a source
  // nor as a destination.
  const targets = moves.flatMap((move) => move.targets)
  return (
    targets.length === count &&
    areDifferent(targets.map(({ source_path }) => source_path)) &&
    areDifferent(targets.map(({ destination_path }) => destination_path))
  )
}

/** Whether the deployment bound exactly these moves. Never fails. */
export async function isTrashReviewProved(review: TrashReview): Promise<boolean> {
  const { moves, directories, digest } = review
  try {
    // The hashed object holds these two members and nothing else; adding one would change the
    // digest and make every review fail.
    return (await sha256(canonicalJson({ directories, moves }))) === digest
  } catch {
    // Without the means to check it, nothing is proved.
    return false
  }
}
