/*
 * Keeps the paths of open folders in local storage, together with the scope key of the session
 * that wrote them. Writing replaces both, and reading gives a new set of the stored strings.
 */
import type { Session } from '@shared/session'
import { localValues } from '@renderer/kit/lib/storedValues'
import { sessionScopeKey } from '@renderer/services/session/scopeKeys'

const FILE_TREE_EXPANDED_PATHS_KEY = 'loomwell.fileTree.expandedPaths.v1'
/** Whose folders they are: nobody else's deployment is asked for them. */
const OWNER_KEY = 'loomwell.fileTree.expandedPathsOwner.v1'

/** The folders that a person left open. */
export function readExpandedPaths(session: Session): ReadonlySet<string> {
  const owner = localValues.readText(OWNER_KEY)
  const stored = localValues.readJson(FILE_TREE_EXPANDED_PATHS_KEY)
  // A list without an owner is accepted. Another owner, or a value that is no array, counts as
  // nothing open.
  if (!Array.isArray(stored) || (owner !== null && owner !== sessionScopeKey(session))) {
    return new Set()
  }
  return new Set(stored.filter((path) => typeof path === 'string'))
}

export function persistExpandedPaths(session: Session, paths: ReadonlySet<string>) {
  localValues.writeJson(FILE_TREE_EXPANDED_PATHS_KEY, [...paths])
  localValues.writeText(OWNER_KEY, sessionScopeKey(session))
}
