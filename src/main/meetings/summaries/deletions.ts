import { sleep, type Clock } from '@shared/time/clock'
import { asDeleted, type DeletedAttempt, type SummaryAttempt, type SummaryJournal } from './journal'
import { hasStatus, type BackendAccess, type SummaryRequests } from './requests'

const BARRIER_STEP_MS = 25
const CONFIRMATION_MS = 2000
const MAX_CONFIRMATIONS = 5

export interface DeletionDeps {
  journal: SummaryJournal
  requests: SummaryRequests
  clock: Clock
  accessTo(attempt: SummaryAttempt): BackendAccess | object
  /** A request about the attempt is under way. */
  isBusy(attemptId: string): boolean
  tell(): void
}

/** Each attempt may have left a conversation on its deployment, which is deleted with the recording. */
export interface SummaryDeletions {
  /** The recording is gone from now on, also after a restart. */
  markDeleted(recordingId: string): void
  remove(recordingId: string): Promise<void>
  /** Tries again in the background, if the recording was deleted. */
  clean(recordingId: string, what: string): void
  /** Stores how a request about an attempt ended, if its recording was deleted meanwhile. */
  merge(recordingId: string, attempt: SummaryAttempt): void
}

export function createDeletions(deps: DeletionDeps): SummaryDeletions {
  const { journal, requests, clock, isBusy } = deps

  async function cleanNow(recordingId: string) {
    const deletion = journal.deletionOf(recordingId)
    if (!deletion) return
    let isFinished = true
    for (const attempt of deletion.attempts) {
      if (isBusy(attempt.attemptId)) {
        isFinished = false
        continue
      }
      const access = deps.accessTo(attempt)
      const isGone = 'accessToken' in access && (await isGoneAfterDelete(access, attempt))
      attempt.remoteDeletePending = !isGone
      isFinished &&= isGone
    }
    // A late answer may have brought an attempt meanwhile.
    isFinished &&= deletion.attempts.every((attempt) => !attempt.remoteDeletePending)
    if (isFinished) journal.forget(deletion)
    journal.save()
    if (isFinished) deps.tell()
  }

  async function isGoneAfterDelete(access: BackendAccess, attempt: DeletedAttempt) {
    const { attemptId, postIssued, conversationId } = attempt
    try {
      // Its request may still arrive, so that a "not found" proves nothing yet.
      if (postIssued && !conversationId) await requests.read(access, attemptId)
    } catch {
      return false
    }
    try {
      await requests.remove(access, attemptId)
      for (let count = 0; count < MAX_CONFIRMATIONS; count += 1) {
        await requests.read(access, attemptId)
        await sleep(clock, CONFIRMATION_MS)
      }
      return false
    } catch (error) {
      return hasStatus(error, 404)
    }
  }

  function clean(recordingId: string, what: string) {
    cleanNow(recordingId).catch((error) =>
      console.error(`[meetingSummary:${recordingId}] ${what} failed`, error),
    )
  }

  return {
    markDeleted(recordingId) {
      journal.moveToDeletions(recordingId)
      try {
        journal.save()
      } catch (error) {
        // A full disk is one more reason to delete the recording.
        console.warn('[meetingSummary] a deletion could not be noted', error)
      }
    },
    async remove(recordingId) {
      const deletion = journal.moveToDeletions(recordingId)
      journal.save()
      deps.tell()
      while (deletion.attempts.some(({ attemptId }) => isBusy(attemptId))) {
        await sleep(clock, BARRIER_STEP_MS)
      }
      await cleanNow(recordingId)
    },
    clean,
    merge(recordingId, late) {
      const deletion = journal.deletionOf(recordingId)
      if (!deletion) return
      const known = deletion.attempts.find(({ attemptId }) => attemptId === late.attemptId)
      if (known) Object.assign(known, asDeleted(late))
      else deletion.attempts.push(asDeleted(late))
      journal.save()
      clean(recordingId, 'late deletion cleanup')
    },
  }
}
