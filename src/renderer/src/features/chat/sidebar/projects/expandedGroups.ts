/*
 * Keeps the set of open groups in React state and mirrors it to local storage, from which the next
 * mount starts.
 */
import { useEffect, useState } from 'react'
import type { ProjectTarget } from '../../threads/chatThread'
import { localValues } from '@renderer/kit/lib/storedValues'

const EXPANDED_GROUPS_KEY = 'loomwell.projectConversations.expandedGroups.v1'

/**
 * Stored data may have any shape: what is not an array gives an empty set, and entries that are
 * not strings are dropped.
 */
const parseExpandedGroups = (stored: unknown): ReadonlySet<ProjectTarget> =>
  new Set(Array.isArray(stored) ? stored.filter((key) => typeof key === 'string') : [])

/** Which groups of conversations stand open. The window remembers it. */
export function useExpandedGroups() {
  const [expanded, setExpanded] = useState(() =>
    parseExpandedGroups(localValues.readJson(EXPANDED_GROUPS_KEY)),
  )
  // JSON has no sets, hence the array.
  useEffect(() => localValues.writeJson(EXPANDED_GROUPS_KEY, [...expanded]), [expanded])

  const setGroupExpanded = (key: ProjectTarget, isExpanded: boolean) =>
    setExpanded((groups) => {
      // Works from the latest set, so several calls in one event add up.
      const others = [...groups].filter((each) => each !== key)
      return new Set(isExpanded ? [...others, key] : others)
    })
  return { expanded, setGroupExpanded }
}
