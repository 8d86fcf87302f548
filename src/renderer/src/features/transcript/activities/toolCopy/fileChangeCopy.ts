/*
 * Words changes to files and folders: the verb for a change, the label for a new folder and the
 * readable title of a file. Each function prefers what the activity or caller states outright and
 * falls back to reading a message or a filename.
 */
import { lastLocalSegment, lastSegment } from '@shared/text/pathSegments'
import type { LiveActivity } from '../liveActivity'
import { isNativeOutcomeMarker } from './nativeOutcomes'

/** In order: an action may only say "created" where the message tells of a move. */
const CHANGE_VERBS = [
  { label: 'Deleted', action: 'deleted', word: /^deleted\s/i },
  { label: 'Moved', action: 'moved', word: /^moved\s/i },
  { label: 'Restored', action: 'restored' },
  { label: 'Classified', action: 'classified' },
  { label: 'Copied', action: 'copied', word: /^copied\s/i },
  { label: 'Wrote', word: /^wrote\s/i },
  { label: 'Created', action: 'created', word: /^created\s/i },
  { label: 'Edited', action: 'edited', word: /^(?:edit|edited)\s/i },
]

/**
 * The first match in list order wins: action "created" with the message "Moved a to b" gives
 * "Moved". "Wrote" can be told only by the message.
 */
export const fileChangeLabel = ({ action, message }: LiveActivity): string =>
  CHANGE_VERBS.find((verb) => (action && verb.action === action) || verb.word?.test(message))
    ?.label ?? 'Write'

export function folderCreationName(activity: LiveActivity): string | undefined {
  const created = activity.message.replace(/^created\s+/i, '').trim()
  // These two texts name the tool or the application, not a folder.
  const named = created === 'createDirectory' || created === 'Loomwell' ? '' : created
  return lastLocalSegment(activity.filename?.trim() || activity.path?.trim() || named)
}

export function folderCreationLabel(activity: LiveActivity): string {
  if (isNativeOutcomeMarker(activity)) return 'Working'
  const name = folderCreationName(activity)
  const label = activity.action === 'created' ? 'Folder created' : 'Creating folder'
  return name ? `${label} "${name}"` : label
}

/** The title of a changed file: its own, or else its name without the extension, written as words. */
export function changeTitle(filename: string, displayTitle?: string): string {
  const title = displayTitle?.trim()
  if (title) return title
  // "q1-sales_report.md" becomes "Q1 Sales Report". A name such as ".env" leaves no words, so the
  // filename itself is returned.
  const words = (lastSegment(filename) ?? filename).replace(/\.[^.]+$/, '').split(/[-_\s]+/)
  return (
    words
      .filter(Boolean)
      .map((word) => word.charAt(0).toUpperCase() + word.slice(1))
      .join(' ') || filename
  )
}
