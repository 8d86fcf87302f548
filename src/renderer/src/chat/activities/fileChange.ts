import type { ComparisonReference } from '@renderer/services/loomwell/comparisonReference'

export const FILE_CHANGE_ACTIONS = [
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
  operationId?: string
}
