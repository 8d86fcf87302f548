/*
 * Keeps the open groups in React state and in stored JSON, read once on mounting and written at
 * every change.
 */
import { useState } from 'react'
import type { ProjectTarget } from '@renderer/chat/threads/chatThread'
import { localValues } from '@renderer/lib/storedValues'

const EXPANDED_GROUPS_KEY = 'loomwell.projectConversations.expandedGroups.v1'

/**
 * Stored data may have any shape: what is no array gives an empty set, and ['a', 3] keeps only
 * 'a'.
 */
export const parseExpandedGroups = (stored: unknown): ReadonlySet<ProjectTarget> =>
  new Set(Array.isArray(stored) ? stored.filter((key) => typeof key === 'string') : [])

/** Which groups of conversations stand open. The window remembers it. */
export function useExpandedGroups() {
  const [expanded, setExpanded] = useState(() =>
    parseExpandedGroups(localValues.readJson(EXPANDED_GROUPS_KEY)),
  )
  return {
    expanded,
    setGroupExpanded(key: ProjectTarget, isExpanded: boolean) {
      // Copied because React ignores a set that is the same object.
      const next = new Set(expanded)
      if (isExpanded) next.add(key)
      else next.delete(key)
      localValues.writeJson(EXPANDED_GROUPS_KEY, [...next])
      setExpanded(next)
    },
  }
}
