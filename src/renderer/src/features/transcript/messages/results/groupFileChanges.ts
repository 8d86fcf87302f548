import type { ComparisonReference } from '@renderer/services/loomwell/comparisonReference'
import type { FileChange, FileChangeAction } from '../../activities/fileChange'

/** What a turn did to one file. */
export interface FileChangeGroup extends FileChange {
  key: string
  count: number
  savedEdits: readonly ComparisonReference[]
}

/** Strongest first: a file that was edited and deleted counts as deleted. */
const ACTIONS: readonly string[] = [
  'deleted',
  'restored',
  'moved',
  'copied',
  'created',
  'edited',
  'classified',
  'changed',
] satisfies FileChangeAction[]

/** What puts a file where a deleted one was. */
const RETURNS = ['created', 'restored', 'copied', 'moved']

const LABELS = new Map([
  ['restored', 'Restored'],
  ['copied', 'Copied'],
  ['classified', 'Classified'],
  ['deleted', 'Deleted'],
  ['moved', 'Moved'],
  ['created', 'Created'],
  ['changed', 'Changed'],
])

export const fileChangeActionLabel = (action: string): string => LABELS.get(action) ?? 'Edited'

/** Tells of a file that moved several times once: from where it was to where it is. */
export function combineMoveChains(changes: readonly FileChange[]): FileChange[] {
  const combined: FileChange[] = []
  const movesTo = new Map<string, number>()
  for (const change of changes) {
    const { action, sourcePath, destinationPath, path } = change
    const destination = destinationPath || path
    const earlier = sourcePath ? movesTo.get(sourcePath) : undefined
    if (action === 'moved' && sourcePath) movesTo.delete(sourcePath)
    if (RETURNS.includes(action) || action === 'deleted') movesTo.delete(destination)
    if (action !== 'moved' || !sourcePath || !destination) {
      combined.push(change)
      continue
    }
    const position = earlier ?? combined.length
    combined[position] = {
      ...change,
      sourcePath: combined[position]?.sourcePath ?? sourcePath,
    }
    movesTo.set(destination, position)
  }
  return combined
}

const isInside = (path: string, place: string) => path === place || path.startsWith(`${place}/`)

interface Fate {
  /** Where the file is once the turn is over: nothing can be opened where it was before it moved. */
  path: string
  deletion?: FileChange
}

/** What became of a file after one of its changes. */
function fateOf(changes: readonly FileChange[], change: FileChange, index: number): Fate {
  const { action, destinationPath } = change
  if (action === 'deleted') return { path: change.path, deletion: change }
  let path = (action === 'moved' && destinationPath) || change.path
  for (const later of changes.slice(index + 1)) {
    if (later.action === 'deleted' && later.path === path) return { path, deletion: later }
    const { sourcePath, destinationPath: destination } = later
    if (later.action === 'moved' && sourcePath && destination && isInside(path, sourcePath)) {
      path = destination + path.slice(sourcePath.length)
    }
  }
  return { path }
}

const stronger = (one: string, other: string) =>
  ACTIONS.find((action) => action === one || action === other) ?? one

const editsOf = ({ comparisonRef }: FileChange) => (comparisonRef ? [comparisonRef] : [])

function addChange(group: FileChangeGroup, change: FileChange): FileChangeGroup {
  const edits = editsOf(change)
  const isKnown = group.savedEdits.some((saved) =>
    edits.some((edit) => edit.after_revision === saved.after_revision),
  )
  if (isKnown) return group
  const count = group.count + 1
  const savedEdits = [...group.savedEdits, ...edits]
  if (group.action === 'deleted' && RETURNS.includes(change.action)) {
    // Only what is restored is still the same document.
    const isSame = change.action === 'restored'
    return { ...change, key: group.key, count, savedEdits: isSame ? savedEdits : edits }
  }
  return {
    ...group,
    count,
    savedEdits,
    action: stronger(group.action, change.action),
    displayTitle: group.displayTitle ?? change.displayTitle,
    sourcePath: group.sourcePath ?? change.sourcePath,
    destinationPath: group.destinationPath ?? change.destinationPath,
    trashEntryId: group.trashEntryId ?? change.trashEntryId,
  }
}

const fileChangeKey = ({ comparisonRef, path, filename }: FileChange) =>
  comparisonRef ? `node:${comparisonRef.node_id}` : path || filename

/** One entry for each file, in the order in which they were first changed. */
export function groupFileChanges(changes: readonly FileChange[]): FileChangeGroup[] {
  const groups: FileChangeGroup[] = []
  const byKey = new Map<string, number>()
  /** Deletions name no document: what was done before one is known by where the file went. */
  const byDeletion = new Map<FileChange, number>()
  const deletedAt = new Map<string, number>()

  const fates = new Map(changes.map((change, index) => [change, fateOf(changes, change, index)]))
  const isLastingMove = (change: FileChange) =>
    change.action !== 'moved' || !fates.get(change)?.deletion
  for (const change of combineMoveChains(changes.filter(isLastingMove))) {
    const { path, deletion }: Fate = fates.get(change) ?? change
    // Another file may come to the path of one that is gone.
    const key =
      deletion && !change.comparisonRef
        ? `deletion:${changes.indexOf(deletion)}`
        : fileChangeKey(change)
    const position =
      (deletion && byDeletion.get(deletion)) ??
      byKey.get(key) ??
      deletedAt.get(change.path) ??
      groups.length
    const group = groups[position]
    const shown = { ...change, path }
    groups[position] = group
      ? addChange(group, shown)
      : { ...shown, key, count: 1, savedEdits: editsOf(change) }
    byKey.set(key, position)
    if (deletion) byDeletion.set(deletion, position)
    if (change.action === 'deleted') deletedAt.set(path, position)
    else deletedAt.delete(change.path)
  }
  return groups
}
