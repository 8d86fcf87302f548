/*
 * Works out which digests an approval of a knowledge plan has to repeat and compares them with
 * what was given. `requireBinding` asks `bindingOf`, which picks the child or the main form and
 * computes the binding from the stored proposal. A proposal that is no knowledge plan yields null
 * and has to be approved without a binding.
 */
import { z } from 'zod'
import { conflict } from '../http/errors.ts'
import { canonical, planDigest } from './digests.ts'
import type { ChangeProposal } from './proposal.ts'

/**
 * Exactly 64 hexadecimal digits in lower case; capitals or a `sha256:` prefix fail.
 */
const digest = z.string().regex(/^[0-9a-f]{64}$/)

/** What a Yes to a knowledge plan is bound to, so that nothing else can be allowed by it. */
export const knowledgeBinding = z.strictObject({
  version: z.literal(1),
  operation_id: digest,
  descriptor_sha256: digest,
  envelope_sha256: digest,
  exact_hash: digest,
})
export type KnowledgeBinding = z.output<typeof knowledgeBinding>

/**
 * The objects are loose so that parsing keeps members not named here. The digests cover the whole
 * envelope, and dropping a member would change them.
 */
const mainReview = z.looseObject({
  native_main_knowledge: z.looseObject({
    descriptor: z.looseObject({ operation_id: digest }),
    intent: z.unknown(),
    preview: z.unknown(),
    review: z.unknown(),
    binding: z.looseObject({
      intent_sha256: digest,
      preview_sha256: digest,
      review_sha256: digest,
    }),
  }),
})
const childReview = z.looseObject({
  native_child_knowledge: z.looseObject({
    identity: z.looseObject({ operation_id: digest, descriptor_sha256: digest }),
  }),
})
const childIdentity = z.looseObject({
  native_child_knowledge_identity: z.looseObject({ exact_hash: digest }),
})

/**
 * Two outcomes to keep apart: null when the preview doesn't have the form of a main plan, a thrown
 * conflict when it does but its contents don't match their own digests.
 */
function mainBinding(preview: unknown): KnowledgeBinding | null {
  const envelope = mainReview.safeParse(preview).data?.native_main_knowledge
  if (!envelope) return null
  const { binding, descriptor, intent, review } = envelope
  const isGenuine =
    planDigest('main', 'intent', intent) === binding.intent_sha256 &&
    planDigest('main', 'preview', envelope.preview) === binding.preview_sha256 &&
    planDigest('main', 'review', review) === binding.review_sha256
  if (!isGenuine) throw conflict('This plan is not the one that was prepared')
  return {
    version: 1,
    operation_id: descriptor.operation_id,
    descriptor_sha256: planDigest('main', 'descriptor', descriptor),
    envelope_sha256: planDigest('main', 'envelope', envelope),
    exact_hash: planDigest('main', 'proposal', { descriptor, envelope }),
  }
}

/**
 * `exact_hash` comes from the caller because the envelope doesn't contain it. `descriptor_sha256`
 * is taken from the envelope's identity, and just the envelope's digest is computed here.
 */
export function childBinding(preview: unknown, exact_hash: string): KnowledgeBinding | null {
  const envelope = childReview.safeParse(preview).data?.native_child_knowledge
  if (!envelope) return null
  const { descriptor_sha256, operation_id } = envelope.identity
  const envelope_sha256 = planDigest('child', 'envelope', envelope)
  return { version: 1, operation_id, descriptor_sha256, envelope_sha256, exact_hash }
}

type Shown = Pick<ChangeProposal, 'intent_json' | 'preview_json'>

/** What a Yes to a proposal has to name; null for one that is no knowledge plan. */
export function bindingOf({ intent_json, preview_json }: Shown): KnowledgeBinding | null {
  // The child's identity stands in the intent, not in the preview, so the intent decides which
  // form applies.
  const child = childIdentity.safeParse(intent_json).data?.native_child_knowledge_identity
  return child ? childBinding(preview_json, child.exact_hash) : mainBinding(preview_json)
}

/** Refuses a Yes that was given to something else than what waits. */
export function requireBinding(proposal: Shown, given: KnowledgeBinding | undefined) {
  // Comparing canonical texts makes the order of members irrelevant. Two nulls match; a plan
  // without a given binding is refused, and so is a binding given for something that is no plan.
  if (canonical(bindingOf(proposal)) !== canonical(given ?? null)) {
    throw conflict('The action has changed since it was shown', { code: 'binding_mismatch' })
  }
}
