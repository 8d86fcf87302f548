import { createHash, randomUUID } from 'node:crypto'
import type { RecordingMetadata, RecordingSummaryState } from '@shared/bridge'
import { backoff } from '@shared/time/backoff'
import { NOT_OFFERED } from '@shared/loomwellProtocol'
import type { Startable } from '@shared/startable'
import type { Clock } from '@shared/time/clock'
import type { Instances } from '../../instances'
import type { RecordingFolders } from '../recordings/folders'
import { isRecordingId, requireRecordingId } from '../recordings/recordingId'
import type { SettingsFile } from '../settings/settingsFile'
import { pickChoice, type BackendChoice, type SummaryBackends } from './backends'
import { createDeletions } from './deletions'
import {
  activeAttemptOf,
  backendOf,
  changeRecord,
  createEntry,
  isOver,
  openJournal,
  type SummaryAttempt,
  type SummaryEntry,
} from './journal'
import {
  createSummaryRequests,
  hasStatus,
  SummaryRequestError,
  type BackendAccess,
  type RemoteAttempt,
} from './requests'
import { createSummaryFiles, type SummaryFiles } from './summaryFiles'
import { describeSummary, OTHER_USER, SIGNED_OUT, WAITING, type SummaryFacts } from './summaryState'

const POLL_MS = 2000
/** A deployment may need a moment before it knows of a request whose answer was lost. */
const MAX_NOT_FOUND = 5
/** In a shorter recording somebody only tried the button. */
const MIN_DURATION_MS = 3000
const UNREACHABLE = { baseMs: POLL_MS, maxExponent: 5, ceilingMs: 60_000, jitter: 0.2 }

const UNSUPPORTED = 'Automatic summaries are not supported by this Deployment.'
const RECONCILING = 'Summary request is being reconciled.'
const UNREADABLE = 'The transcript of this Recording cannot be read.'
const SWITCHED_OFF =
  'Automatic summaries are off. Turn them on in the settings under Meetings to have this Recording summarised.'

export interface SummariesDeps {
  journalPath: string
  instances: Instances
  settings: SettingsFile
  backends: SummaryBackends
  folders: RecordingFolders
  clock: Clock
  onChanged(): void
  /** A person has deleted the recording, though its folder may still be in use. */
  isBeingRemoved(id: string): boolean
}

/** Lets a deployment summarise each meeting once, also across lost answers, sign-outs and restarts. */
export interface Summaries extends Startable {
  readonly files: Omit<SummaryFiles, 'save' | 'hasSummary'>
  /** Continues all summaries that wait. */
  resume(): void

  /** To be called when a transcript is complete. */
  transcriptReady(id: string): void
  /** The same for a recording that was transcribed again, which always makes a new summary. */
  transcriptRenewed(id: string): void
  stateOf(id: unknown): RecordingSummaryState
  /** The same for a recording that has just been read. */
  describe(recording: RecordingMetadata): RecordingSummaryState
  retry(id: unknown): Promise<void>

  isDeleting(id: string): boolean
  /** The recording is gone from now on, also after a restart. */
  markDeleted(id: string): void
  /** Deletes the summaries on their deployments, now or as soon as those deployments can be reached. */
  remove(id: string): Promise<void>
}

export function createSummaries(deps: SummariesDeps): Summaries {
  const { instances, settings, backends, folders, clock } = deps
  const { sessions } = instances
  const journal = openJournal(deps.journalPath)
  const requests = createSummaryRequests(clock)
  const files = createSummaryFiles(folders)
  /** Cancels the next request about each attempt. */
  const planned = new Map<string, () => void>()
  /** Attempts that are being sent, and those that are being asked about. */
  const submitting = new Set<string>()
  const polling = new Set<string>()
  const unreachable = new Map<string, number>()
  let isRunning = false

  const deletions = createDeletions({
    journal,
    requests,
    clock,
    accessTo,
    isBusy: (attemptId) => submitting.has(attemptId) || polling.has(attemptId),
    tell,
  })

  function tell() {
    if (isRunning) deps.onChanged()
  }
  function save() {
    journal.save()
    tell()
  }
  const isAutomatic = () => settings.get().automaticSummaries
  const inBackground = (id: string, what: string, work: Promise<unknown>) =>
    void work.catch((error) => console.error(`[meetingSummary:${id}] ${what} failed`, error))

  /** Where the attempt belongs, or why it has to wait. */
  function accessTo(
    attempt: SummaryAttempt,
  ): BackendAccess | Pick<SummaryAttempt, 'status' | 'message'> {
    const choice = backendOf(attempt)
    const instance = backends.find(choice)
    if (!instance || !backends.isSignedIn(choice)) return { status: 'blocked', message: SIGNED_OUT }
    if (backends.hasOtherUser(choice)) return { status: 'blocked', message: OTHER_USER }
    const accessToken = sessions.getSessionAccessToken(instance.id)
    if (!accessToken || !sessions.getSessionUser(instance.id))
      return { status: 'submitting', message: WAITING }
    return { baseUrl: instance.baseUrl, accessToken }
  }

  function wait(attempt: SummaryAttempt, how: Pick<SummaryAttempt, 'status' | 'message'>) {
    if (changeRecord(attempt, how)) save()
  }

  function fail(attempt: SummaryAttempt, message: string) {
    Object.assign(attempt, { status: 'failed', message, result: undefined, summary: undefined })
    save()
  }

  // A new transcript

  /** Null when it cannot be read, which does not mean that nobody spoke. */
  function readTranscript(id: string): string | null {
    try {
      return folders.readTranscript(id)
    } catch {
      return folders.read(id)?.transcriptEmpty ? '' : null
    }
  }

  /** Whoever was signed in when the meeting began gets its summary, unless somebody asks for another one. */
  function choiceFor(id: string, isForced: boolean): BackendChoice {
    const configured = backends.configured()
    const { startedBy } = folders.read(id) ?? {}
    const isHere = startedBy && startedBy.instanceId === configured.summaryBackendInstanceId
    return isHere && !isForced
      ? { ...configured, summaryBackendUserId: startedBy.userId }
      : configured
  }

  async function admit(id: string, { isForced = false, isNew = false } = {}): Promise<void> {
    requireRecordingId(id)
    const { durationMs } = folders.read(id) ?? {}
    if (!isRunning || journal.deletionOf(id) || deps.isBeingRemoved(id)) return
    if (durationMs !== undefined && durationMs >= 0 && durationMs < MIN_DURATION_MS) return
    const transcript = readTranscript(id)
    const digest = transcript === null ? '' : sha256(transcript)
    const known = journal.entryOf(id)
    const isSame = known !== undefined && known.currentTranscriptSha256 === digest
    const active = known && activeAttemptOf(known)
    if (isSame && !isForced && active) {
      if (!isOver(active)) inBackground(id, 'submission', submit(known, active))
      return
    }
    if (isAutomatic()) backends.establish()
    const isWaiting = isSame && !isForced && known.attempts.length === 0
    const choice = isWaiting && backends.find(known) ? pickChoice(known) : choiceFor(id, isForced)
    const entry = known ?? createEntry(id)
    if (!known) journal.add(entry)
    const { currentTranscriptRevision: revision } = entry
    const hasChanged = changeRecord(entry, {
      ...(isAutomatic() && choice.summaryBackendInstanceId && choice),
      currentTranscriptRevision: known && (isNew || !isSame) ? revision + 1 : revision,
      currentTranscriptSha256: digest,
      problem: transcript === null ? UNREADABLE : undefined,
      activeAttemptId: undefined,
    })

    const instance = backends.find(choice)
    const user = instance && sessions.getSessionUser(instance.id)
    // What was said belongs to whoever was signed in then.
    const isForeign = backends.hasOtherUser(choice)
    if (transcript === null || !isAutomatic() || !instance || !user || isForeign) {
      if (hasChanged) save()
      return
    }
    const attempt: SummaryAttempt = {
      attemptId: `${randomUUID()}-r${entry.currentTranscriptRevision}`,
      revision: entry.currentTranscriptRevision,
      transcriptSha256: digest,
      backendInstanceId: instance.id,
      backendBaseUrl: instance.baseUrl,
      backendUserId: user.id,
      status: 'submitting',
    }
    entry.attempts.push(attempt)
    entry.activeAttemptId = attempt.attemptId
    save()
    await submit(entry, attempt)
  }

  // An attempt

  /** Sends an attempt that was never sent, and asks about any other. */
  async function submit(entry: SummaryEntry, attempt: SummaryAttempt): Promise<void> {
    const { recordingId } = entry
    const { attemptId } = attempt
    if (!isRunning || isOver(attempt) || journal.entryOf(recordingId) !== entry) return
    if (submitting.has(attemptId)) return
    if (attempt.postIssued) return poll(entry, attempt)
    if (!isAutomatic()) return
    const access = accessTo(attempt)
    if (!('accessToken' in access)) return wait(attempt, access)
    const transcript = readTranscript(recordingId)
    if (transcript === null) return fail(attempt, UNREADABLE)
    if (sha256(transcript) !== attempt.transcriptSha256) {
      attempt.status = 'interrupted'
      return admit(recordingId)
    }

    submitting.add(attemptId)
    try {
      const recording = folders.read(recordingId)
      attempt.postIssued = true
      journal.save()
      const remote = await requests.submit(access, {
        idempotency_key: attemptId,
        title: recording?.title || `Recording ${recordingId}`,
        started_at: recording?.startedAt || new Date(clock.now()).toISOString(),
        ended_at: recording?.endedAt,
        transcript_sha256: attempt.transcriptSha256,
        transcript,
      })
      unreachable.delete(attemptId)
      apply(entry, attempt, remote)
      if (!isOver(attempt)) submitLater(entry, attempt, 0)
    } catch (error) {
      submissionFailed(entry, attempt, error)
    } finally {
      submitting.delete(attemptId)
      deletions.merge(recordingId, attempt)
    }
  }

  function submissionFailed(entry: SummaryEntry, attempt: SummaryAttempt, error: unknown) {
    const { attemptId } = attempt
    if (hasStatus(error, ...NOT_OFFERED)) return fail(attempt, UNSUPPORTED)
    // A refusal is final: the deployment does not know this attempt.
    if (hasStatus(error, 400, 413, 422)) return fail(attempt, error.message)
    if (hasStatus(error, 401)) {
      attempt.postIssued = undefined
      return wait(attempt, { status: 'blocked', message: SIGNED_OUT })
    }
    if (error instanceof SummaryRequestError && error.wasNeverSent) {
      const failures = unreachable.get(attemptId) ?? 0
      unreachable.set(attemptId, failures + 1)
      Object.assign(attempt, { postIssued: undefined, status: 'submitting', message: WAITING })
      save()
      return submitLater(entry, attempt, backoff(failures, UNREACHABLE))
    }
    Object.assign(attempt, { status: 'submitting', message: RECONCILING })
    save()
    submitLater(entry, attempt, 0)
  }

  function submitLater(entry: SummaryEntry, attempt: SummaryAttempt, ms = POLL_MS) {
    const { attemptId } = attempt
    if (!isRunning || planned.has(attemptId)) return
    const cancel = clock.after(ms, () => {
      planned.delete(attemptId)
      inBackground(entry.recordingId, 'poll', submit(entry, attempt))
    })
    planned.set(attemptId, cancel)
  }

  async function poll(entry: SummaryEntry, attempt: SummaryAttempt) {
    const { recordingId } = entry
    const { attemptId } = attempt
    if (polling.has(attemptId)) return
    const access = accessTo(attempt)
    if (!('accessToken' in access)) return wait(attempt, access)
    polling.add(attemptId)
    try {
      apply(entry, attempt, await requests.read(access, attemptId))
      if (!isOver(attempt)) submitLater(entry, attempt)
    } catch (error) {
      if (journal.deletionOf(recordingId)) return
      if (!hasStatus(error, 404)) return submitLater(entry, attempt)
      const count = (attempt.reconciliationNotFoundCount ?? 0) + 1
      if (attempt.conversationId || count >= MAX_NOT_FOUND) return fail(attempt, UNSUPPORTED)
      attempt.reconciliationNotFoundCount = count
      journal.save()
      submitLater(entry, attempt)
    } finally {
      polling.delete(attemptId)
      deletions.merge(recordingId, attempt)
    }
  }

  function apply(entry: SummaryEntry, attempt: SummaryAttempt, remote: RemoteAttempt) {
    const { conversationId = attempt.conversationId, turnId = attempt.turnId, status } = remote
    if (journal.entryOf(entry.recordingId) !== entry) {
      Object.assign(attempt, { conversationId, turnId, status })
      return
    }
    const isComplete = status === 'complete'
    const summary =
      isComplete && remote.result === 'summary' && remote.summary?.trim()
        ? remote.summary
        : undefined
    const isCurrent =
      entry.activeAttemptId === attempt.attemptId &&
      entry.currentTranscriptRevision === attempt.revision &&
      entry.currentTranscriptSha256 === attempt.transcriptSha256
    // The files come first: an attempt is not over until its result is stored.
    if (summary !== undefined && isCurrent) files.save(entry.recordingId, summary, remote)
    const hasChanged = changeRecord(attempt, {
      conversationId,
      turnId,
      status,
      message: remote.message,
      reconciliationNotFoundCount: undefined,
      ...(isComplete && { result: remote.result, summary }),
    })
    if (hasChanged) save()
  }

  function resume() {
    if (!isRunning) return
    if (isAutomatic()) backends.establish()
    for (const entry of journal.recordings) {
      const { recordingId } = entry
      const active = activeAttemptOf(entry)
      if (!active) {
        if (isAutomatic())
          inBackground(recordingId, 'pending Summary admission', admit(recordingId))
      } else if (isAbandoned(active)) {
        inBackground(
          recordingId,
          'renewed Summary admission',
          admit(recordingId, { isForced: true }),
        )
      } else if (!isOver(active)) {
        inBackground(recordingId, 'startup reconciliation', submit(entry, active))
      }
    }
    for (const id of journal.deletions.map(({ recordingId }) => recordingId)) {
      deletions.clean(id, 'deletion reconciliation')
    }
  }

  function backendStateOf(choice: BackendChoice): SummaryFacts['backend'] {
    if (backends.hasOtherUser(choice)) return 'other-user'
    if (backends.isSignedIn(choice)) return 'signed-in'
    return choice.summaryBackendInstanceId ? 'signed-out' : 'none'
  }

  /** The deployment of the attempt was removed, and another one makes the summary. */
  const isAbandoned = (attempt: SummaryAttempt) =>
    !isOver(attempt) && backends.isReplaced(backendOf(attempt))

  function describe(id: string, recording: RecordingMetadata | null): RecordingSummaryState {
    if (!isRunning) return { status: 'not_started' }
    const entry = journal.entryOf(id)
    const hasSummary = files.hasSummary(id)
    if (!entry) {
      // A damaged journal must not hide the summaries that are there.
      return hasSummary
        ? { status: 'ready', result: 'summary', hasPreviousSummary: true }
        : { status: 'not_started' }
    }
    const active = activeAttemptOf(entry)
    const backend = backendStateOf(active ? backendOf(active) : entry)
    return describeSummary({ recording, entry, hasSummary, isAutomatic: isAutomatic(), backend })
  }

  return {
    files,
    start() {
      isRunning = true
      backends.establish()
      const unsubscribe = sessions.onSessionAvailabilityChanged(resume)
      // The program may have ended between forgetting a recording and removing it.
      for (const { recordingId } of journal.deletions) {
        inBackground(recordingId, 'removal', folders.remove(recordingId))
      }
      resume()
      return () => {
        isRunning = false
        unsubscribe()
        for (const cancel of planned.values()) cancel()
        planned.clear()
      }
    },
    resume,

    transcriptReady: (id) => inBackground(id, 'Summary admission', admit(id)),
    transcriptRenewed: (id) =>
      inBackground(id, 'Summary admission', admit(id, { isForced: true, isNew: true })),
    stateOf: (id) =>
      isRecordingId(id) ? describe(id, folders.read(id)) : { status: 'not_started' },
    describe: (recording) => describe(recording.id, recording),
    async retry(id) {
      const entry = journal.entryOf(requireRecordingId(id))
      if (!entry) throw new Error(`Recording "${String(id)}" has no Summary state.`)
      const active = activeAttemptOf(entry)
      if (active && !isOver(active) && !isAbandoned(active)) {
        throw new Error('This Recording Summary is still being generated.')
      }
      await admit(entry.recordingId, { isForced: true })
      // Without this error nobody would notice that the recording waits for the setting.
      if (!isAutomatic()) throw new Error(SWITCHED_OFF)
    },

    isDeleting: (id) => journal.deletionOf(id) !== undefined,
    markDeleted: deletions.markDeleted,
    remove: async (id) => (isRunning ? deletions.remove(id) : undefined),
  }
}

const sha256 = (text: string) => createHash('sha256').update(text).digest('hex')
