/*
 * Builds complete, valid proposals for the tests, with the same facts repeated wherever the
 * parsers compare them. Each builder puts its nested records together, lets an optional callback
 * alter them in place, and then fills the preview and the intent. The moment of that callback
 * decides which digests still fit: those computed earlier keep describing the unaltered data,
 * those computed later cover the alteration. Ids and digests are derived from small numbers and
 * names, so equal arguments give equal values across records.
 */
import { createHash } from 'node:crypto'
import type { JsonRecord } from '@shared/json/records'
import type { ChangeProposal } from '../changeProposal'

/** Proposals as a deployment makes them. They are hashed here by other means than in the cards. */

export const id = (number: number): string =>
  `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`

const sha256 = (text: string) => createHash('sha256').update(text, 'utf8').digest('hex')
/**
 * Gives a well-formed digest for a name where no content has to be hashed. The same name gives the
 * same digest, which is how action_hash and canonical_args_hash come to match.
 */
export const someDigest = (name: string): string => sha256(name)

/**
 * Key order must not influence a digest. The replacer also runs on the members of the objects it
 * returns, so nested objects are sorted as well, while arrays keep their order: {b: 1, a: [2, 1]}
 * becomes {"a":[2,1],"b":1}.
 */
const sortedText = (value: unknown): string =>
  JSON.stringify(value, (_, member: unknown) =>
    typeof member === 'object' && member !== null && !Array.isArray(member)
      ? Object.fromEntries(Object.entries(member).sort(([one], [other]) => (one < other ? -1 : 1)))
      : member,
  )

/**
 * Owner and part go in front of the value, closed by a zero character, so the same value hashes
 * differently as an intent and as a preview, or for child and main.
 */
const digest = (owner: string, part: string, value: unknown) =>
  sha256(`loomwell.${owner}-knowledge.${part}.v1\0${sortedText(value)}`)

/**
 * The Trash review is hashed without such a prefix, just as isTrashReviewProved does it.
 */
const plainDigest = (value: unknown): string => sha256(sortedText(value))

/**
 * The fraction has six digits, more than the milliseconds a JavaScript Date can hold.
 */
const EXPIRES = '2099-01-01T00:00:00.123456Z'

/**
 * Default effect of both knowledge builders. It is one object for the whole module, so the
 * builders clone it into the envelope before a callback can write to it.
 */
export const editEffect = {
  action: 'write_document',
  destination_path: 'engineering/Open points.md',
  operation: 'editDocument',
  node_id: id(50),
  revision: '18',
  before: 'Prices\nPhotos\n',
  after: 'Prices for resellers\nPhotos\n',
  requested_classification: null,
}

/**
 * Members left out take the defaults of the builder, which child and main proposals share.
 */
export interface Plan {
  /**
   * An empty list is kept as it is, since defaults replace only undefined.
   */
  effects?: readonly JsonRecord[]
  tool?: string
  expires?: string
  /** Changes the envelope before it is hashed, so that only its own rules can refuse it. */
  change?: (envelope: JsonRecord) => void
}

export function childProposal({
  effects = [editEffect],
  tool = 'editDocument',
  expires = EXPIRES,
  change,
}: Plan = {}): ChangeProposal {
  // These values go into the envelope's identity and into the identity in intent_json, and several
  // of them into the proposal's own members, so one edit here keeps all places equal.
  const shared = {
    proposal_id: id(1),
    run_id: id(2),
    execution_id: id(3),
    answer_generation: id(4),
    owner_user_id: id(5),
    conversation_id: id(6),
    parent_turn_id: id(7),
    call_id: 'call-1',
    policy_generation: 3,
    expires_at: expires,
  }
  // The operation follows the tool, so a test that passes another tool still gets an intent that
  // names it.
  const intent = {
    surface: 'loomwell',
    operation: tool,
    arguments_sha256: someDigest('arguments'),
    action_hash: someDigest('action'),
    plan_sha256: someDigest('plan'),
  }
  const preview = { path: 'engineering/Open points.md', replacements: 1 }
  // The three part digests are taken from the values before the callback runs. The phase count is
  // 1 with effects and 0 without, whereas the main builder always has one phase.
  const envelope: JsonRecord = {
    version: 1,
    identity: {
      ...shared,
      operation_id: someDigest('operation'),
      descriptor_sha256: someDigest('descriptor'),
    },
    intent,
    preview,
    review: structuredClone(effects),
    binding: {
      algorithm: 'sha256',
      intent_sha256: digest('child', 'intent', intent),
      preview_sha256: digest('child', 'preview', preview),
      review_sha256: digest('child', 'review', effects),
      phase_count: effects.length > 0 ? 1 : 0,
      effect_count: effects.length,
    },
  }
  // A change to intent, preview or review no longer fits its part digest, but envelope_sha256 is
  // computed afterwards and therefore covers whatever the callback leaves.
  change?.(envelope)
  return {
    id: shared.proposal_id,
    conversation_id: shared.conversation_id,
    turn_id: shared.parent_turn_id,
    tool_name: tool,
    intent: 'native_child_knowledge',
    preview_kind: 'native_child_knowledge',
    canonical_args_hash: someDigest('action'),
    sdk_call_id: shared.call_id,
    approval_policy_generation: shared.policy_generation,
    expires_at: expires,
    state: 'pending_human',
    preview_json: { native_child_knowledge: envelope },
    intent_json: {
      requester_display_name: 'Scout',
      native_child_knowledge_identity: {
        ...shared,
        envelope_sha256: digest('child', 'envelope', envelope),
        exact_hash: someDigest('exact'),
      },
    },
  }
}

/**
 * Differs from the child builder in its descriptor, which stands in both the envelope and the
 * intent and is covered by digests of its own.
 */
export function mainProposal({
  effects = [editEffect],
  tool = 'editDocument',
  expires = EXPIRES,
  change,
}: Plan = {}): ChangeProposal {
  const intent = {
    surface: 'loomwell',
    operation: tool,
    arguments_sha256: someDigest('arguments'),
    action_hash: someDigest('action'),
    plan_sha256: someDigest('plan'),
  }
  const preview = { path: 'engineering/Open points.md' }
  // Spread into the descriptor and the binding, because the parser requires these four digests to
  // be equal in both.
  const digests = {
    intent_sha256: digest('main', 'intent', intent),
    preview_sha256: digest('main', 'preview', preview),
    review_sha256: digest('main', 'review', effects),
    resource_manifest_sha256: someDigest('resources'),
  }
  // Spread into the descriptor and the identity, which the parser compares member by member. The
  // authorization id is id(1), the id of the proposal itself.
  const repeated = {
    authorization: { kind: 'proposal', id: id(1) },
    execution_id: id(3),
    turn_id: id(7),
    answer_generation: id(4),
    operation_id: someDigest('operation'),
    call_id: 'call-1',
    owner_user_id: id(5),
    conversation_id: id(6),
    context_epoch: 2,
    policy_generation: 3,
    expires_at: expires,
  }
  // Has to be finished before the envelope is built, since the identity there holds a digest of
  // it.
  const descriptor = {
    ...repeated,
    ...digests,
    version: 1,
    kind: 'native_main_knowledge',
    source_sha256: someDigest('source'),
    scope_sha256: someDigest('scope'),
    graph_sha256: someDigest('graph'),
    approval_mode: 'manual',
    tool_name: tool,
    arguments_sha256: intent.arguments_sha256,
    action_hash: intent.action_hash,
    plan_sha256: intent.plan_sha256,
    created_at: '2026-01-05T09:00:00Z',
  }
  // The envelope holds this descriptor object itself, and so does intent_json below. A callback
  // that writes into it alters both, while descriptor_sha256 keeps the earlier value; one that
  // replaces it alters only the envelope. The single phase has ordinal 0 and no dependencies, as
  // the parser demands of the first place.
  const envelope: JsonRecord = {
    version: 1,
    kind: 'native_main_knowledge',
    descriptor,
    identity: { ...repeated, descriptor_sha256: digest('main', 'descriptor', descriptor) },
    intent,
    resources: [{ family: 'document', sha256: someDigest('resource') }],
    phases: [
      {
        ordinal: 0,
        kind: 'loomwell_document_cas',
        dependencies: [],
        original_binding_sha256: someDigest('phase'),
      },
    ],
    preview,
    review: structuredClone(effects),
    binding: {
      ...digests,
      algorithm: 'sha256',
      phase_graph_sha256: someDigest('phases'),
      phase_count: 1,
      effect_count: effects.length,
    },
  }
  // Runs before exact_hash is computed, so that digest fits the altered envelope and a refusal has
  // to come from another rule.
  change?.(envelope)
  return {
    id: id(1),
    conversation_id: id(6),
    turn_id: id(7),
    tool_name: tool,
    intent: 'native_main_knowledge',
    preview_kind: 'native_main_knowledge',
    canonical_args_hash: someDigest('action'),
    sdk_call_id: 'call-1',
    approval_policy_generation: 3,
    generation_id: id(4),
    expires_at: expires,
    state: 'pending_human',
    preview_json: { kind: 'native_main_knowledge', exact: true, native_main_knowledge: envelope },
    intent_json: {
      _native_main_knowledge: {
        operation_id: repeated.operation_id,
        descriptor,
        exact_hash: digest('main', 'proposal', { descriptor, envelope }),
      },
    },
  }
}

/** Moves a folder with two documents to the Trash. */
export function trashProposal(change?: (preview: JsonRecord) => void): ChangeProposal {
  // The name is the part of the path below the folder, so '/Spring.md' goes from 'operations/Old
  // prices/Spring.md' to 'operations/Trash/Old prices/Spring.md'. An empty name is the folder
  // itself, which gets no classification.
  const target = (name: string, kind: string) => ({
    source_path: `operations/Old prices${name}`,
    destination_path: `operations/Trash/Old prices${name}`,
    kind,
    classification: name ? 'internal' : null,
    linked_source_path: null,
  })
  // The folder counts as a target of its own and comes first, so two files below it make a
  // node_count of 3.
  const moves = [
    {
      source_path: 'operations/Old prices',
      destination_path: 'operations/Trash/Old prices',
      kind: 'folder',
      node_count: 3,
      role: 'primary',
      targets: [
        target('', 'folder'),
        target('/Spring.md', 'document'),
        target('/Tiers.webp', 'file_asset'),
      ],
    },
  ]
  // The counts depend on one another: one move and one directory make two phases. The digest in
  // the binding is that of the plan, and the review digest covers the directories together with
  // the moves.
  const execution = {
    plan_hash: someDigest('plan'),
    action_hash: someDigest('action'),
    tool_graph_hash: someDigest('tools'),
    execution_id: id(3),
    answer_generation: id(4),
    call_id: 'call-1',
    policy_generation: 3,
    trash_review: moves,
    trash_directories: ['operations/Trash'],
    trash_binding: {
      version: 2,
      sha256: someDigest('plan'),
      phase_count: 2,
      move_count: 1,
      mkdir_count: 1,
      target_count: 3,
      review_sha256: plainDigest({ directories: ['operations/Trash'], moves }),
    },
  }
  const shared: JsonRecord = structuredClone(execution)
  // The review digest is already fixed here, so an altered target can still parse but fails the
  // proof.
  change?.(shared)
  return {
    id: id(1),
    conversation_id: id(6),
    turn_id: id(7),
    tool_name: 'deletePath',
    preview_kind: 'manifest',
    canonical_args_hash: someDigest('action'),
    sdk_call_id: 'call-1',
    approval_policy_generation: 3,
    expires_at: EXPIRES,
    state: 'pending_human',
    preview_json: { operation: 'deletePath', kind: 'manifest', exact: true, ...shared },
    intent_json: {
      operation: 'deletePath',
      surface: 'loomwell',
      native_knowledge_write: { ...structuredClone(shared), tool_name: 'deletePath' },
    },
  }
}

/** Classifies a folder; one document elsewhere follows. */
export function folderProposal(change?: (preview: JsonRecord) => void): ChangeProposal {
  // A target with a source_path follows another document, so it is marked as not selected.
  const target = (path: string, before: string | null, source_path: string | null = null) => ({
    path,
    before,
    after: 'confidential',
    source_path,
    selected: source_path === null,
  })
  // Partners.md and Costs.md are selected, which makes 2 eligible, and the linked table brings the
  // affected to 3. Costs.md is confidential already, so only 2 change. The digests are made from
  // names, not from the targets.
  const shared: JsonRecord = {
    plan_hash: someDigest('plan'),
    expected_storage_path: 'operations/Prices',
    target_document_id: id(9),
    bulk_review: {
      version: 1,
      root_path: 'operations/Prices',
      classification: 'confidential',
      targets: [
        target('operations/Prices/Partners.md', 'internal'),
        target('brand/Price table.webp', null, 'operations/Prices/Partners.md'),
        target('operations/Prices/Costs.md', 'confidential'),
      ],
    },
    bulk_binding: {
      root_node_id: id(9),
      classification: 'confidential',
      manifest_hash: `sha256:${someDigest('manifest')}`,
      bulk_sha256: `sha256:${someDigest('bulk')}`,
      authority_sha256: someDigest('authority'),
      eligible_count: 2,
      affected_count: 3,
      changed_count: 2,
    },
  }
  // Runs before the copies are made, so the preview and the intent both show the change.
  change?.(shared)
  return reviewedProposal('classifyFolder', shared)
}

/** Takes a classification back. */
export function undoProposal(change?: (preview: JsonRecord) => void): ChangeProposal {
  // The before and after values run opposite to a classification: the linked table goes from
  // confidential back to null. The original operation id stands in the review and in the binding,
  // and both targets are counted as affected.
  const shared: JsonRecord = {
    plan_hash: someDigest('plan'),
    expected_storage_path: 'operations/Prices',
    target_document_id: id(9),
    undo_review: {
      version: 1,
      original_operation_id: 'op-7f31c2',
      original_kind: 'bulk',
      root_path: 'operations/Prices',
      undo_expires_at: '2027-01-07T09:30:00Z',
      targets: [
        {
          path: 'operations/Prices/Partners.md',
          before: 'confidential',
          after: 'internal',
          source_path: null,
        },
        {
          path: 'brand/Price table.webp',
          before: 'confidential',
          after: null,
          source_path: 'operations/Prices/Partners.md',
        },
      ],
    },
    undo_binding: {
      root_node_id: id(9),
      undo_sha256: `sha256:${someDigest('undo')}`,
      authority_sha256: someDigest('authority'),
      original_operation_id: 'op-7f31c2',
      affected_count: 2,
    },
  }
  change?.(shared)
  return reviewedProposal('undoClassification', shared)
}

/**
 * The intent gets a deep copy, so a test can reorder its targets without touching the preview. As
 * a constant declared below its callers, it can be used only once the module has been evaluated.
 */
const reviewedProposal = (tool: string, shared: JsonRecord): ChangeProposal => ({
  id: id(1),
  conversation_id: id(6),
  turn_id: id(7),
  tool_name: tool,
  preview_kind: 'manifest',
  expires_at: EXPIRES,
  state: 'pending_human',
  preview_json: { exact: true, ...shared },
  intent_json: { surface: 'loomwell', native_knowledge_write: structuredClone(shared) },
})

/** Sets a member deep inside, named like "binding.phase_count" or "review.0.after". */
export const setting =
  (path: string, value: unknown) =>
  (record: JsonRecord): void => {
    const names = path.split('.')
    // A path without dots leaves no names to walk, so the member is set on the record itself.
    const last = names.pop() ?? ''
    let place: JsonRecord = record
    // Array places work as names too: 'review.0.after' walks to review, then to its first entry,
    // and sets after there. A missing step in between throws, while an unknown last name is simply
    // added, which is how tests add members that should not be there.
    for (const name of names) place = place[name] as JsonRecord
    place[last] = value
  }
