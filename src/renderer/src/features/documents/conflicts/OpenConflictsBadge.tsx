/*
 * Renders a button that counts the open conflicts, names in its title whose changes they are, and
 * hands the newest to the caller on a click.
 */
import { TriangleAlert } from 'lucide-react'
import type { DocumentConflict } from '@renderer/services/loomwell/knowledge/documentClient'
import './conflicts.css'

interface OpenConflictsBadgeProps {
  /** The most recent last. */
  conflicts: readonly DocumentConflict[]
  onOpen: (conflict: DocumentConflict) => void
}

/**
 * With || an empty label gives way to the id as well, which ?? would not do.
 */
const actorOf = ({ actor }: DocumentConflict) => actor?.label || actor?.id || 'someone'

/** Tells of changes that nobody has joined yet. */
export function OpenConflictsBadge({ conflicts, onOpen }: OpenConflictsBadgeProps) {
  // An empty list has no last entry, and then nothing is rendered.
  const newest = conflicts.at(-1)
  if (!newest) return null
  const isOnlyOne = conflicts.length === 1
  const text = isOnlyOne ? '1 unresolved conflict' : `${conflicts.length} unresolved conflicts`
  const actors = conflicts.map(actorOf).join(', ')
  const title = isOnlyOne
    ? `${text} from ${actors} — click to resolve`
    : `${text} (${actors}) — click to resolve the most recent`
  return (
    <button
      type="button"
      className="open-conflicts-badge"
      title={title}
      aria-label={title}
      onClick={() => onOpen(newest)}
    >
      <TriangleAlert />
      {text}
    </button>
  )
}
