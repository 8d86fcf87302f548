import { plainLetters } from './plainLetters'

/** A stretch of matched characters; `end` is the position after the last one. */
export interface MatchRange {
  start: number
  end: number
}

export interface FuzzyMatch {
  /** Higher is better. */
  score: number
  ranges: MatchRange[]
}

/** What stands before the beginning of a word. */
const BOUNDARY_CHARS = new Set(' -_./\\()[]')

export const beginsWord = (text: string, position: number): boolean =>
  position === 0 || BOUNDARY_CHARS.has(text.charAt(position - 1))

const MATCH_SCORE = 100
const WORD_START_BONUS = 20
const TEXT_START_BONUS = 15
const RUN_BONUS = 15
const LONGER_RUN_BONUS = 3
const GAP_COST = 2
const LENGTH_COST = 0.1
const MAX_COUNTED_LENGTH = 60
/** What a match in the name at the end of a path counts more than one in the path. */
export const BASENAME_BONUS = 50

/**
 * How well the characters occur in the text from a position on, in their order, each at the first place
 * that is left. Null when they do not.
 */
function scoreFrom(from: number, wanted: string, text: string, searched: string): number | null {
  if (!wanted) return 0
  let score = MATCH_SCORE
  let run = 0
  let first = -1
  let end = -1
  for (const char of wanted) {
    const start = searched.indexOf(char, first < 0 ? from : end)
    if (start < 0) return null
    run = start === end ? run + 1 : 0
    if (run > 0) score += RUN_BONUS + LONGER_RUN_BONUS * run
    if (start === from) score += TEXT_START_BONUS + WORD_START_BONUS
    else if (beginsWord(text, start)) score += WORD_START_BONUS
    if (first < 0) first = start
    end = start + char.length
  }
  score -= GAP_COST * Math.max(0, end - first - wanted.length)
  return score - LENGTH_COST * Math.min(text.length - from, MAX_COUNTED_LENGTH)
}

/** Where the characters stand that `scoreFrom` has found. */
function rangesFrom(from: number, wanted: string, searched: string): MatchRange[] {
  const ranges: MatchRange[] = []
  for (const char of wanted) {
    const last = ranges.at(-1)
    const start = searched.indexOf(char, last?.end ?? from)
    const end = start + char.length
    if (last?.end === start) last.end = end
    else ranges.push({ start, end })
  }
  return ranges
}

/** Whether the characters of a query occur in a text in their order. An empty query matches everything. */
export function fuzzyMatch(query: string, text: string, from = 0): FuzzyMatch | null {
  const wanted = plainLetters(query.trim())
  const searched = plainLetters(text)
  const score = scoreFrom(from, wanted, text, searched)
  return score === null ? null : { score, ranges: rangesFrom(from, wanted, searched) }
}

const nameStart = (path: string) => path.lastIndexOf('/') + 1

/** Matches the name at the end of a path, which counts more, else the path as a whole. */
export function fuzzyMatchPath(query: string, path: string): FuzzyMatch | null {
  const match = fuzzyMatch(query, path, nameStart(path))
  return match ? { ...match, score: match.score + BASENAME_BONUS } : fuzzyMatch(query, path)
}

/** Gives a path the score of `fuzzyMatchPath` and nothing else, for going through thousands of them. */
export function pathScorer(query: string): (path: string) => number | null {
  const wanted = plainLetters(query.trim())
  return (path) => {
    const searched = plainLetters(path)
    const score = scoreFrom(nameStart(path), wanted, path, searched)
    return score === null ? scoreFrom(0, wanted, path, searched) : score + BASENAME_BONUS
  }
}
