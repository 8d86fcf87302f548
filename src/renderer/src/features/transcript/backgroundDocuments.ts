import { lastSegment } from '@shared/text/pathSegments'
import type { FileChange } from './activities/fileChange'
import { filledList, storedRecords, storedText } from './activities/storedFields'
import { trimmedText } from './activities/values'

type FileChanges = readonly FileChange[] | undefined

/** Documents that a turn changed beside its activities, with their actions as stored. */
export const backgroundFileChanges = (documents: unknown): FileChanges =>
  filledList(
    storedRecords(documents).flatMap(({ action, canonical_path }) => {
      const path = storedText(canonical_path)
      if (!path) return []
      return { action: trimmedText(action), path, filename: lastSegment(path) ?? path }
    }),
  )

/** A background change takes the place of the activity's change that left the file at that path. */
export function mergeFileChanges(primary: FileChanges, background: FileChanges): FileChanges {
  const changes = [...(primary ?? [])]
  for (const change of background ?? []) {
    const index = changes.findIndex((held) => (held.destinationPath || held.path) === change.path)
    if (index < 0) changes.push(change)
    else changes[index] = change
  }
  return filledList(changes)
}
