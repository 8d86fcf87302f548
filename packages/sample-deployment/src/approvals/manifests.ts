/*
 * Turns planned trash moves and classification changes into proposals. Each builder assembles a
 * review, adds a binding of digests and counts taken from it, and passes the same fields to
 * `proposalFor` for both the intent and the preview. The two classification builders go through
 * `classified`, while `trashProposal` also sets its own argument hash. Nothing is moved or
 * classified here; callers supply finished targets.
 */
import type { Classification, KnowledgeNode } from '../data/knowledge/nodes.ts'
import { newId } from '../ids.ts'
import { digestOf, prefixedDigestOf, type Fields } from './digests.ts'
import { proposalFor, type BlankProposal, type ChangeProposal } from './proposal.ts'

interface TrashTarget {
  source_path: string
  destination_path: string
  kind: 'folder' | 'document' | 'file_asset'
  classification: Classification | null
  linked_source_path: string | null
}

/** Into the trash or out of it: the moved items, each with all that goes along, and the folders made first. */
export function trashProposal(
  blank: BlankProposal,
  tool: 'deletePath' | 'restorePath',
  groups: readonly (readonly TrashTarget[])[],
  directories: readonly string[],
): ChangeProposal {
  // The first target stands for its whole group, so callers must put the moved item ahead of its
  // contents. Empty groups vanish but still count in `position`, so only the group at index 0 can
  // be primary.
  const moves = groups.flatMap((targets, position) => {
    const [first] = targets
    if (!first) return []
    const { destination_path, kind, source_path } = first
    const role = position === 0 ? 'primary' : 'companion'
    return { source_path, destination_path, kind, node_count: targets.length, role, targets }
  })
  const plan_hash = digestOf({ tool, moves, directories })
  // Leaves the folders out, unlike the plan hash: the same moves with and without a new trash
  // folder share this hash but not the other.
  const action_hash = digestOf({ action: tool, moves })
  // Groups of 3 and 2 targets with one new folder give 2 moves, 3 phases and 5 targets.
  // `execution_id` is new on each call and enters none of the digests.
  const shared = {
    plan_hash,
    action_hash,
    tool_graph_hash: digestOf({ graph: tool }),
    execution_id: newId(),
    answer_generation: blank.generation_id,
    call_id: blank.sdk_call_id,
    policy_generation: blank.approval_policy_generation,
    trash_review: moves,
    trash_directories: directories,
    trash_binding: {
      version: 2,
      sha256: plan_hash,
      phase_count: moves.length + directories.length,
      move_count: moves.length,
      mkdir_count: directories.length,
      target_count: groups.flat().length,
      review_sha256: digestOf({ directories, moves }),
    },
  }
  // The action hash replaces the default one, which is taken over the preview and would therefore
  // change with each `execution_id`.
  return proposalFor(
    blank,
    tool,
    { native_knowledge_write: { tool_name: tool, ...shared } },
    { operation: tool, kind: 'manifest', exact: true, ...shared },
    { canonical_args_hash: action_hash },
  )
}

export interface ClassifiedTarget extends Fields {
  path: string
  before: Classification | null
  after: Classification | null
  source_path: string | null
}

/** What both reviews of classifications say about the plan that they belong to. */
const classified = (
  blank: BlankProposal,
  tool: string,
  root: KnowledgeNode,
  review: Fields,
): ChangeProposal => {
  // The tool is hashed along with the review, so equal reviews under different tools do not share
  // a plan hash.
  const shared = {
    plan_hash: digestOf({ tool, review }),
    target_document_id: root.id,
    expected_storage_path: root.path,
    ...review,
  }
  return proposalFor(blank, tool, { native_knowledge_write: shared }, { exact: true, ...shared })
}

export function folderClassificationProposal(
  blank: BlankProposal,
  root: KnowledgeNode,
  classification: Classification,
  targets: readonly (ClassifiedTarget & { selected: boolean })[],
  manifestHash: string,
): ChangeProposal {
  const bulk_review = { version: 1, root_path: root.path, classification, targets }
  // `manifestHash` must come without a prefix, as it is added here. If three targets are selected
  // and one already has the wanted classification, eligible and affected are 3 and changed is 2.
  return classified(blank, 'classifyFolder', root, {
    bulk_review,
    bulk_binding: {
      root_node_id: root.id,
      classification,
      manifest_hash: `sha256:${manifestHash}`,
      bulk_sha256: prefixedDigestOf(bulk_review),
      authority_sha256: digestOf({ user: blank.owner_user_id }),
      eligible_count: targets.filter(({ selected }) => selected).length,
      affected_count: targets.length,
      changed_count: targets.filter(({ after, before }) => after !== before).length,
    },
  })
}

export function classificationUndoProposal(
  blank: BlankProposal,
  root: KnowledgeNode,
  original: { operationId: string; undoExpiresAt: string },
  targets: readonly ClassifiedTarget[],
): ChangeProposal {
  // The operation id and the expiry time are part of the hashed review, so another undo window
  // gives another `undo_sha256`.
  const undo_review = {
    version: 1,
    original_operation_id: original.operationId,
    original_kind: 'bulk',
    root_path: root.path,
    undo_expires_at: original.undoExpiresAt,
    targets,
  }
  return classified(blank, 'undoClassification', root, {
    undo_review,
    undo_binding: {
      root_node_id: root.id,
      undo_sha256: prefixedDigestOf(undo_review),
      authority_sha256: digestOf({ user: blank.owner_user_id }),
      original_operation_id: original.operationId,
      affected_count: targets.length,
    },
  })
}
