/*
 * Sends joined texts, deals with the answers, and takes over what others have stored. After
 * sendResolved the answer comes to resolved, which keeps the stored text, shows a further
 * conflict, sends once more or reports the failure. takeLatest ends a load, while adopt takes news
 * only if isKnown has not seen its revision. The task goes on through each new sending and ends in
 * endTask or with the list of conflicts.
 */
import { failureMessage } from '@renderer/services/loomwell/transport'
import { joinTexts } from '../joinTexts'
import { type ResolveState, resolveStateFromTexts } from '../resolveState'
import type { StoredText } from '../saveSessionTypes'
import { isStaleRevisionError } from '../writeFailures'
import { continueOn } from './drafts'
import { type SessionInput, storedTextOf } from './state'
import { editable, keepOwn, parkedConflict, planDraft, type SessionStep } from './step'
import { endTask } from './tasks'

/** Sends what has become of two texts. */
export function sendResolved({ session, call }: SessionStep, resolve: ResolveState, text: string) {
  // Also set here because a write may send a resolution that no person has asked for.
  session.isResolving = true
  session.resolveError = ''
  // Takes the path of now, so a second sending after a move goes to the new place.
  call('resolve', { path: session.path, resolve, text, stored: session.stored })
}

export function resolved(step: SessionStep, { sent, outcome }: SessionInput<'resolved'>): void {
  const { session, format, call } = step
  if ('answer' in outcome) {
    const { answer } = outcome
    if (answer.status === 'conflict') session.resolve = parkedConflict(step, answer)
    else {
      // Cleared before planDraft, which plans nothing while a conflict is open. What was typed
      // beyond parkedText can then be written.
      session.resolve = null
      session.isResolving = false
      continueOn(step, keepOwn(step, answer), session.parkedText)
      planDraft(step)
    }
    return call('listConflicts', true)
  }
  const { failure, fresh } = outcome
  if (fresh) session.path = fresh.path
  // The conflict was answered against a revision that is no longer the newest, so the sent text
  // has to be compared with the fresh one.
  if (fresh && isStaleRevisionError(failure)) {
    const { conflictId, currentRevision, currentText } = sent.resolve
    const texts = resolveStateFromTexts(currentRevision, currentText, sent.text, fresh, format)
    // Keeps the id, so that the next attempt still settles the same conflict.
    const next = { ...texts, ...(conflictId && { conflictId }) }
    // What others have changed since in other lines needs no decision.
    const isNews = currentText !== undefined && next.currentText !== currentText
    // Joins the sent text with the newest one, measured from the text the person decided against.
    // Only a clean result goes out without asking again.
    const joined = isNews && joinTexts(sent.text, currentText, editable(step, fresh))
    if (joined && joined.isClean) return sendResolved(step, next, joined.text)
    session.resolve = next
  } else if (fresh && fresh.path !== sent.path) {
    // Somebody has moved the document.
    return sendResolved(step, sent.resolve, sent.text)
  } else {
    // A resolution sent without a person has no open conflict here; its failure opens one, so that
    // somebody can decide.
    session.resolve ??= sent.resolve
    session.resolveError = failureMessage(failure, 'Failed to resolve conflict.')
  }
  endTask(step)
}

/** What is not stored is given up only now that the latest text is there. */
export function takeLatest(
  step: SessionStep,
  givenUp: string,
  { fresh, failure }: SessionInput<'read'>,
) {
  const { session, call } = step
  if (fresh) {
    session.resolve = null
    session.isResolving = false
    // A text sent without an answer is given up as well; otherwise the next write would first look
    // for it.
    session.unanswered = null
    session.stored = storedTextOf(fresh)
    session.saveError = ''
    continueOn(step, session.stored, givenUp)
    planDraft(step)
    call('tellStored', { ...session.stored, path: session.path })
  } else {
    // The given-up text is still in the draft, so a failed read loses nothing.
    const text = failureMessage(failure, 'Failed to load latest.')
    // The deployment knows nothing of some conflicts: without the question, the own text would win.
    if (session.resolve?.conflictId && !session.draft?.clash) {
      session.resolve = null
      session.saveError = text
    } else session.resolveError = text
  }
  endTask(step)
}

/** What somebody else has written. */
export function adopt(step: SessionStep, fresh: StoredText): void {
  const { session, call } = step
  if (isKnown(step, fresh)) return
  // A draft keeps its own base, so its next write still names the revision it was made from, and
  // the screen is left as it is.
  session.stored = storedTextOf(fresh)
  if (!session.draft) call('showText', editable(step, fresh))
}

/**
 * Earlier writes of this window count too, because news of one may arrive when a later one is
 * already stored.
 */
export const isKnown = ({ session }: SessionStep, { revision }: StoredText): boolean =>
  revision === session.stored.revision || session.ownRevisions.includes(revision)
