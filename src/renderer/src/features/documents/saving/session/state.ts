import type {
  DocumentConflict,
  DocumentUpdate,
  LoomwellDocument,
} from '@renderer/services/loomwell/knowledge/documentClient'
import type { DocumentAccessCheck } from '@renderer/services/loomwell/workspaceEvents'
import type { DocumentFormat } from '../documentFormat'
import type { SentText, Whereabouts } from '../findSentText'
import type { ResolveState } from '../resolveState'
import type { KeptText, SaveSessionState, StoredText, UnsavedText } from '../saveSessionTypes'

interface Draft {
  readonly base: StoredText
  text(): string
  /** Somebody has to join it with another text. Both were made from the one that was there before. */
  readonly clash?: { readonly was: string; readonly other: string } | undefined
}

/** Something that waits for its turn: no answer may meet a state that it does not know. */
export type SessionTask = { onEnd?: ((isStored: boolean) => void) | undefined } & (
  | { type: 'write'; request: number }
  | { type: 'resolve'; resolve: ResolveState; text: string }
  /** Reads the document, to take it in place of the text of that moment. */
  | { type: 'load'; givenUp: string }
  /** Reads it to see what is new. */
  | { type: 'compare' }
)

/** Everything that decides how a document is written. Requests and timers live with its runner. */
export interface SessionState extends SaveSessionState {
  readonly draft: Draft | null
  readonly isAutomatic: boolean
  /** A conflict that may need nobody; the newest text is being read. */
  readonly undecided: ResolveState | null
  /** What the text to be resolved already holds of the draft. */
  readonly parkedText: string
  readonly unanswered: SentText | null
  /** It was not there when somebody looked, and may have come after that. */
  readonly late: SentText | null
  readonly ownRevisions: readonly string[]
  readonly lastRequest: number
  /** Writes asked for up to this one ended with a failure; the person has to ask again. */
  readonly refusedRequest: number
  readonly failures: number
  readonly lastAccessChange: number
  readonly task: SessionTask | null
  readonly waiting: readonly SessionTask[]
}

export const storedTextOf = ({ revision, content }: StoredText): StoredText => ({
  revision,
  content,
})

export const initialSessionState = (document: LoomwellDocument): SessionState => ({
  path: document.path,
  stored: storedTextOf(document),
  isDirty: false,
  isSaving: false,
  saveError: '',
  savedAt: null,
  resolve: null,
  isResolving: false,
  resolveError: '',
  conflicts: [],
  access: 'allowed',
  canEdit: true,
  leftOver: [],
  draft: null,
  isAutomatic: true,
  undecided: null,
  parkedText: '',
  unanswered: null,
  late: null,
  ownRevisions: [],
  lastRequest: 0,
  refusedRequest: 0,
  failures: 0,
  lastAccessChange: -Infinity,
  task: null,
  waiting: [],
})

/** A text on its way to the deployment. */
export interface SentWrite extends SentText {
  path: string
  content: string
  /** How often the same text was sent before, on older revisions. */
  attempt: number
}

export interface SentResolution {
  path: string
  resolve: ResolveState
  text: string
  stored: StoredText
}

/** `fresh` is what the deployment keeps instead, if it could be read. */
export type WriteOutcome =
  | { answer: DocumentUpdate }
  | { failure: unknown; fresh: LoomwellDocument | null }

interface SessionInputs {
  edited: { text: string | (() => string) }
  'edited-behind': { text: string; was: string }
  'images-inserted': { text: string }
  'joined-text-edited': { text: string }
  'automatic-set': { isAutomatic: boolean }

  due: unknown
  'save-asked': { onEnd(isStored: boolean): void }
  'resolve-asked': { text: string; onEnd(): void }
  'latest-asked': { onEnd(): void }
  'conflict-opened': { conflict: DocumentConflict }
  /** The task before is done. */
  'next-task': unknown
  /** A task could not be carried on. */
  interrupted: unknown

  found: { sent: SentText; where: Whereabouts | null; failure?: unknown }
  written: { sent: SentWrite; outcome: WriteOutcome }
  resolved: { sent: SentResolution; outcome: WriteOutcome }
  read: { fresh: LoomwellDocument | null; failure?: unknown }
  listed: { conflicts: readonly DocumentConflict[] | null; endsTask: boolean }

  received: { document: LoomwellDocument }
  'right-changed': { canEdit: boolean }
  'access-checked': { check: DocumentAccessCheck }

  /** Nobody shows the document any more, and its text is not to be written unasked. */
  'put-aside': unknown
  'found-unsaved': { kept: KeptText }
  'left-over-wanted': unknown
  'left-over-discarded': unknown
}

export type SessionInputType = keyof SessionInputs

/** What happens to a document that is open. */
export type SessionInput<Type extends SessionInputType = SessionInputType> = {
  [T in Type]: { type: T } & SessionInputs[T]
}[Type]

/** The document as people edit it now. */
export const editedText = ({ draft, stored }: SessionState, format: DocumentFormat): string =>
  draft?.text() ?? format.editableText(stored.content)

/** What the deployment does not have of a document, in the order in which it is to be restored. */
export function unsavedTexts(session: SessionState, format: DocumentFormat): UnsavedText[] {
  const { draft, stored, resolve, unanswered, parkedText } = session
  const { conflictId, joinedText } = resolve ?? {}
  if (!draft && joinedText === undefined) return []
  const { base = stored, clash } = draft ?? {}
  const text = editedText(session, format)
  const sent = resolve ? parkedText : unanswered?.mine
  const own: UnsavedText = {
    base,
    text,
    ...(clash && { was: clash.was }),
    ...(sent !== text && { sent }),
    ...(joinedText !== undefined && { joined: { conflictId, text: joinedText } }),
  }
  const isOtherStored = !clash || clash.other === format.editableText(base.content)
  return isOtherStored ? [own] : [{ base, text: clash.other }, own]
}
