import { joinTexts } from '../joinTexts'
import type { KeptText, StoredText, UnsavedText } from '../saveSessionTypes'
import { unsavedTexts } from './state'
import {
  canWrite,
  editable,
  isInConflict,
  park,
  planWrite,
  setDraft,
  type SessionStep,
  textOf,
} from './step'

/** Asks for the text only once: writing a long document out takes a while. */
function once(text: string | (() => string)): () => string {
  let known = typeof text === 'string' ? text : null
  return () => (known ??= typeof text === 'string' ? text : text())
}

export function edited(step: SessionStep, text: string | (() => string)): void {
  const { session } = step
  const base = session.draft?.base ?? session.stored
  const isUndone = typeof text === 'string' && text === editable(step, base)
  if (isUndone && !session.unanswered && !session.isSaving && !session.resolve) {
    return dropDraft(step)
  }
  setDraft(step, { ...session.draft, base, text: once(text) })
  if (canWrite(step)) planWrite(step)
}

export function editedBehind(step: SessionStep, text: string, was: string): void {
  joinDraft(step, step.session.draft?.base ?? step.session.stored, text, was, textOf(step))
}

/** Nothing is left of what was typed. */
export function dropDraft(step: SessionStep): void {
  const { session, call } = step
  const base = session.draft?.base
  call('stopWaiting')
  setDraft(step, null)
  session.saveError = ''
  if (base && base.revision !== session.stored.revision) {
    call('showText', editable(step, session.stored))
  }
}

/** What was typed after `was` goes on top of what the deployment made of it. */
export function continueOn(step: SessionStep, stored: StoredText, was: string): void {
  const newest = step.session.draft?.text() ?? was
  const kept = editable(step, stored)
  if (newest === was || newest === kept) {
    setDraft(step, null)
    if (kept !== newest) step.call('showText', kept)
  } else if (kept === was) setDraft(step, { base: stored, text: () => newest })
  else joinDraft(step, stored, newest, was, kept)
}

/** Where both texts have changed the same lines, the person decides. */
function joinDraft(
  step: SessionStep,
  base: StoredText,
  newest: string,
  was: string,
  other: string,
) {
  const { session, call } = step
  const joined = joinTexts(newest, was, other)
  if (joined.isClean) {
    const clash = session.resolve ? session.draft?.clash : undefined
    setDraft(step, { base, text: () => joined.text, clash })
    call('showText', joined.text)
    return planWrite(step)
  }
  if (isInConflict(step)) return putBehind(step, { base, text: newest, was, isWanted: true })
  setDraft(step, { base, text: () => newest, clash: { was, other } })
  call('showText', newest)
  const { revision } = base
  const mergedContent = joined.text
  park(
    step,
    {
      tier: 'text',
      baseRevision: revision,
      currentRevision: revision,
      currentText: editable(step, base),
      mergedContent,
    },
    newest,
  )
}

/** One conflict at a time: this text waits until the other one is resolved. */
function putBehind({ session }: SessionStep, unsaved: UnsavedText) {
  const { leftOver } = session
  const last = leftOver.at(-1)
  const isGoingOn = last !== undefined && last.text === unsaved.was
  session.leftOver = isGoingOn
    ? [...leftOver.slice(0, -1), { ...last, text: unsaved.text }]
    : [...leftOver, unsaved]
}

/** What may not be written unasked is offered to whoever comes back. */
export function putAside(step: SessionStep): void {
  const { session, format } = step
  // A conflict is still there when they do.
  if (!session.draft || session.resolve) return
  const left = unsavedTexts(session, format)
  setDraft(step, null)
  session.leftOver = [...session.leftOver, ...left]
}

export function foundUnsaved(step: SessionStep, { earlier = [], ...last }: KeptText): void {
  const { session, format } = step
  const stored = editable(step, session.stored)
  const left = [...earlier, last].filter(
    ({ text }) => !format.asksBeforeRestoring || text !== stored,
  )
  if (left.length === 0) return
  session.leftOver = [...session.leftOver, ...left.map((text) => ({ ...text, isWanted: false }))]
  restoreUnasked(step)
}

/** What nobody has to be asked about; it may have waited for another conflict. */
export function restoreUnasked(step: SessionStep): void {
  const { session, format } = step
  while (!isInConflict(step)) {
    const next = session.leftOver.find(({ isWanted }) => isWanted || !format.asksBeforeRestoring)
    if (!next) return
    session.leftOver = session.leftOver.filter((text) => text !== next)
    restore(step, next)
  }
}

export function restoreLeftOver(step: SessionStep): void {
  const { session } = step
  session.leftOver = session.leftOver.map((text) => ({ ...text, isWanted: true }))
  restoreUnasked(step)
}

function restore(step: SessionStep, unsaved: UnsavedText) {
  const { session, call } = step
  const { base, text: mine, was, sent = mine, joined } = unsaved
  const { draft } = session
  if (!draft && was === undefined) {
    session.unanswered = { base, mine: sent, joined }
    setDraft(step, { base, text: () => mine })
    call('showText', mine)
    return planWrite(step)
  }
  const before = was ?? editable(step, base)
  const parked = was === undefined ? mine : sent
  joinDraft(step, draft?.base ?? base, parked, before, draft?.text() ?? editable(step, base))
  if (session.resolve && joined) session.resolve = { ...session.resolve, joinedText: joined.text }
  // What was typed after the two texts had met.
  if (parked !== mine) editedBehind(step, mine, parked)
}
