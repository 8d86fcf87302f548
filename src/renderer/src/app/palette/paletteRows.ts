import { FileText, type LucideIcon } from 'lucide-react'
import type { ReaderEntityHint } from '@shared/knowledge/entityKind'
import {
  BASENAME_BONUS,
  beginsWord,
  type FuzzyMatch,
  fuzzyMatch,
  fuzzyMatchPath,
  pathScorer,
  type MatchRange,
} from '@renderer/kit/lib/fuzzyMatch'
import { localFormat } from '@renderer/kit/lib/localFormat'
import { plainLetters } from '@renderer/kit/lib/plainLetters'
import { type RecentDocument, filterLiveRecents } from '@renderer/features/documents'
import type { KnowledgeSearchResult } from '@renderer/services/loomwell/knowledge/search'
import { pickFileIcon } from './fileIcon'
import type { CommandAction } from './sources/commandActions'
import type { KnowledgeFileIndex } from './sources/knowledgeFileIndex'
import type { IndexedFile } from './sources/knowledgeWalk'

const MAX_ACTION_RESULTS = 8
const MAX_FILE_RESULTS = 8
const LABEL_BONUS = 30
const KEYWORD_COST = 20

export interface PaletteDocument {
  path: string
  title?: string
  hint?: ReaderEntityHint
}

export interface PaletteRow {
  id: string
  icon: LucideIcon
  title: string
  /** The matched stretches of the title. */
  ranges?: readonly MatchRange[]
  subtitle: string
  date?: string
  snippet?: string
  /** How well the row matches what was typed, comparable between groups. Absent where others have judged. */
  quality?: number
  /** What choosing the row does. */
  target: CommandAction | PaletteDocument
}

export interface PaletteGroup {
  title: 'Recent' | 'Actions' | 'Files' | 'Contents'
  rows: readonly PaletteRow[]
  isLoading?: boolean
  /** Rows of the last search, which hold the place of those to come. */
  staleRows?: readonly PaletteRow[]
}

/** The row that matches best, the first of equally good ones. */
export const bestRow = (rows: readonly PaletteRow[]): PaletteRow | undefined =>
  rows.reduce<PaletteRow | undefined>((best, row) => {
    const isBetter = (row.quality ?? -Infinity) > (best?.quality ?? -Infinity)
    return !best || isBetter ? row : best
  }, undefined)

/**
 * What a query finds among the actions. Its letters may be scattered over a name only where nothing else is found:
 * `isAlone` says so of the other groups.
 */
export function actionRows(
  query: string,
  actions: readonly CommandAction[],
  isAlone = true,
): PaletteRow[] {
  if (!query)
    return actions.filter(({ showWhenEmpty }) => showWhenEmpty).map((action) => rowOf(action))
  const find = (offered: readonly CommandAction[], mayBeScattered: boolean) => {
    const matches = new Map(
      offered.map((action) => [action, matchAction(query, action, mayBeScattered)]),
    )
    const scoreOf = (action: CommandAction) => matches.get(action)?.score ?? null
    return bestMatches(offered, scoreOf, MAX_ACTION_RESULTS).map((action) =>
      rowOf(action, matches.get(action)),
    )
  }
  const found = find(actions, false)
  if (found.length > 0 || !isAlone) return found
  // A sentence holds the letters of almost any word somewhere.
  return find(
    actions.filter(({ isTitle }) => !isTitle),
    true,
  )
}

export interface FoundFiles {
  rows: readonly PaletteRow[]
  /** The letters are scattered over each of them: whatever else is found is more likely to be meant. */
  areScattered: boolean
}

/**
 * Finds files while somebody types. More letters only narrow what fewer have found, and whoever goes back
 * sees again what was there.
 */
export function createFileFinder(files: readonly IndexedFile[]): (query: string) => FoundFiles {
  const known = new Map<string, FoundFiles & { all: readonly IndexedFile[] }>()
  known.set('', { all: files, rows: [], areScattered: false })

  return (query) => {
    const typed = plainLetters(query)
    let before = known.get(typed)
    if (before) return before
    for (let end = typed.length - 1; !before; end -= 1) before = known.get(typed.slice(0, end))

    const scoreOf = pathScorer(typed)
    const all: IndexedFile[] = []
    function scoreFile(file: IndexedFile) {
      const score = scoreOf(file.path)
      if (score !== null) all.push(file)
      return score
    }
    const isWhole = ({ path }: IndexedFile) => {
      const match = fuzzyMatchPath(typed, path)
      return match !== null && !isScattered(typed, path, match)
    }
    let best = bestMatches(before.all, scoreFile, MAX_FILE_RESULTS, isWhole)
    const areScattered = best.length === 0 && all.length > 0
    if (areScattered) best = bestMatches(all, ({ path }) => scoreOf(path), MAX_FILE_RESULTS)
    const found = { all, rows: best.map((file) => fileRow(typed, file)), areScattered }
    known.set(typed, found)
    return found
  }
}

/** The best first; equally good ones stay in their order. */
function bestMatches<Item>(
  items: readonly Item[],
  scoreOf: (item: Item) => number | null,
  count: number,
  isWanted?: (item: Item) => boolean,
): Item[] {
  const best: { item: Item; score: number }[] = []
  for (const item of items) {
    const score = scoreOf(item)
    if (score === null || score <= (best[count - 1]?.score ?? -Infinity)) continue
    if (isWanted && !isWanted(item)) continue
    const place = best.findIndex((other) => other.score < score)
    best.splice(place < 0 ? best.length : place, 0, { item, score })
    if (best.length > count) best.pop()
  }
  return best.map(({ item }) => item)
}

/** Too many of the stretches in which the letters stand begin in the middle of a word. */
function isScattered(
  query: string,
  text: string,
  { ranges }: FuzzyMatch,
  atMost = Math.max(1, query.length / 3),
): boolean {
  const loose = ranges.filter(({ start }) => !beginsWord(text, start))
  return loose.length > atMost && !plainLetters(text).includes(plainLetters(query))
}

/** What a person reads counts more than the words behind it, which are never marked. */
function matchAction(
  query: string,
  { label, keywords = '' }: CommandAction,
  mayBeScattered: boolean,
): FuzzyMatch | null {
  const find = (text: string, atMost?: number) => {
    const match = fuzzyMatch(query, text)
    return match && (mayBeScattered || !isScattered(query, text, match, atMost)) ? match : null
  }
  const byLabel = find(label)
  if (byLabel) return { ...byLabel, score: byLabel.score + LABEL_BONUS }
  const byKeywords = find(keywords, 0)
  return byKeywords && { score: byKeywords.score - KEYWORD_COST, ranges: [] }
}

const rowOf = (action: CommandAction, match?: FuzzyMatch | null): PaletteRow => ({
  id: action.id,
  icon: action.icon,
  title: action.label,
  ranges: match?.ranges,
  quality: match ? match.score - LABEL_BONUS : undefined,
  subtitle: action.subtitle,
  target: action,
})

export function recentRows(
  recents: readonly RecentDocument[],
  { entries, status, readAt }: KnowledgeFileIndex,
): PaletteRow[] {
  const paths = new Set(recents.map(({ path }) => path))
  const files = new Map(
    entries.filter(({ path }) => paths.has(path)).map((file) => [file.path, file]),
  )
  const isWhole = status === 'complete' && entries.length > 0
  const live = filterLiveRecents(recents, isWhole ? new Set(files.keys()) : undefined, readAt)
  return live.map(({ path, title }) => {
    const file = files.get(path)
    return {
      id: `recent:${path}`,
      icon: FileText,
      title,
      subtitle: path,
      target: { path, title, hint: file && hintOf(file) },
    }
  })
}

function fileRow(query: string, file: IndexedFile): PaletteRow {
  const { path, name, updatedAt } = file
  const offset = path.length - name.length
  const match = fuzzyMatchPath(query, path)
  const date = dateOf(updatedAt)
  return {
    id: `file:${path}`,
    icon: pickFileIcon(file),
    title: name,
    quality: match ? match.score - BASENAME_BONUS : undefined,
    ranges: match?.ranges
      .filter(({ start }) => start >= offset)
      .map(({ start, end }) => ({ start: start - offset, end: end - offset })),
    subtitle: path,
    date: date && `Updated ${date}`,
    target: { path, title: name, hint: hintOf(file) },
  }
}

/** The marks of citations say nothing to people; the last may be cut off. */
const CITATION_MARKS = /\s*\[cite:[^\]]*(?:\]|$)/g

export const contentRow = (result: KnowledgeSearchResult): PaletteRow => ({
  id: `content:${result.nodeId}`,
  icon: FileText,
  title: result.title || result.path,
  subtitle: result.path,
  date: dateOf(result.updatedAt),
  snippet: result.snippet.replaceAll(CITATION_MARKS, ''),
  target: {
    path: result.path,
    title: result.title || undefined,
    hint: { type: 'document', accessSource: accessSourceOf(result) },
  },
})

const hintOf = (file: IndexedFile): ReaderEntityHint => ({
  type: file.type === 'file_asset' ? 'file_asset' : 'document',
  contentType: file.contentType,
  accessSource: accessSourceOf(file),
})

const accessSourceOf = ({
  accessSource: source,
}: Pick<IndexedFile, 'accessSource'>): ReaderEntityHint['accessSource'] =>
  source === 'company_wide' || source === 'ordinary' ? source : undefined

const dayFormat = localFormat({
  year: 'numeric',
  month: 'short',
  day: 'numeric',
})

/** Undefined for what is no date. */
function dateOf(text = ''): string | undefined {
  const time = Date.parse(text)
  return Number.isNaN(time) ? undefined : dayFormat.format(time)
}
