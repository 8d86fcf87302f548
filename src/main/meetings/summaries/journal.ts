import { existsSync, renameSync } from 'node:fs'
import { anything, filledText, having, listOf, type Check } from '@shared/json/checks'
import { recordOf } from '@shared/json/records'
import { readJsonFile, writeJsonFile } from '../../files/jsonFile'
import type { BackendChoice } from './backends'

/** One request for a summary. The deployment knows it by its id, so that nothing is made twice. */
export interface SummaryAttempt {
  attemptId: string
  revision: number
  transcriptSha256: string
  backendInstanceId: string
  backendBaseUrl?: string
  backendUserId: string
  /** "submitting" and "blocked" are our own words, everything else is the deployment's. */
  status: string
  message?: string
  /** The request may have arrived: from then on it is asked about, never sent again. */
  postIssued?: boolean
  conversationId?: string
  turnId?: string
  result?: string
  summary?: string
  /** How often the deployment did not know an attempt whose answer was lost. */
  reconciliationNotFoundCount?: number
}

/** Without an active attempt the recording waits for its turn. */
export interface SummaryEntry extends BackendChoice {
  recordingId: string
  currentTranscriptRevision: number
  currentTranscriptSha256: string
  attempts: SummaryAttempt[]
  activeAttemptId?: string
  /** Why no summary could be asked for. */
  problem?: string
}

export interface DeletedAttempt extends SummaryAttempt {
  remoteDeletePending: boolean
}

/** Remembers a deleted recording until its summaries are deleted on their deployments. */
interface SummaryDeletion {
  recordingId: string
  attempts: DeletedAttempt[]
}

export interface SummaryJournal {
  readonly recordings: readonly SummaryEntry[]
  readonly deletions: readonly SummaryDeletion[]
  entryOf(recordingId: string): SummaryEntry | undefined
  deletionOf(recordingId: string): SummaryDeletion | undefined
  add(entry: SummaryEntry): void
  /** Turns the recording's entry, if it has one, into what is still to be deleted. */
  moveToDeletions(recordingId: string): SummaryDeletion
  forget(deletion: SummaryDeletion): void
  /** To be called after every change of a record. */
  save(): void
}

const TERMINAL: ReadonlySet<string> = new Set(['complete', 'failed', 'cancelled', 'interrupted'])
export const isOver = ({ status }: SummaryAttempt): boolean => TERMINAL.has(status)

export const activeAttemptOf = ({ attempts, activeAttemptId }: SummaryEntry) =>
  attempts.find(({ attemptId }) => attemptId === activeAttemptId)

export const backendOf = (attempt: SummaryAttempt): BackendChoice => ({
  summaryBackendInstanceId: attempt.backendInstanceId,
  summaryBackendBaseUrl: attempt.backendBaseUrl,
  summaryBackendUserId: attempt.backendUserId,
})

export const createEntry = (recordingId: string): SummaryEntry => ({
  recordingId,
  currentTranscriptRevision: 1,
  currentTranscriptSha256: '',
  attempts: [],
})

/** Changes a record in place. Returns whether anything is different. */
export function changeRecord<T extends object>(record: T, changes: Partial<T>): boolean {
  const before = JSON.stringify(record)
  Object.assign(record, changes)
  return JSON.stringify(record) !== before
}

const isAttempt = having({
  attemptId: filledText,
  backendInstanceId: filledText,
  status: filledText,
})
const holdsAttempts = having({ recordingId: filledText, attempts: listOf(isAttempt) })

export function openJournal(path: string): SummaryJournal {
  const content = readJsonFile(path)
  const lists = recordOf(content)
  const recordings = soundRecords(lists.recordings, holdsAttempts as Check<SummaryEntry>)
  const deletions = soundRecords(lists.deletions, holdsAttempts as Check<SummaryDeletion>)
  let isDamaged = existsSync(path) && !(recordings.isWhole && deletions.isWhole)

  const journal: SummaryJournal = {
    recordings: recordings.list,
    deletions: deletions.list,
    entryOf: (id) => recordings.list.find(({ recordingId }) => recordingId === id),
    deletionOf: (id) => deletions.list.find(({ recordingId }) => recordingId === id),
    add: (entry) => void recordings.list.push(entry),
    moveToDeletions(recordingId) {
      const known = journal.deletionOf(recordingId)
      const deletion = known ?? { recordingId, attempts: [] }
      if (!known) deletions.list.push(deletion)
      const entry = journal.entryOf(recordingId)
      if (entry) {
        deletion.attempts.push(...entry.attempts.map((attempt) => asDeleted(attempt)))
        remove(recordings.list, entry)
      }
      return deletion
    },
    forget: (deletion) => remove(deletions.list, deletion),
    save() {
      if (isDamaged) {
        renameSync(path, path.replace(/\.json$/, `.damaged-${Date.now()}.json`))
        isDamaged = false
      }
      const { list } = recordings
      writeJsonFile(path, { version: 1, recordings: list, deletions: deletions.list }, INDENTED)
    },
  }
  return journal
}

const INDENTED = { indented: true }

/** The text of the summary is deleted with the recording. */
export function asDeleted({ summary: _text, ...attempt }: SummaryAttempt): DeletedAttempt {
  return { ...attempt, remoteDeletePending: true }
}

function soundRecords<T>(value: unknown, isSound: Check<T>): { list: T[]; isWhole: boolean } {
  if (!listOf(anything)(value)) return { list: [], isWhole: false }
  const list = value.filter(isSound)
  return { list, isWhole: list.length === value.length }
}

function remove<T>(list: T[], record: T) {
  const at = list.indexOf(record)
  if (at >= 0) list.splice(at, 1)
}
