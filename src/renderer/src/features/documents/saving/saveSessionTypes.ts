import type { Clock } from '@shared/time/clock'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import type {
  DocumentClient,
  DocumentConflict,
  LoomwellDocument,
} from '@renderer/services/loomwell/knowledge/documentClient'
import type {
  DocumentAccessCheck,
  StoredDocument,
} from '@renderer/services/loomwell/workspaceEvents'
import type { DocumentFormat } from './documentFormat'
import type { FormerTexts } from './formerTexts'
import type { ResolveState } from './resolveState'

/** A text under the revision that the deployment gave it. */
export interface StoredText {
  readonly revision: string
  readonly content: string
}

export interface SaveSessionState {
  readonly path: string
  /** The newest that the deployment is known to keep; what people read. */
  readonly stored: StoredText
  /** There is text that the deployment does not have yet. */
  readonly isDirty: boolean
  readonly isSaving: boolean
  /** Why the last write failed; empty when it did not. */
  readonly saveError: string
  /** When the last write of this window was stored, in milliseconds since the epoch. */
  readonly savedAt: number | null
  /** Changes that somebody has to join by hand; nothing else is written meanwhile, and the editor is inert. */
  readonly resolve: ResolveState | null
  /** The resolved text is being sent, or the latest one read. */
  readonly isResolving: boolean
  readonly resolveError: string
  /** What others and this person could not agree on, the oldest first. */
  readonly conflicts: readonly DocumentConflict[]
  /** After a change of the person's access nothing is written until it is verified. */
  readonly access: DocumentAccessCheck['status']
  readonly canEdit: boolean
  /** Text of an earlier visit that waits for the person's answer, the oldest first. */
  readonly leftOver: readonly UnsavedText[]
}

/** An editor that shows the document. */
export interface SessionEditor {
  /**
   * Takes in the change of somebody else, at once and keeping the caret. The text holds everything that was
   * typed so far, so it is not reported back as an edit.
   */
  showText(text: string): void
}

/**
 * Writes one document, whoever shows it. Every text that is typed reaches the deployment or stays here:
 * views come and go, answers change only this object, and another person's change is joined, never
 * overwritten. The texts that it takes and gives are the document as people edit it, which for Markdown
 * is without the list of its sources at the end.
 */
export interface SaveSession {
  readonly documentId: string
  readonly store: ReadableStore<SaveSessionState>
  /** What an editor begins with: what is not stored yet, or else the stored text. */
  text(): string
  /** Returns a function that lets the editor go and writes at once what it has typed. */
  attach(editor: SessionEditor): () => void
  /** A change in the editor, written once the person rests. A function is asked only when it is written. */
  edit(text: string | (() => string)): void
  /**
   * A change in an editor that could not show the newest text yet: `was` is what it showed before. What others
   * have changed stays, and where both changed the same lines, the person decides.
   */
  editBehind(text: string, was: string): void
  /** Without it, text is written only when somebody asks, and stays on this device otherwise. */
  setAutomatic(isAutomatic: boolean): void
  restoreLeftOver(): void
  discardLeftOver(): void
  /** Writes at once, or once a conflict is resolved. */
  insertImages(text: string): void
  /** Writes everything now; true once all of it is stored, false when something needs the person first. */
  save(): Promise<boolean>

  resolveConflict(text: string): Promise<void>
  /** Where both have changed the same lines, those of this person stay; all others are the newest. */
  keepMine(): Promise<void>
  /** What the person makes of the two texts stays, also when they go elsewhere meanwhile. */
  keepJoined(text: string): void
  /** Gives up what is not stored, in favour of the latest text. */
  loadLatest(): Promise<void>
  openConflict(conflict: DocumentConflict): Promise<void>

  /** The document as somebody has just read it; its path may be new. */
  receive(document: LoomwellDocument): void
  /** Without the right to edit, what was typed is kept, on the text that it was written on. */
  setCanEdit(canEdit: boolean): void
}

/** Text that the deployment does not have, and the stored text on which it was written. */
export interface UnsavedText {
  readonly base: StoredText
  readonly text: string
  /** What the text was typed on, where somebody has to join it with that of the base. */
  readonly was?: string | undefined
  /** What was sent of it, and may have arrived. */
  readonly sent?: string | undefined
  /** The person wants it, or has only just typed it: it waits for another conflict alone. */
  readonly isWanted?: boolean | undefined
  /** What the person has made of a conflict so far. The deployment does not know of each. */
  readonly joined?: { readonly conflictId?: string | undefined; readonly text: string } | undefined
}

/** The newest unsaved text with those before it that still wait for an answer. */
export interface KeptText extends UnsavedText {
  /** Where the document was. */
  readonly path?: string | undefined
  readonly earlier?: readonly UnsavedText[] | undefined
}

export interface SaveSessionPorts {
  client: DocumentClient
  clock: Clock
  /** Ends with the sign-in; nothing is written afterwards. */
  signal: AbortSignal
  format: DocumentFormat
  /** Tells a text that others have changed since from one that never arrived. */
  formerTexts?: FormerTexts
  /** The deployment keeps a new text, or a newer one was read in place of what was typed. */
  onStored(stored: StoredDocument): void
}

/** What only the keeper of all sessions asks of one. */
export interface KeptSaveSession extends SaveSession {
  /** As it was last read or stored. */
  document(): LoomwellDocument
  checkAccess(check: DocumentAccessCheck): void
  unsaved(): KeptText | null
  /** Writes what may be written unasked; true when nothing is left. */
  settle(): Promise<boolean>
  /** Brings back what was left over when this person last had the document open. */
  restore(unsaved: KeptText): void
}
