import { filledText, having, number, text, type Checked } from '@shared/json/checks'
import { isTrashPath } from '@shared/knowledge/pathRoots'
import { lastSegment } from '@shared/text/pathSegments'
import { localValues } from '@renderer/kit/lib/storedValues'

const STORAGE_KEY = 'loomwell.commandPalette.recentDocuments.'
const MAX_RECENTS = 10

const isRecentDocument = having({
  path: filledText,
  title: text,
  /** Milliseconds since the epoch. */
  openedAt: number,
})

export type RecentDocument = Checked<typeof isRecentDocument>

/** The documents that a person last opened from the command palette on a deployment, the newest first. */
export function readRecentDocuments(scopeKey: string): RecentDocument[] {
  const stored = scopeKey ? localValues.readJson(STORAGE_KEY + scopeKey) : null
  if (!Array.isArray(stored)) return []
  return stored.filter(isRecentDocument).filter(({ path }) => !isTrashPath(path))
}

export function recordRecentDocument(scopeKey: string, path: string, title = ''): void {
  if (!scopeKey || !path) return
  const label = title.trim() || lastSegment(path) || path
  const others = readRecentDocuments(scopeKey).filter((recent) => recent.path !== path)
  const recents = [{ path, title: label, openedAt: Date.now() }, ...others]
  localValues.writeJson(STORAGE_KEY + scopeKey, recents.slice(0, MAX_RECENTS))
}

/** Lists a document by its own title once that is known: a search finds it by the name of its file, too. */
export function nameRecentDocument(scopeKey: string, path: string, title: string): void {
  const recents = readRecentDocuments(scopeKey)
  if (!recents.some((recent) => recent.path === path && recent.title !== title)) return
  const named = recents.map((recent) => (recent.path === path ? { ...recent, title } : recent))
  localValues.writeJson(STORAGE_KEY + scopeKey, named)
}

/**
 * Leaves out documents that are gone. Whoever does not know all paths gives none, and nothing is left
 * out; what was opened after the paths were known may be newer than they are.
 */
export const filterLiveRecents = (
  recents: readonly RecentDocument[],
  livePaths?: ReadonlySet<string>,
  knownAt = Infinity,
): RecentDocument[] =>
  recents.filter(({ path, openedAt }) => !livePaths || livePaths.has(path) || openedAt > knownAt)
