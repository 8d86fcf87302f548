/*
 * Turns one input about an open document into its next state and an ordered list of effects.
 * advanceSession lets the rule for the input change a copy of the state, and the effects are
 * handed back for a runner to carry out later. Work that needs an answer is queued as a task:
 * beginNextTask moves the first of `waiting` into `task`, the answer comes back as another input,
 * and endTask frees the place for the next one. Rules that react to news or rights leave the queue
 * alone or add to its end.
 */
import {
  edited,
  editedBehind,
  foundUnsaved,
  putAside,
  restoreLeftOver,
  restoreUnasked,
} from './drafts'
import { adopt, isKnown, resolved, sendResolved, takeLatest } from './resolving'
import type { SessionInput, SessionInputType, SessionState } from './state'
import {
  park,
  parkedConflict,
  planDraft,
  refuse,
  type SessionEffect,
  type SessionStep,
  textOf,
} from './step'
import { askForWrite, endTask, startTask } from './tasks'
import { beginWrite, DAMAGED, decideConflict, found, written } from './writing'

/**
 * The mapped type demands a rule for each input type, so an input added to the state's list
 * without one here does not compile.
 */
const RULES: {
  [Type in SessionInputType]: (step: SessionStep, input: SessionInput<Type>) => void
} = {
  edited: (step, { text }) => edited(step, text),
  'edited-behind': (step, { text, was }) => editedBehind(step, text, was),
  'images-inserted'(step, { text }) {
    // The edit comes first, so that the stopWaiting noted by askForWrite comes after whatever the
    // edit has planned.
    edited(step, text)
    askForWrite(step)
  },
  'joined-text-edited'({ session }, { text }) {
    // The object is replaced, not changed, because the state before this step still shares it.
    if (session.resolve) session.resolve = { ...session.resolve, joinedText: text }
  },
  'automatic-set'({ session, call }, { isAutomatic }) {
    // Only the running wait is cancelled; a write already in the queue still goes out, since
    // isWanted does not look at this flag.
    session.isAutomatic = isAutomatic
    if (!isAutomatic) call('stopWaiting')
  },

  due: (step) => askForWrite(step),
  'save-asked': (step, { onEnd }) => askForWrite(step, onEnd),
  'resolve-asked': resolveAsked,
  'latest-asked': latestAsked,
  'conflict-opened': (step, { conflict }) =>
    park(step, parkedConflict(step, conflict), textOf(step)),
  'next-task': beginNextTask,
  interrupted,

  found,
  written,
  resolved,
  read: documentRead,
  listed(step, { conflicts, endsTask }) {
    // The list informs; without an answer the last one stands.
    if (conflicts) step.session.conflicts = conflicts
    // Where the list was asked for as the last part of a task, the next one may begin only now.
    if (endsTask) endTask(step)
  },

  received,
  'right-changed': rightChanged,
  'access-checked': accessChecked,

  'put-aside': putAside,
  'found-unsaved': (step, { kept }) => foundUnsaved(step, kept),
  'left-over-wanted': restoreLeftOver,
  'left-over-discarded': ({ session }) => void (session.leftOver = []),
}

function resolveAsked(step: SessionStep, { text, onEnd }: SessionInput<'resolve-asked'>) {
  const { session, format, call } = step
  const { resolve, isResolving, access, canEdit } = session
  // Whoever asked is told of the refusal too, since no task is started that could tell them at its
  // end.
  if (!resolve || isResolving || access !== 'allowed' || !canEdit)
    return call('tellEnd', onEnd, false)
  if (format.isDamaged(session.stored.content) || format.isDamaged(text)) {
    session.resolveError = DAMAGED
    return call('tellEnd', onEnd, false)
  }
  // Set when asked, not when the task begins, so that a second request is refused while the first
  // still waits in the queue.
  session.isResolving = true
  startTask(step, { type: 'resolve', resolve, text, onEnd })
}

function latestAsked(step: SessionStep, { onEnd }: SessionInput<'latest-asked'>) {
  const { session, call } = step
  const { resolve, isResolving, access } = session
  // The right to edit is not asked for here, because loading the latest text writes nothing.
  if (!resolve || isResolving || access !== 'allowed') return call('tellEnd', onEnd, false)
  // Until the answer is there the conflict stands, so that nothing given up is written.
  session.isResolving = true
  session.resolveError = ''
  // Keeps the text of this moment, so that what is typed during the read can be told from what is
  // given up.
  startTask(step, { type: 'load', givenUp: textOf(step), onEnd })
}

function beginNextTask(step: SessionStep) {
  const { session, call } = step
  const [task, ...waiting] = session.waiting
  // One task at a time: endTask notes startNextTask again, so those that wait are not forgotten.
  if (session.task) return
  // A conflict may have been in its way.
  if (!task) return restoreUnasked(step)
  // Has to be set before the task begins, because beginWrite may end it at once and endTask takes
  // the one to end from here.
  session.task = task
  session.waiting = waiting
  if (task.type === 'write') beginWrite(step, task)
  else if (task.type === 'resolve') sendResolved(step, task.resolve, task.text)
  else call('read')
}

function interrupted(step: SessionStep) {
  const { session } = step
  // One that could not begin is still the first of those that wait.
  if (!session.task) {
    // Moved out of the queue so that endTask ends this one and tells its asker; left there, it
    // would begin again. With nothing waiting it is null.
    session.task = session.waiting[0] ?? null
    session.waiting = session.waiting.slice(1)
  }
  // Comes before endTask, which could otherwise put the failed write back in the queue. With
  // requests 3 and 4 asked for, refusedRequest becomes 4 and neither is wanted any more.
  refuse(step, 'Save failed.')
  endTask(step)
}

function documentRead(step: SessionStep, answer: SessionInput<'read'>) {
  const { session } = step
  const { task } = session
  const { fresh } = answer
  if (fresh) session.path = fresh.path
  // A write reads only after a conflict in its answer, to see whether the newest text settles it.
  if (task?.type === 'write') return decideConflict(step, fresh)
  if (task?.type === 'load') return takeLatest(step, task.givenUp, answer)
  // Left are comparisons, which take over what is new and end quietly if nothing could be read.
  if (fresh) adopt(step, fresh)
  endTask(step)
}

function received(step: SessionStep, { document }: SessionInput<'received'>) {
  const { session } = step
  session.path = document.path
  // A document that arrives shows that it may be read again, so a draft that had to wait gets its
  // turn.
  if (session.access === 'denied') {
    session.access = 'allowed'
    planDraft(step)
  }
  if (isKnown(step, document)) return
  // If this window wrote r2 on r1 and r1 arrives late, taking it would set the document back.
  // ownRevisions is not empty then, so the document is read anew instead.
  if (session.ownRevisions.length === 0 && !session.isSaving) return adopt(step, document)
  // It may have been read before the last write of this window.
  startTask(step, { type: 'compare' })
}

function rightChanged(step: SessionStep, { canEdit }: SessionInput<'right-changed'>) {
  const { session, call } = step
  if (canEdit === session.canEdit) return
  session.canEdit = canEdit
  if (canEdit) return planDraft(step)
  call('stopWaiting')
  // With a draft, the conflict and the messages stay, because they still concern text that is not
  // stored.
  if (session.draft) return
  session.resolve = null
  session.resolveError = ''
  session.saveError = ''
}

function accessChecked(step: SessionStep, { check }: SessionInput<'access-checked'>) {
  const { session, call } = step
  const { path, accessChange, status } = check
  // Answers may overtake each other: after change 7 one for change 6 is dropped, while another for
  // 7 still counts. The first one passes because lastAccessChange starts at -Infinity.
  if (path !== session.path || accessChange < session.lastAccessChange) return
  session.lastAccessChange = accessChange
  session.access = status
  if (status === 'allowed') planDraft(step)
  else call('stopWaiting')
}

/**
 * The type parameter ties the rule to its input; looked up with the plain union, the rule would
 * accept none of the inputs.
 */
function decide<Type extends SessionInputType>(step: SessionStep, input: SessionInput<Type>): void {
  RULES[input.type](step, input)
}

/** Decides what one input means for the document: its next state, and what is to be done, in order. */
export function advanceSession(
  state: SessionState,
  input: SessionInput,
  surroundings: Pick<SessionStep, 'format' | 'now' | 'isEnded'>,
): { state: SessionState; effects: SessionEffect[] } {
  const effects: SessionEffect[] = []
  // A shallow copy: rules may assign fields, but must replace the lists and objects in them, which
  // the old state still holds.
  const session = { ...state }
  // The arguments are fixed when the call is noted, so a later change of the session in the same
  // step does not alter them.
  const call: SessionStep['call'] = (name, ...args) =>
    void effects.push((runner) => runner[name](...args))
  decide({ ...surroundings, session, call }, input)
  return { state: session, effects }
}
