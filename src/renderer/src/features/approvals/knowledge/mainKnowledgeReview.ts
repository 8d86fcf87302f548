/*
 * Recognises proposals of one kind and turns their JSON into a review that can be shown, or into
 * null. The checks at the top settle the shape of each record; the parser then compares the copies
 * of the same facts held by the envelope, the intent and the proposal itself. No digest is
 * computed in that synchronous stage. The returned review carries a verify step that hashes the
 * same envelope that was parsed, so a parsed review agrees with itself but is not proved until
 * verify has been awaited.
 */
import {
  anything,
  exactly,
  filledText,
  listOf,
  oneOf,
  safeInteger,
  text,
  type Checked,
} from '@shared/json/checks'
import { isRecord, type JsonRecord } from '@shared/json/records'
import type { ChangeProposal } from '../changeProposal'
import { isSameJson } from '../exactReview/canonicalJson'
import { readInstant, readServerTime } from '../exactReview/instants'
import { haveDigests, reviewDigest } from '../exactReview/reviewDigest'
import { isDigest, isIdentifier, isReviewJson } from '../exactReview/reviewValues'
import { boundParts, isPlanIntent, type ParseKnowledgeReview, planBinding } from './knowledgeReview'
import { isMainEffect } from './mainEffects'

const KIND = 'native_main_knowledge'
const kind = oneOf([KIND])
const version = oneOf([1])

/**
 * An unlisted member makes the descriptor invalid. The times are plain text here and are read
 * later, in isOfProposal.
 */
const isDescriptor = exactly({
  version,
  kind,
  execution_id: isIdentifier,
  owner_user_id: isIdentifier,
  conversation_id: isIdentifier,
  turn_id: isIdentifier,
  answer_generation: isIdentifier,
  context_epoch: safeInteger(),
  source_sha256: isDigest,
  scope_sha256: isDigest,
  graph_sha256: isDigest,
  approval_mode: oneOf(['manual']),
  authorization: exactly({ kind: oneOf(['proposal']), id: isIdentifier }),
  operation_id: isDigest,
  call_id: filledText,
  tool_name: text,
  arguments_sha256: isDigest,
  action_hash: isDigest,
  plan_sha256: isDigest,
  resource_manifest_sha256: isDigest,
  policy_generation: safeInteger(1),
  created_at: text,
  expires_at: text,
  intent_sha256: isDigest,
  preview_sha256: isDigest,
  review_sha256: isDigest,
})
type Descriptor = Checked<typeof isDescriptor>

/**
 * Only the form of a phase is tested here. Whether its ordinal and dependencies suit its place in
 * the list is decided by the parser.
 */
const isPhase = exactly({
  ordinal: safeInteger(),
  kind: oneOf([
    'loomwell_mkdir',
    'loomwell_copy',
    'loomwell_file_pointer_create',
    'loomwell_document_cas',
    'loomwell_trash_move',
    'hollin_asset_materialize',
    'hollin_grant_batch',
    'hollin_cleanup',
  ]),
  dependencies: listOf(safeInteger()),
  original_binding_sha256: isDigest,
})

/**
 * The identity members accept anything because the parser compares each of them with the strictly
 * checked descriptor. Only descriptor_sha256 has no counterpart there, so its form is tested here.
 */
const isEnvelope = exactly({
  version,
  kind,
  descriptor: isDescriptor,
  /** Repeated from the descriptor, so that the plan cannot belong to another execution. */
  identity: exactly({
    authorization: anything,
    execution_id: anything,
    turn_id: anything,
    answer_generation: anything,
    operation_id: anything,
    call_id: anything,
    owner_user_id: anything,
    conversation_id: anything,
    context_epoch: anything,
    policy_generation: anything,
    expires_at: anything,
    descriptor_sha256: isDigest,
  }),
  intent: isPlanIntent,
  resources: listOf(exactly({ family: text, sha256: isDigest })),
  phases: listOf(isPhase),
  preview: isRecord,
  review: listOf(anything),
  binding: exactly({
    ...planBinding,
    resource_manifest_sha256: isDigest,
    phase_graph_sha256: isDigest,
  }),
})

const isWrapper = exactly({ kind, exact: oneOf([true]), [KIND]: anything })
const isSource = exactly({ operation_id: isDigest, descriptor: anything, exact_hash: isDigest })

/** Whether the agent of a chat wants to change the knowledge store. */
export const isMainKnowledgeProposal = (proposal: ChangeProposal): boolean => {
  // One mark is enough, and an own member counts whatever its value. A damaged proposal can
  // therefore still be claimed by this kind while the parser answers null for it.
  const { intent, preview_kind, preview_json: shown, intent_json: intended } = proposal
  return (
    intent === KIND ||
    preview_kind === KIND ||
    (isRecord(shown) && (shown.kind === KIND || Object.hasOwn(shown, KIND))) ||
    (isRecord(intended) && Object.hasOwn(intended, `_${KIND}`))
  )
}

function isOfProposal(descriptor: Descriptor, proposal: ChangeProposal): boolean {
  // Without a generation_id the descriptor's value is compared with itself and passes; one that is
  // present has to match.
  const { generation_id } = proposal
  // The null test below matters because two times that both came out as null would otherwise count
  // as equal.
  const expires = readInstant(descriptor.expires_at)
  return (
    descriptor.authorization.id === proposal.id &&
    descriptor.conversation_id === proposal.conversation_id &&
    descriptor.turn_id === proposal.turn_id &&
    descriptor.call_id === proposal.sdk_call_id &&
    descriptor.tool_name === proposal.tool_name &&
    descriptor.action_hash === proposal.canonical_args_hash &&
    descriptor.policy_generation === proposal.approval_policy_generation &&
    (generation_id ?? descriptor.answer_generation) === descriptor.answer_generation &&
    readInstant(descriptor.created_at) !== null &&
    expires !== null &&
    expires === readServerTime(proposal.expires_at)
  )
}

/** The members of these names say the same in both records. */
const agree = <Name extends string>(
  one: Readonly<Record<Name, unknown>>,
  other: Readonly<Record<Name, unknown>>,
  names: readonly Name[],
) => names.every((name) => one[name] === other[name])

export const parseMainKnowledgeReview: ParseKnowledgeReview = (proposal) => {
  const { preview_json: wrapper, intent_json: intended } = proposal
  const source = isRecord(intended) && intended[`_${KIND}`]
  const envelope = isWrapper(wrapper) && wrapper[KIND]
  if (!isReviewJson(envelope) || !isEnvelope(envelope) || !isSource(source)) return null
  const { descriptor, identity, intent, preview, review, phases, binding } = envelope
  // Entries that do not suit the tool drop out here, and the length comparison below then refuses
  // the whole review. With three entries and one unsuitable, 2 is not 3, so a shortened list is
  // never shown.
  const effects = review.filter(isMainEffect(proposal.tool_name))
  const { exact_hash } = source
  // The descriptor cannot contain its own digest, so that member is set aside before the rest is
  // compared name by name.
  const { descriptor_sha256, ...repeated } = identity
  const described: JsonRecord = descriptor
  // Phases must be numbered by their place and depend only on lower places, which rules out
  // cycles: the phase at place 2 may name 0 and 1, but not 2 or 3.
  const fits =
    effects.length === review.length &&
    isOfProposal(descriptor, proposal) &&
    Object.entries(repeated).every(([name, value]) => isSameJson(value, described[name])) &&
    isReviewJson(source.descriptor) &&
    isSameJson(source.descriptor, descriptor) &&
    source.operation_id === descriptor.operation_id &&
    intent.operation === descriptor.tool_name &&
    agree(intent, descriptor, ['arguments_sha256', 'action_hash', 'plan_sha256']) &&
    agree(binding, descriptor, [
      'intent_sha256',
      'preview_sha256',
      'review_sha256',
      'resource_manifest_sha256',
    ]) &&
    binding.phase_count === phases.length &&
    binding.effect_count === effects.length &&
    phases.every(
      ({ ordinal, dependencies }, place) =>
        ordinal === place && dependencies.every((earlier) => earlier < place),
    )
  // An unreadable time has already failed in isOfProposal; reading it again narrows the type for
  // the result.
  const expires = readInstant(descriptor.expires_at)
  if (!fits || expires === null) return null
  return {
    preview,
    effects,
    expires,
    async verify() {
      // The descriptor is checked against the digest in the identity, and descriptor and envelope
      // together against exact_hash, which comes from intent_json and not from the envelope.
      const isProved = await haveDigests('main', [
        ...boundParts(envelope),
        ['descriptor', descriptor, descriptor_sha256],
        ['proposal', { descriptor, envelope }, exact_hash],
      ])
      if (!isProved) return null
      const { operation_id } = descriptor
      // This digest is computed only after the proof and is handed on in the result, not compared
      // here.
      const envelope_sha256 = await reviewDigest('main', 'envelope', envelope)
      return { version: 1, operation_id, descriptor_sha256, envelope_sha256, exact_hash }
    },
  }
}
