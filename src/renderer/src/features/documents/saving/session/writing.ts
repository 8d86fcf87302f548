/*
 * Carries a write from the draft to the stored text. beginWrite first looks for a text that was
 * sent without an answer; writeDraft then sends the draft, and written passes the outcome to
 * takeAnswer or recover. A conflict is kept as `undecided` until the newest text is read and
 * decideConflict joins it or parks it for a person. Branches either end the task or ask for
 * something whose answer carries it on, so a new branch must do one of the two or the queue stands
 * still.
 */
import { backoff, type BackoffRule } from '@shared/time/backoff'
import type {
  DocumentUpdate,
  LoomwellDocument,
} from '@renderer/services/loomwell/knowledge/documentClient'
import { isFinalFailure } from '@renderer/services/reading/readUntilAnswered'
import { failureMessage, isNotFound } from '@renderer/services/loomwell/transport'
import { holdsSentText } from '../findSentText'
import { joinTexts } from '../joinTexts'
import { resolveStateFromTexts } from '../resolveState'
import { isStaleRevisionError } from '../writeFailures'
import { continueOn, dropDraft } from './drafts'
import { sendResolved } from './resolving'
import { type SentWrite, type SessionInput, storedTextOf } from './state'
import {
  canWrite,
  editable,
  keepOwn,
  park,
  parkedConflict,
  planWrite,
  refuse,
  setDraft,
  type SessionStep,
} from './step'
import { endTask, isWanted, type WriteTask } from './tasks'

/** How often a text that nobody else has changed is written again on a newer revision. */
const MAX_FAST_FORWARDS = 2
/**
 * Used with the number of failures so far, which keepOwn sets back to 0.
 */
const RETRIES: BackoffRule = { baseMs: 5000, maxExponent: 3, ceilingMs: 30_000 }
export const DAMAGED = 'This document has an invalid citation bundle. Repair it before saving.'

export function beginWrite(step: SessionStep, task: WriteTask): void {
  // An unanswered text may have been stored after all; writing past it could bring the person into
  // conflict with their own words.
  const { unanswered } = step.session
  if (!isWanted(step, task)) endTask(step)
  else if (unanswered) step.call('find', unanswered)
  else writeDraft(step)
}

export function found(step: SessionStep, { sent, where, failure }: SessionInput<'found'>): void {
  const { session } = step
  // A conflict was opened during the search, and nothing is written before it is settled.
  if (session.resolve) return endTask(step)
  if (where) {
    const { fresh, isStored, parked } = where
    const { mine, joined } = sent
    session.path = fresh.path
    // Kept although it may not be there yet: joinWithNewest can still recognise it in a later
    // text. keepOwn clears it where it proves to be stored.
    session.late = sent
    session.unanswered = null
    // The sent text has become a conflict. Parking it makes canWrite false, so writeDraft below
    // only ends the task.
    if (parked) park(step, { ...parked, ...(joined && { joinedText: joined.text }) }, mine)
    else if (isStored) continueOn(step, keepOwn(step, fresh), mine)
  } else if (!isFinalFailure(failure)) {
    // `unanswered` stays set, so the next attempt searches again before it writes.
    fail(step, failure)
    return endTask(step)
  }
  // Where it may not be read, it may still be written.
  writeDraft(step)
}

function writeDraft(step: SessionStep, attempt = 0): void {
  const { session, format, call } = step
  const { draft } = session
  if (!draft || !canWrite(step)) return endTask(step)
  const { base } = draft
  const mine = draft.text()
  // Typing that was taken back needs no write. A repeated attempt is sent even so, because its
  // base was moved to the newer text and equality no longer means that nothing was changed.
  if (attempt === 0 && mine === editable(step, base)) {
    dropDraft(step)
    return endTask(step)
  }
  if (format.isDamaged(base.content) || format.isDamaged(mine)) {
    refuse(step, DAMAGED)
    return endTask(step)
  }
  // Noted before the request goes out; if no answer comes, this is what the next write looks for.
  session.unanswered = { base, mine }
  session.isSaving = true
  session.saveError = ''
  const content = format.storedText(mine, base.content)
  call('write', { base, mine, path: session.path, content, attempt })
}

export function written(step: SessionStep, { sent, outcome }: SessionInput<'written'>): void {
  // A conflict was opened while the write was on its way, so neither a retry nor a second conflict
  // may replace it.
  if (step.session.resolve) {
    // What has been typed since waits for its person; only then is it put on what is stored by now.
    if ('answer' in outcome && outcome.answer.status === 'committed') keepOwn(step, outcome.answer)
    return step.call('listConflicts', true)
  }
  if ('answer' in outcome) takeAnswer(step, outcome.answer, sent.mine)
  else recover(step, outcome.failure, outcome.fresh, sent)
}

function takeAnswer(step: SessionStep, answer: DocumentUpdate, mine: string) {
  if (answer.status === 'committed') {
    // The draft may have grown since; `mine` tells continueOn which part of it is stored now.
    continueOn(step, keepOwn(step, answer), mine)
    // It was put aside while it was on its way.
    const { leftOver } = step.session
    if (leftOver.some(({ text }) => text === mine)) {
      step.session.leftOver = leftOver.filter(({ text }) => text !== mine)
    }
    return endTask(step)
  }
  const conflict = parkedConflict(step, answer)
  // Remembered for both ways on: resolved continues the draft from it, and decideConflict joins or
  // parks it.
  step.session.parkedText = mine
  step.session.unanswered = null
  // Where only the lists of sources differed, nobody has anything to decide.
  const isJoined =
    conflict.mergedContent !== answer.merged_content && !conflict.mergedContent.includes('<<<<<<<')
  if (isJoined) return sendResolved(step, conflict, conflict.mergedContent)
  // The read is answered while the write is still the current task, which is how documentRead
  // finds decideConflict.
  step.session.undecided = conflict
  step.call('read')
}

/**
 * Whether two texts meet in the same lines, which only a person can join. They don't where neighbouring lines were
 * changed, or where the other text is what the person wrote before.
 */
export function decideConflict(step: SessionStep, fresh: LoomwellDocument | null): void {
  const { session } = step
  const { undecided, parkedText } = session
  // Cleared whatever comes of it; left standing, it would keep the session in conflict.
  session.undecided = null
  if (undecided && !session.resolve) {
    const joined = fresh && joinWithNewest(step, fresh)
    if (joined) return sendResolved(step, undecided, joined.text)
    park(step, undecided, parkedText)
  }
  step.call('listConflicts', true)
}

function joinWithNewest(step: SessionStep, fresh: LoomwellDocument) {
  const { late, draft, parkedText } = step.session
  // Two starting points are tried. If the base was "a", a late "ab" got stored and the person went
  // on to "abc", both sides changed the line since "a", but only the person did since "ab".
  const before = [
    draft && editable(step, draft.base),
    late && holdsSentText(fresh, late, step.format) ? late.mine : null,
  ]
  return before
    .filter((text) => text !== null)
    .map((text) => joinTexts(parkedText, text, editable(step, fresh)))
    .find(({ isClean }) => isClean)
}

function recover(
  step: SessionStep,
  failure: unknown,
  fresh: LoomwellDocument | null,
  { path, base, mine, content, attempt }: SentWrite,
) {
  const { session, format } = step
  const isStale = isStaleRevisionError(failure)
  // These failures settle that the text was not taken. After others it may have arrived, so it
  // stays to be looked for.
  if (isStale || isFinalFailure(failure)) session.unanswered = null
  // The old path is gone but the document was read at another, so the same draft is sent there.
  const isMoved = isNotFound(failure) && fresh !== null && fresh.path !== path
  if (!fresh || (!isStale && !isMoved)) {
    fail(step, failure)
    return endTask(step)
  }
  session.path = fresh.path
  if (isStale) {
    // Only the revision is newer: the content is still the base, already the sent one, or reads
    // the same as the person's text.
    const isUnchanged =
      [base.content, content].includes(fresh.content) || editable(step, fresh) === mine
    // Attempts 0 and 1 are followed by another; if attempt 2 is stale too, after three sendings, a
    // person gets to decide.
    if (isUnchanged && attempt >= MAX_FAST_FORWARDS) {
      const before = editable(step, base)
      park(step, resolveStateFromTexts(base.revision, before, mine, fresh, format), mine)
      return endTask(step)
    }
    session.stored = storedTextOf(fresh)
    // Others changed the text, so the draft is continued on theirs and written by a later task,
    // not by this attempt.
    if (!isUnchanged) {
      continueOn(step, session.stored, editable(step, base))
      return endTask(step)
    }
    // Without the new base the next attempt would name the old revision and be stale again.
    if (session.draft) setDraft(step, { ...session.draft, base: session.stored })
  }
  writeDraft(step, attempt + 1)
}

function fail(step: SessionStep, failure: unknown) {
  const { session, isEnded } = step
  // Refuses the requests made so far, not the retry: when its wait is over, `due` asks with a
  // higher number. After request 4 failed, request 5 is wanted.
  refuse(step, failureMessage(failure, 'Save failed.'))
  if (!isEnded && !isFinalFailure(failure)) planWrite(step, backoff(session.failures, RETRIES))
  session.failures += 1
}
