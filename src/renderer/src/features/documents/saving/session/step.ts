import type { StoredDocument } from '@renderer/services/loomwell/workspaceEvents'
import type { DocumentFormat } from '../documentFormat'
import type { SentText } from '../findSentText'
import { type ResolveState, resolveStateFromConflict } from '../resolveState'
import type { StoredText } from '../saveSessionTypes'
import {
  editedText,
  type SentResolution,
  type SentWrite,
  type SessionState,
  storedTextOf,
} from './state'

/** What a step asks of its runner, with the arguments. */
interface SessionCalls {
  /** Looks what has become of a text that was sent without an answer. */
  find: [sent: SentText]
  write: [sent: SentWrite]
  resolve: [sent: SentResolution]
  read: []
  listConflicts: [endsTask: boolean]
  /** Starts the wait for the next write anew. */
  wait: [ms: number]
  stopWaiting: []
  showText: [text: string]
  tellStored: [stored: StoredDocument]
  /** Has the next task begin once this step is carried out. */
  startNextTask: []
  /** Tells whoever asked for a task that it has ended. */
  tellEnd: [onEnd: (isStored: boolean) => void, isStored: boolean]
}

export type SessionRunner = {
  [Name in keyof SessionCalls]: (...args: SessionCalls[Name]) => void
}

/** Something that a step wants done; carried out in order once the step is decided. */
export type SessionEffect = (runner: SessionRunner) => void

/** One step: its rules change `session`, a copy of their own, and note what is to be done afterwards. */
export interface SessionStep {
  readonly session: { -readonly [Name in keyof SessionState]: SessionState[Name] }
  readonly format: DocumentFormat
  readonly now: number
  /** The sign-in has ended; nothing is written any more. */
  readonly isEnded: boolean
  call<Name extends keyof SessionCalls>(name: Name, ...args: SessionCalls[Name]): void
}

const MAX_OWN_REVISIONS = 50

export const editable = ({ format }: SessionStep, { content }: Pick<StoredText, 'content'>) =>
  format.editableText(content)
export const textOf = ({ session, format }: SessionStep) => editedText(session, format)

export const canWrite = ({ session, isEnded }: SessionStep): boolean =>
  !isEnded && !session.resolve && session.access === 'allowed' && session.canEdit

/** A conflict is being settled, by a person or without one. */
export const isInConflict = ({ session }: SessionStep): boolean =>
  session.resolve !== null || session.undecided !== null || session.isResolving

export function setDraft({ session }: SessionStep, draft: SessionState['draft']): void {
  session.draft = draft
  session.isDirty = draft !== null
}

export function planWrite(
  { session, format, call }: SessionStep,
  waitMs = format.autosaveMs,
): void {
  if (session.isAutomatic) call('wait', waitMs)
  else call('stopWaiting')
}

/** Writes what had to wait for something else than the person. */
export function planDraft(step: SessionStep): void {
  if (step.session.draft && canWrite(step)) planWrite(step)
}

export function refuse({ session }: SessionStep, saveError: string): void {
  session.refusedRequest = session.lastRequest
  session.saveError = saveError
}

/** Takes the answer to a write of this window. */
export function keepOwn({ session, now, call }: SessionStep, answer: StoredText): StoredText {
  const stored = storedTextOf(answer)
  const { ownRevisions } = session
  const isFull = ownRevisions.length >= MAX_OWN_REVISIONS
  session.ownRevisions = [...(isFull ? [] : ownRevisions), stored.revision]
  session.failures = 0
  session.unanswered = null
  session.late = null
  session.stored = stored
  session.savedAt = now
  session.saveError = ''
  call('tellStored', { ...stored, path: session.path })
  return stored
}

/** Somebody has to join two texts by hand. */
export function park({ session, call }: SessionStep, resolve: ResolveState, mine: string): void {
  call('stopWaiting')
  session.unanswered = null
  session.parkedText = mine
  session.resolve = resolve
  session.resolveError = ''
  session.saveError = ''
}

export const parkedConflict = (
  { format }: SessionStep,
  conflict: Parameters<typeof resolveStateFromConflict>[0],
) => resolveStateFromConflict(conflict, format)
