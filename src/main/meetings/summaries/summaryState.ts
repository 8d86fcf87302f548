import type { RecordingMetadata, RecordingSummaryState } from '@shared/bridge'
import { CHOOSE_MESSAGE } from './backends'
import { activeAttemptOf, isOver, type SummaryEntry } from './journal'

export const SIGNED_OUT = 'Summary backend is signed out. Sign in to that Deployment to continue.'
export const OTHER_USER =
  'Summary backend is signed in as a different user. Sign in as the original user to continue.'
export const WAITING = 'Summary is waiting for the Deployment session.'
const BLOCKED = { 'other-user': OTHER_USER, 'signed-out': SIGNED_OUT, none: CHOOSE_MESSAGE }
const NOT_MEANINGFUL = 'No useful summary could be created from this recording.'
const FAILED = 'Could not retrieve the Recording Summary.'
const REGENERATING = 'Regenerating summary…'
const OUTDATED = 'Previous summary — transcript changed'

export interface SummaryFacts {
  recording: RecordingMetadata | null
  entry: SummaryEntry
  hasSummary: boolean
  isAutomatic: boolean
  /** "none": no deployment was ever chosen. */
  backend: 'signed-in' | 'other-user' | 'signed-out' | 'none'
}

/** The state of a recording's summary, in words for people. */
export function describeSummary(facts: SummaryFacts): RecordingSummaryState {
  const { recording, entry, hasSummary, isAutomatic, backend } = facts
  const attempt = activeAttemptOf(entry)
  const about = {
    revision: attempt?.revision ?? entry.currentTranscriptRevision,
    transcriptSha256: attempt?.transcriptSha256 ?? entry.currentTranscriptSha256,
    hasPreviousSummary: hasSummary,
  }
  const isUnwanted = !isAutomatic && !attempt?.postIssued

  if (recording?.status === 'transcribing') {
    return hasSummary
      ? { ...about, status: 'stale', message: REGENERATING }
      : { ...about, status: 'pending', message: WAITING }
  }
  if (!attempt && entry.problem) return { ...about, status: 'failed', message: entry.problem }
  if ((!attempt || !isOver(attempt)) && isUnwanted) {
    return hasSummary
      ? { ...about, status: 'stale', message: OUTDATED }
      : { ...about, status: 'not_started' }
  }
  if (!attempt) {
    if (backend === 'signed-in') return { ...about, status: 'pending', message: WAITING }
    return { ...about, status: 'blocked', message: BLOCKED[backend] }
  }
  if (!isOver(attempt)) {
    if (hasSummary) return { ...about, status: 'stale', message: REGENERATING }
    const { message } = attempt
    if (attempt.status === 'blocked') return { ...about, status: 'blocked', message }
    return backend === 'signed-in'
      ? { ...about, status: 'pending', message }
      : { ...about, status: 'blocked', message: BLOCKED[backend] }
  }

  const { result } = attempt
  const isCurrent =
    attempt.revision === entry.currentTranscriptRevision &&
    attempt.transcriptSha256 === entry.currentTranscriptSha256
  if (attempt.status === 'complete' && result === 'summary' && isCurrent && hasSummary) {
    return { ...about, status: 'ready', result }
  }
  const isMeaningless = result === 'not_meaningful'
  const message = isMeaningless ? NOT_MEANINGFUL : (attempt.message ?? FAILED)
  if (hasSummary) return { ...about, status: 'stale', message, result }
  return { ...about, status: isMeaningless ? 'not_meaningful' : 'failed', message, result }
}
