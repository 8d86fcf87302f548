import { createStore } from 'zustand/vanilla'
import { latest } from '@shared/async/latest'
import { withTimeLimit } from '@shared/async/timeLimit'
import type { ValueStorage } from '@renderer/kit/lib/storedValues'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { toast, type ToastStore } from '@renderer/kit/toasts/toastStore'
import { createAccessApi } from '@renderer/services/loomwell/access/accessApi'
import type {
  AccessCommand,
  AccessDraft,
  AccessPerson,
  AccessRole,
} from '@renderer/services/loomwell/access/accessRecords'
import {
  AccessConfirmationError,
  type AppliedChange,
  createAccessConfirmations,
  isApplied,
  type SettledChange,
} from '@renderer/services/loomwell/access/confirmations'
import { failureMessage, isConflict } from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'
import { onePerConnection } from '@renderer/services/session/onePerConnection'
import { CHANGE_LIMIT_MS } from '@renderer/services/saving/useDeploymentSaving'
import { AccessRevisionChangedError, loadCompleteRole } from './review/completeRole'
import { type DraftPreview, previewOf } from './review/draftPreview'
import { loadReviewContext, needsContext, type SpaceNames } from './review/reviewContext'

/** Who and what a change is about, as far as the person has seen it. */
interface ChangeSubject {
  person?: Pick<AccessPerson, 'email' | 'full_name'>
  spaceNames?: SpaceNames
  roleName?: string
  /** Called once the change has taken effect, for instance to let go of what was typed for it. */
  onApplied?(): void
}

/** Says what is to be changed, for access as it is at a revision. */
type PrepareCommand = (revision: number) => Promise<AccessCommand>

/** A change that waits for a yes, or for the deployment to carry it out. */
export interface AccessReview {
  draft: AccessDraft
  preview: DraftPreview
  subject: ChangeSubject
  /** Null for a change from before the page was loaded. */
  command: AccessCommand | null
  /** Prepares the same change anew. Null where that would undo what others have changed. */
  renew: PrepareCommand | null
  role: AccessRole | null
  /** "refused" is a change that can no longer be carried out. */
  phase: 'checking' | 'ready' | 'blocked' | 'confirming' | 'refused'
  isExpired: boolean
  /** It was confirmed, and nobody knows yet what became of it: confirming it again finds out first. */
  wasSent: boolean
  error: string | null
}

/** What has changed last. Lists show it first. */
export interface LastChange {
  command: AccessCommand
  subject: ChangeSubject
  /** The access revision that it made. */
  revision: number
}

export interface AccessChangesState {
  review: AccessReview | null
  isPreparing: boolean
  lastChange: LastChange | null
  /** Whether an earlier change was confirmed, and nobody knows what became of it. */
  isUnresolved: boolean
  isChecking: boolean
  checkError: string | null
  /** What has been found out about it, until the person goes on. */
  outcome: SettledChange['kind'] | null
}

/**
 * All changes of access, one at a time: each is prepared, looked at, and confirmed once. They belong to the window,
 * so that nobody misses how one ended: neither when their own rights have changed with it, nor when they have left.
 */
export interface AccessChanges {
  readonly store: ReadableStore<AccessChangesState>
  /**
   * The administration is open. What is shown of access is read again when it may have changed. Call the returned
   * function when the page closes: a confirmation goes on, and a toast tells how it ended.
   */
  attend(onAccessChanged: () => void): () => void
  /** Opens the review of a change. Fails when it cannot be prepared. */
  propose(command: AccessCommand, revision: number, subject?: ChangeSubject): Promise<void>
  /** The same for a change that depends on all that a Role gives. */
  proposeForRole(
    roleId: string,
    commandFor: (role: AccessRole) => AccessCommand,
    revision: number,
    subject?: ChangeSubject,
  ): Promise<void>
  checkImpact(): Promise<void>
  /** Opens the same change again for access as it is now: a colleague was faster, or it has run out. */
  reviewAgain(): Promise<void>
  confirm(): Promise<void>
  /** Closes the review, or ends its preparation, whatever the deployment says to it. */
  cancel(): void
  /** Finds out what became of an earlier change, or makes sure that it is not carried out any more. */
  resolve(how: 'check' | 'discard'): Promise<void>
  /** The person has read what became of it. */
  acknowledge(): void
}

interface AccessChangesHost {
  /** Where keys outlast a reload. */
  storage?: () => ValueStorage
  toasts?: Pick<ToastStore, 'success' | 'error'>
}

/** The longest wait of a timer. */
const LONGEST_WAIT_MS = 2 ** 31 - 1

const NOTHING: AccessChangesState = {
  review: null,
  isPreparing: false,
  lastChange: null,
  isUnresolved: false,
  isChecking: false,
  checkError: null,
  outcome: null,
}

export function createAccessChanges(
  connection: Pick<Connection, 'session' | 'transport' | 'clock'>,
  { storage, toasts = toast }: AccessChangesHost = {},
): AccessChanges {
  const { clock, session, transport } = connection
  const api = createAccessApi(transport)
  const confirmations = createAccessConfirmations(connection, storage)
  const store = createStore<AccessChangesState>()(() => NOTHING)
  const reviews = latest()
  /** Closed before anybody knew what became of it. */
  let unsettled: AccessReview | null = null
  let isAttended = false
  let onAccessChanged = () => {}
  const limited = <T>(run: () => Promise<T>) =>
    withTimeLimit(clock, CHANGE_LIMIT_MS, run, session.signal)
  noteUnresolved()

  /** What the dialog still works on is not unresolved, unless it was opened to find that out. */
  function noteUnresolved() {
    const { review } = store.getState()
    store.setState({ isUnresolved: hasPending(review?.command ? review.draft.id : null) })
  }
  function hasPending(exceptId: string | null): boolean {
    try {
      return confirmations.pending().some(({ id }) => id !== exceptId)
    } catch {
      return true // Keys that cannot be read may belong to a change that is still carried out.
    }
  }

  function show(change: Partial<AccessReview>) {
    const { review } = store.getState()
    if (review) store.setState({ review: { ...review, ...change } })
  }
  function close() {
    reviews.abort()
    store.setState({ review: null, isPreparing: false })
    noteUnresolved()
  }

  function open(
    draft: AccessDraft,
    command: AccessCommand | null,
    subject: ChangeSubject = {},
    renew: PrepareCommand | null = null,
  ) {
    const signal = reviews(session.signal)
    const preview = previewOf(draft)
    const review = { draft, preview, command, renew, subject, role: null, error: null }
    store.setState({
      isPreparing: false,
      review: { ...review, phase: 'checking', isExpired: false, wasSent: false },
    })
    noteUnresolved()
    watchExpiry(draft, signal)
    void checkImpact()
  }

  function watchExpiry({ expires_at }: AccessDraft, signal: AbortSignal) {
    if (expires_at === undefined) return
    const end = Date.parse(expires_at)
    // One that has run out on arrival tells of a wrong clock: the deployment knows better.
    if (Number.isNaN(end)) show({ isExpired: true })
    else if (end > clock.now()) wait()

    function wait() {
      const left = end - clock.now()
      if (left <= 0) return show({ isExpired: true })
      const cancel = clock.after(Math.min(left, LONGEST_WAIT_MS), () => {
        signal.removeEventListener('abort', cancel)
        wait()
      })
      signal.addEventListener('abort', cancel)
    }
  }

  /** Whether the change does what the person reads. */
  async function checkImpact(): Promise<void> {
    const { review } = store.getState()
    if (!review || review.phase === 'confirming' || review.phase === 'refused') return
    show({ phase: 'checking', error: null })
    if (await hasKnownImpact(review)) show({ phase: 'ready' })
  }

  async function hasKnownImpact({ draft, preview, subject }: AccessReview): Promise<boolean> {
    const isShown = () => store.getState().review?.draft === draft
    try {
      if (!needsContext(preview)) return true
      const role = await limited(() => loadReviewContext(api, draft, subject.spaceNames))
      if (isShown()) show({ role })
      return isShown()
    } catch (failure) {
      if (!isShown()) return false
      // Access never goes back to what it was: another check would say the same.
      const isTooLate = failure instanceof AccessRevisionChangedError
      show({ phase: isTooLate ? 'refused' : 'blocked', error: wordsOf(failure) })
      if (isTooLate) onAccessChanged()
      return false
    }
  }

  async function prepare(
    commandFor: PrepareCommand,
    revision: number,
    subject?: ChangeSubject,
    renew: PrepareCommand | null = commandFor,
  ) {
    const { isPreparing, review } = store.getState()
    if (isPreparing || review) return
    const signal = reviews(session.signal)
    store.setState({ isPreparing: true })
    try {
      const { command, draft } = await prepareDraft(commandFor, revision)
      if (signal.aborted) discard(draft)
      else open(draft, command, subject, renew)
    } catch (failure) {
      if (isAboutOldAccess(failure)) onAccessChanged()
      if (signal.aborted) return
      store.setState({ isPreparing: false })
      throw failure
    }
  }

  async function prepareDraft(commandFor: PrepareCommand, revision: number) {
    confirmations.assertNonePending()
    const command = await limited(() => commandFor(revision))
    return { command, draft: await limited(() => api.prepareDraft(revision, command)) }
  }

  async function reviewAgain() {
    const { review } = store.getState()
    if (!review?.renew || !canReviewAgain(review)) return
    const { draft: old, renew, subject } = review
    const isShown = () => store.getState().review?.draft === old
    show({ phase: 'checking', error: null })
    try {
      const { revision } = await limited(api.getProfile)
      const { command, draft } = await prepareDraft(renew, revision)
      discard(isShown() ? old : draft)
      if (isShown()) open(draft, command, subject, renew)
    } catch (failure) {
      if (isShown()) show({ phase: 'refused', error: wordsOf(failure) })
    }
  }

  /** Nobody can confirm it any more, and the deployment forgets it by itself if this fails. */
  const discard = ({ id }: AccessDraft) =>
    void api
      .discardDraft(id)
      .catch((failure: unknown) => console.warn('Unable to discard a change of access.', failure))

  async function confirm() {
    const { review } = store.getState()
    if (!review || !canConfirm(review)) return
    show({ phase: 'confirming', error: null })
    if (!review.wasSent) {
      if (!(await hasKnownImpact(review))) return tellFailure()
      if (store.getState().review?.isExpired) {
        show({ phase: 'ready' })
        return tellFailure()
      }
    }
    try {
      const applied = await confirmations.confirm(review.draft)
      noteApplied(review, applied)
      if (!review.command || applied.kind !== 'committed') {
        store.setState({ outcome: applied.kind })
      }
      close()
      if (!isAttended) toasts.success('Your change of access has taken effect.')
    } catch (failure) {
      const wasSent = failure instanceof AccessConfirmationError && failure.canRetry
      show({ phase: wasSent ? 'ready' : 'refused', wasSent, error: wordsOf(failure) })
      tellFailure()
    }
    noteUnresolved()
    onAccessChanged()
  }

  /** For people who have left the administration, and do not see the dialog. */
  function tellFailure() {
    const { review } = store.getState()
    if (isAttended || !review || session.signal.aborted) return
    const { error } = review
    toasts.error(`Change of access: ${error ?? 'This proposal has expired.'}`, { duration: null })
  }

  function noteApplied({ command, subject }: AccessReview, applied: AppliedChange) {
    if (command && applied.kind === 'committed') {
      const revision = applied.receipt.committed_revision
      store.setState({ lastChange: { command, subject, revision } })
    }
    subject.onApplied?.()
  }

  async function resolve(how: 'check' | 'discard') {
    const { isChecking, outcome: read } = store.getState()
    if (isChecking || read) return
    store.setState({ isChecking: true, checkError: null })
    try {
      const [pending] = confirmations.pending()
      if (!pending) return acknowledge()
      const outcome = await confirmations[how](pending)
      const known = unsettled?.draft.id === pending.id ? unsettled : null
      if (outcome.kind === 'prepared') return open(outcome.draft, null, known?.subject)
      if (known && isApplied(outcome)) noteApplied(known, outcome)
      store.setState({ outcome: outcome.kind })
    } catch {
      store.setState({ checkError: UNRESOLVED })
    } finally {
      store.setState({ isChecking: false })
      noteUnresolved()
    }
  }

  function acknowledge() {
    store.setState({ outcome: null, checkError: null })
    noteUnresolved()
    onAccessChanged()
  }

  function cancel() {
    const { review } = store.getState()
    if (review?.phase === 'confirming') return
    close()
    if (!review) return
    if (!review.command) return void resolve('discard')
    // One that was sent to be confirmed is settled by whoever checks it.
    if (store.getState().isUnresolved) unsettled = review
    else discard(review.draft)
  }

  function leave() {
    isAttended = false
    const { review } = store.getState()
    if (review?.phase === 'confirming') return
    // One from before the page was loaded stays unresolved: nobody has asked to discard it.
    if (review?.command) cancel()
    else close()
    store.setState({ lastChange: null, checkError: null })
  }

  return {
    store,
    attend(refresh) {
      isAttended = true
      onAccessChanged = refresh
      return leave
    },
    propose(command, revision, subject) {
      const commandFor: PrepareCommand = async (current) =>
        'role_id' in command ? completeRole(command.role_id, () => command, current) : command
      return prepare(commandFor, revision, subject, replacesLists(command) ? null : commandFor)
    },
    proposeForRole: (roleId, commandFor, revision, subject) =>
      prepare((current) => completeRole(roleId, commandFor, current), revision, subject),
    checkImpact,
    reviewAgain,
    confirm,
    cancel,
    resolve,
    acknowledge,
  }

  async function completeRole(
    roleId: string,
    commandFor: (role: AccessRole) => AccessCommand,
    revision: number,
  ) {
    return commandFor(await loadCompleteRole(api, roleId, revision))
  }
}

/** Those of this window: whoever comes back finds the confirmation that goes on. */
export const accessChangesOf = onePerConnection(createAccessChanges)

/** One that was sent may have been carried out before it ran out. */
export const canConfirm = ({ isExpired, phase, wasSent }: AccessReview): boolean =>
  phase === 'ready' && (wasSent || !isExpired)

/** Not while it may still take effect. */
export const canReviewAgain = ({ isExpired, phase, renew, wasSent }: AccessReview): boolean =>
  renew !== null && (phase === 'refused' || (phase === 'ready' && isExpired && !wasSent))

/** All that a Role gives, as somebody saw it: sent again it would take away what a colleague has added. */
const replacesLists = (command: AccessCommand) =>
  command.kind === 'role_update' && Boolean(command.capabilities ?? command.spaces)

const UNRESOLVED =
  'Confirmation status remains unresolved. No access details are retained here. Check again when your current authority can be verified.'

const wordsOf = (failure: unknown) => failureMessage(failure, 'Authorized impact unavailable.')

const isAboutOldAccess = (failure: unknown) =>
  failure instanceof AccessRevisionChangedError || isConflict(failure)
