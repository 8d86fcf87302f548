import { textMarkers } from '@loomwell/app-html'
import type {
  DocumentConflict,
  DocumentUpdate,
  LoomwellDocument,
} from '@renderer/services/loomwell/knowledge/documentClient'
import type { DocumentFormat } from './documentFormat'

/** Two texts that a person joins by hand. */
export interface ResolveState {
  /** Absent when the deployment has not parked the conflict. */
  readonly conflictId?: string
  /** "structural" for the fields of a page, whose two values stand in its attributes. */
  readonly tier: 'text' | 'structural'
  readonly baseRevision: string
  readonly currentRevision: string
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

/** For two texts that the deployment has not tried to join. */
export const resolveStateFromTexts = (
  baseRevision: string,
  mine: string,
  theirs: Pick<LoomwellDocument, 'content' | 'revision'>,
  format: DocumentFormat,
): ResolveState => ({
  tier: 'text',
  baseRevision,
  currentRevision: theirs.revision,
  mergedContent: textMarkers(mine, format.editableText(theirs.content)),
})
