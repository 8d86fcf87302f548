import {
  REVIEW_DIGEST_TAGS,
  type ReviewOwner,
  type ReviewPart,
} from '@shared/approvals/reviewDigestTags'
import { canonicalJson } from './canonicalJson'

/** Tells the deployment which plan a person has seen, so that it carries out no other. */
export interface KnowledgeApprovalBinding {
  version: 1
  operation_id: string
  descriptor_sha256: string
  envelope_sha256: string
  exact_hash: string
}

/** In lower-case hexadecimal. Fails where the page has no secure context. */
export async function sha256(text: string): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(text))
  return Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, '0')).join('')
}

export function reviewDigest<Owner extends ReviewOwner>(
  owner: Owner,
  part: ReviewPart<Owner>,
  value: unknown,
): Promise<string> {
  const tag = String(REVIEW_DIGEST_TAGS[owner][part])
  return sha256(`${tag}\0${canonicalJson(value)}`)
}

/** Whether every value has its digest; a failure on the way counts as no. */
export async function haveDigests<Owner extends ReviewOwner>(
  owner: Owner,
  parts: readonly (readonly [part: ReviewPart<Owner>, value: unknown, digest: string])[],
): Promise<boolean> {
  try {
    for (const [part, value, digest] of parts) {
      if ((await reviewDigest(owner, part, value)) !== digest) return false
    }
    return true
  } catch {
    // Without the means to check it, nothing is proved.
    return false
  }
}
