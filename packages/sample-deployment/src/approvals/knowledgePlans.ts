/*
 * Builds the proposals by which an agent asks to change documents. From a list of effects it
 * derives an intent, a preview and a review, hashes each, gathers them in an envelope and hashes
 * that in turn, so that changing a part changes the digests above it. A plan of the main agent
 * also carries a descriptor and a chain of phases; a plan of a child agent has a shorter identity
 * instead. The digests have to agree with those that the bindings recompute, so both sides change
 * together.
 */
import { newId } from '../ids.ts'
import { digestOf, planDigest, type Fields } from './digests.ts'
import { proposalFor, type BlankProposal, type ChangeProposal } from './proposal.ts'

/** One thing that a plan does to the team's documents. */
export interface Effect extends Fields {
  action: string
}

/**
 * The kind of phase for each action; one that isn't listed becomes `loomwell_copy`.
 */
const PHASES: Record<string, string> = {
  mkdir: 'loomwell_mkdir',
  write_document: 'loomwell_document_cas',
  trash_move: 'loomwell_trash_move',
}

/**
 * The three digests cover the same effects under different member names, so they differ from each
 * other. Reordering the effects changes all three, since arrays keep their order when hashed.
 */
const intentOf = (tool: string, effects: readonly Effect[]) => ({
  surface: 'loomwell',
  operation: tool,
  arguments_sha256: digestOf({ tool, effects }),
  action_hash: digestOf({ action: tool, effects }),
  plan_sha256: digestOf({ plan: effects }),
})

/** What the main agent of a chat wants to do to documents, with digests that bind what is shown to what is done. */
export function mainKnowledgeProposal(
  blank: BlankProposal,
  tool: string,
  effects: readonly Effect[],
  summary: string,
): ChangeProposal {
  const intent = intentOf(tool, effects)
  const preview = { summary }
  // The phases form a chain in which each waits for the one before: three effects get the
  // dependencies `[]`, `[0]` and `[1]`.
  const phases = effects.map(({ action }, ordinal) => ({
    ordinal,
    kind: PHASES[action] ?? 'loomwell_copy',
    dependencies: ordinal > 0 ? [ordinal - 1] : [],
    original_binding_sha256: digestOf({ ordinal, effect: effects[ordinal] }),
  }))
  const resources = [{ family: 'knowledge_nodes', sha256: digestOf(effects) }]
  // These go into both the descriptor and the envelope's `binding`. The first three are recomputed
  // from the envelope on approval, so `review` there has to be the same `effects` that are hashed
  // here.
  const hashes = {
    intent_sha256: planDigest('main', 'intent', intent),
    preview_sha256: planDigest('main', 'preview', preview),
    review_sha256: planDigest('main', 'review', effects),
    resource_manifest_sha256: digestOf(resources),
  }
  // Repeated word for word in the descriptor and in the identity. `operation_id` follows from the
  // proposal's id and stays the same for it, while `execution_id` is new on each call, so building
  // a plan twice gives different descriptor digests.
  const shared = {
    authorization: { kind: 'proposal', id: blank.id },
    execution_id: newId(),
    turn_id: blank.turn_id,
    answer_generation: blank.generation_id,
    operation_id: digestOf({ operation: blank.id }),
    call_id: blank.sdk_call_id,
    owner_user_id: blank.owner_user_id,
    conversation_id: blank.conversation_id,
    context_epoch: 1,
    policy_generation: blank.approval_policy_generation,
    expires_at: blank.expires_at,
  }
  const { arguments_sha256, action_hash, plan_sha256 } = intent
  // Has to be complete before the envelope is built, because the envelope holds both the
  // descriptor and its digest.
  const descriptor = {
    version: 1,
    kind: 'native_main_knowledge',
    ...shared,
    source_sha256: digestOf('source'),
    scope_sha256: digestOf('scope'),
    graph_sha256: digestOf(phases),
    approval_mode: 'manual',
    tool_name: tool,
    arguments_sha256,
    action_hash,
    plan_sha256,
    created_at: blank.created_at,
    ...hashes,
  }
  const envelope = {
    version: 1,
    kind: 'native_main_knowledge',
    descriptor,
    identity: { ...shared, descriptor_sha256: planDigest('main', 'descriptor', descriptor) },
    intent,
    resources,
    phases,
    preview,
    review: effects,
    binding: {
      algorithm: 'sha256',
      ...hashes,
      phase_graph_sha256: digestOf(phases),
      phase_count: phases.length,
      effect_count: effects.length,
    },
  }
  // Computed last, over descriptor and envelope together. It can't be part of the envelope that it
  // covers, so it travels in `source`, on the intent side of the proposal.
  const exact_hash = planDigest('main', 'proposal', { descriptor, envelope })
  const source = { operation_id: descriptor.operation_id, descriptor, exact_hash }
  return proposalFor(
    blank,
    tool,
    { _native_main_knowledge: source },
    { kind: 'native_main_knowledge', exact: true, native_main_knowledge: envelope },
    {
      intent: 'native_main_knowledge',
      preview_kind: 'native_main_knowledge',
      canonical_args_hash: action_hash,
    },
  )
}

/** The same of an agent that works for another one; `identity` is what its approval repeats. */
export function childKnowledgePlan(
  blank: BlankProposal,
  runId: string,
  tool: string,
  effects: readonly Effect[],
  summary: string,
) {
  const intent = intentOf(tool, effects)
  const preview = { summary }
  // The fields that both identities share: the one inside the envelope and the one returned beside
  // it.
  const repeated = {
    proposal_id: blank.id,
    run_id: runId,
    execution_id: newId(),
    answer_generation: blank.generation_id,
    owner_user_id: blank.owner_user_id,
    conversation_id: blank.conversation_id,
    parent_turn_id: blank.turn_id,
    call_id: blank.sdk_call_id,
    policy_generation: blank.approval_policy_generation,
    expires_at: blank.expires_at,
  }
  // This identity goes inside the envelope, so it can't hold the envelope's digest. It adds
  // `operation_id` and `descriptor_sha256`, the two values that a child's binding reads from
  // there.
  const identity = {
    ...repeated,
    operation_id: digestOf({ operation: blank.id }),
    descriptor_sha256: digestOf({ descriptor: repeated }),
  }
  const envelope = {
    version: 1,
    identity,
    intent,
    preview,
    review: effects,
    binding: {
      algorithm: 'sha256',
      intent_sha256: planDigest('child', 'intent', intent),
      preview_sha256: planDigest('child', 'preview', preview),
      review_sha256: planDigest('child', 'review', effects),
      phase_count: effects.length,
      effect_count: effects.length,
    },
  }
  const envelope_sha256 = planDigest('child', 'envelope', envelope)
  // Covers the inner identity and the envelope's digest. The returned identity is a different one:
  // the repeated fields with these two digests, without `operation_id` or `descriptor_sha256`.
  const exact_hash = digestOf({ identity, envelope_sha256 })
  return { envelope, identity: { ...repeated, envelope_sha256, exact_hash } }
}

export function childKnowledgeProposal(
  blank: BlankProposal,
  tool: string,
  effects: readonly Effect[],
  summary: string,
): ChangeProposal {
  // A chat proposal brings no run of its own, so a new id stands in the plan. The identity goes
  // into the intent and the envelope into the preview, which is where `bindingOf` looks for them.
  const { envelope, identity } = childKnowledgePlan(blank, newId(), tool, effects, summary)
  return proposalFor(
    blank,
    tool,
    { requester_display_name: 'Analyst', native_child_knowledge_identity: identity },
    { native_child_knowledge: envelope },
    {
      intent: 'native_child_knowledge',
      preview_kind: 'native_child_knowledge',
      canonical_args_hash: envelope.intent.action_hash,
    },
  )
}
