import { joinTexts } from '../joinTexts'
import type { KeptText, StoredText, UnsavedText } from '../saveSessionTypes'
import { unsavedText } from './state'
import { canWrite, editable, park, planWrite, setDraft, type SessionStep, textOf } from './step'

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
  setDraft(step, { base, text: once(text) })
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
  const joined = joinTexts(newest, was, other)
  setDraft(step, { base, text: () => (joined.isClean ? joined.text : newest) })
  if (joined.isClean) {
    step.call('showText', joined.text)
    return planWrite(step)
  }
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

/** What may not be written unasked is offered to whoever comes back. */
export function putAside(step: SessionStep): void {
  const { session, format } = step
  const left = unsavedText(session, format)
  if (!session.draft || !left) return
  setDraft(step, null)
  session.leftOver = [...session.leftOver, left]
}

export function foundUnsaved(step: SessionStep, { earlier = [], ...last }: KeptText): void {
  const { session, format } = step
  const left = [...earlier, last]
  if (!format.asksBeforeRestoring) return left.forEach((unsaved) => restore(step, unsaved))
  const stored = editable(step, session.stored)
  const news = left.filter(({ text }) => text !== stored)
  if (news.length > 0) session.leftOver = [...session.leftOver, ...news]
}

export function restoreLeftOver(step: SessionStep): void {
  const { leftOver } = step.session
  step.session.leftOver = []
  for (const unsaved of leftOver) restore(step, unsaved)
}

function restore(step: SessionStep, { base, text: mine, sent = mine, joined }: UnsavedText) {
  const { session, call } = step
  const { draft } = session
  if (draft) return joinDraft(step, draft.base, draft.text(), editable(step, base), mine)
  session.unanswered = { base, mine: sent, joined }
  setDraft(step, { base, text: () => mine })
  call('showText', mine)
  planWrite(step)
}
