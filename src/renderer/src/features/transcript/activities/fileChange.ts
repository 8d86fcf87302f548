/*
 * Reads the file changes out of a stored list of activities. Each record must be of type
 * `file_change` and have a path, or it is skipped; the other fields are optional or have a
 * fallback. Actions are narrowed to the known set, and the kind of item is worked out from the
 * record, its content type or the tool that made the change.
 */
import { oneOf } from '@shared/json/checks'
import type { JsonRecord } from '@shared/json/records'
import { lastSegment } from '@shared/text/pathSegments'
import {
  parseComparisonReference,
  type ComparisonReference,
} from '@renderer/services/loomwell/comparisonReference'
import { filledList, storedRecords, storedText } from './storedFields'
import { trimmedText } from './values'

const FILE_CHANGE_ACTIONS = [
  'created',
  'edited',
  'moved',
  'deleted',
  'changed',
  'restored',
  'copied',
  'classified',
] as const
export type FileChangeAction = (typeof FILE_CHANGE_ACTIONS)[number]

/** One change that an agent made to the workspace. */
export interface FileChange {
  /** A `FileChangeAction`; documents changed in the background keep whatever was stored. */
  action: string
  /** Where the item is now, after a move or copy too. */
  path: string
  filename: string
  /** Shown in place of the file name. */
  displayTitle?: string
  sourcePath?: string
  destinationPath?: string
  /** Such as `document` or `folder`. */
  type?: string
  contentType?: string
  /** The trash entry from which a deleted item can be restored. */
  trashEntryId?: string
  comparisonRef?: ComparisonReference
  /**
   * Falls back on the `after_revision` of the comparison when the record has no operation id of
   * its own.
   */
  operationId?: string
}

const isFileChangeAction = oneOf(FILE_CHANGE_ACTIONS)
const DOCUMENT_WRITE_TOOLS: ReadonlySet<string> = new Set([
  'createDocument',
  'editDocument',
  'replaceDocument',
  'resolveDocumentConflict',
])

/**
 * An action outside the list still counts as a change: `renamed` gives `changed`, and so does an
 * empty string.
 */
export const fileChangeAction = (action: string): FileChangeAction =>
  isFileChangeAction(action) ? action : 'changed'

export function fileChangeEntityType(
  change: JsonRecord,
  contentType: string | null | undefined,
): string | undefined {
  // A type stated in the record wins over anything inferred below, and `kind` wins over
  // `entity_type`.
  const named = storedText(change.kind) ?? storedText(change.entity_type)
  if (named) return named
  const tool = trimmedText(change.tool)
  if (tool === 'createDirectory') return 'folder'
  // The condition covers both sides of `||`: either a content type or a document tool is enough.
  // With neither, the type stays undefined.
  return contentType || DOCUMENT_WRITE_TOOLS.has(tool) ? 'document' : undefined
}

function fileChange(change: JsonRecord): FileChange | undefined {
  // A record that holds only a destination uses it as the path.
  const path = storedText(change.path) ?? storedText(change.destination_path)
  if (trimmedText(change.type) !== 'file_change' || !path) return undefined
  const contentType = storedText(change.content_type)
  const comparisonRef = parseComparisonReference(change.comparison_ref)
  return {
    action: fileChangeAction(trimmedText(change.action)),
    path,
    filename: storedText(change.filename) ?? lastSegment(path) ?? path,
    displayTitle: storedText(change.title) ?? storedText(change.display_title),
    sourcePath: storedText(change.source_path),
    destinationPath: storedText(change.destination_path),
    type: fileChangeEntityType(change, contentType),
    contentType,
    trashEntryId: storedText(change.trash_entry_id),
    comparisonRef,
    operationId: storedText(change.operation_id) ?? comparisonRef?.after_revision,
  }
}

export const fileChangesFromActivities = (activities: unknown): readonly FileChange[] | undefined =>
  filledList(storedRecords(activities).flatMap((activity) => fileChange(activity) ?? []))
