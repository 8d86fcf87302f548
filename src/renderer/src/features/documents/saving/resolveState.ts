import { textMarkers } from '@loomwell/app-html'
import type {
  DocumentConflict,
  DocumentUpdate,
  LoomwellDocument,
} from '@renderer/services/loomwell/knowledge/documentClient'
import type { DocumentFormat } from './documentFormat'
import { joinTexts } from './joinTexts'

/** Two texts that a person joins by hand. */
export interface ResolveState {
  /** Absent when the deployment has not parked the conflict. */
  readonly conflictId?: string
  /** "structural" for the fields of a page, whose two values stand in its attributes. */
  readonly tier: 'text' | 'structural'
  readonly baseRevision: string
  readonly currentRevision: string
  /** The text of the current revision, where it is known. */
  readonly currentText?: string
  readonly mergedContent: string
  /** What the person has made of it so far. */
  readonly joinedText?: string
}

export type ParkedConflict = Omit<
  DocumentConflict | Extract<DocumentUpdate, { status: 'conflict' }>,
  'status'
>

export const resolveStateFromConflict = (
  conflict: ParkedConflict,
  format: DocumentFormat,
): ResolveState => ({
  conflictId: conflict.conflict_id,
  tier: conflict.tier,
  baseRevision: conflict.base_revision,
  currentRevision: conflict.current_revision,
  mergedContent:
    conflict.tier === 'text'
      ? format.editableMerge(conflict.merged_content)
      : conflict.merged_content,
})

/** For two texts that the deployment has not tried to join; `base` is the one from before, if it is known. */
export function resolveStateFromTexts(
  baseRevision: string,
  base: string | undefined,
  mine: string,
  theirs: Pick<LoomwellDocument, 'content' | 'revision'>,
  format: DocumentFormat,
): ResolveState {
  const currentText = format.editableText(theirs.content)
  const joined = base === undefined ? null : joinTexts(mine, base, currentText)
  return {
    tier: 'text',
    baseRevision,
    currentRevision: theirs.revision,
    currentText,
    mergedContent: joined && !joined.isClean ? joined.text : textMarkers(mine, currentText),
  }
}
