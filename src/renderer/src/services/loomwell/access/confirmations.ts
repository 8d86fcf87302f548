import { withTimeLimit } from '@shared/async/timeLimit'
import { uniqueId } from '@shared/ids/uniqueId'
import type { ValueStorage } from '@renderer/kit/lib/storedValues'
import type { Connection } from '../../session/connection'
import { isFinalFailure } from '../../reading/readUntilAnswered'
import { formatLoomwellError, isNotFound, isRefusal, LoomwellHttpError } from '../transport'
import { createAccessApi } from './accessApi'
import type { AccessDraft, AccessReceipt } from './accessRecords'
import { createRetainedConfirmations, type PendingConfirmation } from './retainedConfirmations'

const LIMIT_MS = 30_000

/** Says in whole sentences how the confirmation of a change stands. */
export class AccessConfirmationError extends Error {
  override readonly name = 'AccessConfirmationError'

  constructor(
    message: string,
    cause?: unknown,
    /** It may still be carried out, and can be confirmed again with the same key. */
    readonly canRetry = false,
  ) {
    super(message, { cause })
  }
}

export type AppliedChange =
  | { kind: 'committed'; receipt: AccessReceipt }
  /** Carried out, but the person may no longer see the receipt: the change was about their own access. */
  | { kind: 'applied-restricted' }

export type SettledChange =
  | AppliedChange
  | { kind: 'not-committed' }
  /** Access has changed since, so that it can no longer be carried out. If the deployment has forgotten it, it may have been. */
  | { kind: 'superseded' }

export type ConfirmationOutcome =
  | SettledChange
  /** Not carried out yet. */
  | { kind: 'prepared'; draft: AccessDraft }

/**
 * Has changes of access carried out exactly once. The key of a confirmation is kept before it is sent, and until
 * the deployment has proved what became of the change: also when an answer gets lost, the dialog is closed or the
 * page is loaded anew. Meanwhile no other change can be prepared.
 */
export interface AccessConfirmations {
  /** Those whose outcome nobody knows, in the order in which they were sent. Fails when they cannot be read. */
  pending(): PendingConfirmation[]
  assertNonePending(): void
  confirm(draft: AccessDraft): Promise<AppliedChange>
  /** Asks the deployment what became of a confirmation. */
  check(confirmation: PendingConfirmation): Promise<ConfirmationOutcome>
  /** Makes sure that a change is not carried out any more, unless it has been already. */
  discard(confirmation: PendingConfirmation): Promise<SettledChange>
}

export function createAccessConfirmations(
  { session, transport, clock }: Pick<Connection, 'session' | 'transport' | 'clock'>,
  storage: () => ValueStorage = () => sessionStorage,
): AccessConfirmations {
  const api = createAccessApi(transport)
  const retained = createRetainedConfirmations(session, storage)

  function pending() {
    try {
      return retained.list()
    } catch (failure) {
      throw new AccessConfirmationError(
        'Confirmation status is unresolved. This session cannot safely read its retained request keys.',
        failure,
      )
    }
  }

  function assertNonePending() {
    if (pending().length === 0) return
    throw new AccessConfirmationError(
      'A previous confirmation is unresolved. Check its status before preparing another change.',
    )
  }

  /** Every attempt at the same version of a draft has the same key. */
  function retainKey(draft: AccessDraft) {
    try {
      const known = retained.keyOf(draft)
      if (!known) assertNonePending()
      const key = known ?? uniqueId()
      retained.retain(draft, key)
      return { key, isRetry: known !== null }
    } catch (failure) {
      throw new AccessConfirmationError(
        'This session cannot safely retain the confirmation request key. Resolve any earlier confirmation before continuing.',
        failure,
      )
    }
  }

  /** Returns the name of the receipt. */
  async function send({ id, version }: PendingConfirmation, key: string): Promise<string> {
    const answer = await api.confirmDraft(id, version, key)
    if (answer.draft_id === id) return answer.id
    throw new Error('The confirmation response did not match this proposal.')
  }

  async function readReceipt(name: string, draft: PendingConfirmation): Promise<AppliedChange> {
    const receipt = await api.getReceipt(name)
    const isProof =
      receipt.id === name &&
      receipt.draft_id === draft.id &&
      receipt.committed_revision > draft.base_revision
    if (isProof) return { kind: 'committed', receipt }
    throw new Error('The saved receipt did not match this proposal.')
  }

  async function proveCommit(
    draft: PendingConfirmation & Pick<AccessDraft, 'receipt_id'>,
    key: string,
  ): Promise<AppliedChange> {
    const { receipt_id: name } = draft
    if (name === null || name === '') throw new Error('The receipt has no name.')
    try {
      // Sent again with the same key it changes nothing, and names the receipt.
      return await readReceipt(name ?? (await send(draft, key)), draft)
    } catch (failure) {
      if (failure instanceof LoomwellHttpError && failure.httpStatus === 403) {
        return { kind: 'applied-restricted' }
      }
      throw failure
    }
  }

  /** The deployment no longer has the draft, so that nothing can come of it from now on. */
  async function traceForgotten(
    confirmation: PendingConfirmation,
    key: string,
  ): Promise<SettledChange> {
    const { revision } = await api.getProfile()
    if (revision === confirmation.base_revision) return { kind: 'not-committed' }
    const receipt_id = await send(confirmation, key).catch(nullIfRefused)
    if (receipt_id === null) return { kind: 'superseded' }
    return proveCommit({ ...confirmation, receipt_id }, key)
  }

  /** `read` answers the draft as it is now, or as it is once it was discarded. */
  async function settle(
    confirmation: PendingConfirmation,
    read: (draftId: string) => Promise<AccessDraft>,
    signal: AbortSignal,
  ): Promise<ConfirmationOutcome> {
    const key = retained.keyOf(confirmation)
    const isKnown = retained.list().some((each) => isSame(each, confirmation))
    if (!key || !isKnown) throw new Error('This confirmation has no key.')
    const { phase, revision } = await api.getProfile()
    if (phase !== 'active') throw new Error('Access management is not in force.')
    signal.throwIfAborted()

    const draft = await read(confirmation.id).catch(nullIfNotFound)
    if (draft && !isSame(draft, confirmation)) throw new Error('This is another proposal.')
    const isPrepared = draft?.status === 'prepared'
    if (isPrepared && revision === confirmation.base_revision) return { kind: 'prepared', draft }
    let outcome: SettledChange = { kind: isPrepared ? 'superseded' : 'not-committed' }
    if (!draft) outcome = await traceForgotten(confirmation, key)
    else if (draft.status === 'committed') outcome = await proveCommit(draft, key)
    signal.throwIfAborted()
    retained.release(confirmation)
    return outcome
  }

  async function confirm(draft: AccessDraft, signal: AbortSignal): Promise<AppliedChange> {
    const { key, isRetry } = retainKey(draft)
    if (isRetry) {
      const earlier = await settle(draft, api.getDraft, signal)
      if (isApplied(earlier)) return earlier
      if (earlier.kind !== 'prepared') throw new AccessConfirmationError(CHANGED)
    }
    let refusal: LoomwellHttpError | null = null
    try {
      const name = await send(draft, key).catch((failure: unknown) => {
        if (isFinalRefusal(failure)) refusal = failure
        throw failure
      })
      const applied = await readReceipt(name, draft)
      signal.throwIfAborted()
      retained.release(draft)
      return applied
    } catch (failure) {
      signal.throwIfAborted()
      return findOutcome(draft, { failure, refusal, isRetry }, signal)
    }
  }

  /** After a failure: the change may have taken effect all the same. */
  async function findOutcome(
    draft: AccessDraft,
    { failure, refusal, isRetry }: FailedConfirmation,
    signal: AbortSignal,
  ): Promise<AppliedChange> {
    // After an attempt without an answer, a refusal may come because that one took effect, or it is still on its way.
    const isCertain = refusal !== null && !isRetry
    const read = refusal && isRetry ? api.discardDraft : api.getDraft
    const outcome = await settle(draft, read, signal).catch((unsettled: unknown) => {
      if (!isCertain || signal.aborted) throw unsettled
      return null
    })
    signal.throwIfAborted()
    if (outcome && isApplied(outcome)) return outcome
    if (isCertain) retained.release(draft)
    if (outcome?.kind === 'not-committed') {
      throw new AccessConfirmationError(
        'The proposal did not commit and is no longer current. Refresh before preparing another change.',
        failure,
      )
    }
    if (outcome?.kind === 'superseded') throw new AccessConfirmationError(CHANGED, failure)
    throw new AccessConfirmationError(
      refusal
        ? formatLoomwellError(refusal)
        : 'The confirmation outcome could not be verified. Check status and review again; a retry uses the same request key.',
      failure,
      !isCertain,
    )
  }

  /** Whatever fails without words of its own, or takes too long, leaves the confirmation unresolved. */
  async function limited<T>(run: (signal: AbortSignal) => Promise<T>, advice: string): Promise<T> {
    try {
      return await withTimeLimit(clock, LIMIT_MS, run, session.signal)
    } catch (failure) {
      if (failure instanceof AccessConfirmationError) throw failure
      throw new AccessConfirmationError(
        `The previous confirmation remains unresolved. Its request key is retained. ${advice}`,
        failure,
        true,
      )
    }
  }

  return {
    pending,
    assertNonePending,
    async confirm(draft) {
      if (draft.status === 'prepared') {
        return limited((signal) => confirm(draft, signal), CHECK_LATER)
      }
      throw new AccessConfirmationError('This proposal is no longer ready for confirmation.')
    },
    check: (confirmation) =>
      limited((signal) => settle(confirmation, api.getDraft, signal), CHECK_LATER),
    discard: (confirmation) =>
      limited(async (signal) => {
        const outcome = await settle(confirmation, api.discardDraft, signal)
        if (outcome.kind === 'prepared') throw new Error('The proposal is still there.')
        return outcome
      }, 'Discard could not be verified.'),
  }
}

const CHECK_LATER = 'Check status again when access is available.'
const CHANGED =
  'The access state changed. Reopen the proposal after reviewing the current access state.'

interface FailedConfirmation {
  failure: unknown
  /** What the deployment said to the confirmation itself. */
  refusal: LoomwellHttpError | null
  isRetry: boolean
}

const isFinalRefusal = (failure: unknown): failure is LoomwellHttpError =>
  isRefusal(failure) && isFinalFailure(failure)

function nullIfNotFound(failure: unknown): null {
  if (isNotFound(failure)) return null
  throw failure
}

function nullIfRefused(failure: unknown): null {
  if (isFinalRefusal(failure)) return null
  throw failure
}

export const isApplied = (outcome: ConfirmationOutcome): outcome is AppliedChange =>
  outcome.kind === 'committed' || outcome.kind === 'applied-restricted'

const isSame = (one: PendingConfirmation, other: PendingConfirmation) =>
  one.id === other.id && one.version === other.version && one.base_revision === other.base_revision
