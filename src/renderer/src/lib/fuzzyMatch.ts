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

const MATCH_SCORE = 100
const WORD_START_BONUS = 20
const TEXT_START_BONUS = 15
const RUN_BONUS = 15
const LONGER_RUN_BONUS = 3
const GAP_COST = 2
const LENGTH_COST = 0.1
const MAX_COUNTED_LENGTH = 60
const BASENAME_BONUS = 50

/** Lower case of the same length, so that positions in it are positions in the text. */
function lowerCase(text: string): string {
  const lower = text.toLowerCase()
  if (lower.length === text.length) return lower
  return Array.from(text, (char) => {
    const small = char.toLowerCase()
    return small.length === char.length ? small : char
  }).join('')
}

/**
 * Whether the characters of the query occur in the text in their order, each at the first place that is
 * left. Null when they do not; an empty query matches everything.
 */
export function fuzzyMatch(query: string, text: string): FuzzyMatch | null {
  const wanted = lowerCase(query.trim())
  const searched = lowerCase(text)
  const ranges: MatchRange[] = []
  if (!wanted) return { score: 0, ranges }

  let score = MATCH_SCORE
  let run = 0
  let range: MatchRange | undefined
  for (const char of wanted) {
    const start = searched.indexOf(char, range?.end)
    if (start < 0) return null
    const end = start + char.length
    if (range?.end === start) {
      run += 1
      score += RUN_BONUS + LONGER_RUN_BONUS * run
      range.end = end
    } else {
      run = 0
      range = { start, end }
      ranges.push(range)
    }
    if (start === 0) score += TEXT_START_BONUS
    if (start === 0 || BOUNDARY_CHARS.has(text.charAt(start - 1))) score += WORD_START_BONUS
  }
  const span = (range?.end ?? 0) - (ranges[0]?.start ?? 0)
  score -= GAP_COST * Math.max(0, span - wanted.length)
  score -= LENGTH_COST * Math.min(text.length, MAX_COUNTED_LENGTH)
  return { score, ranges }
}

/** Matches the name at the end of a path, which counts more, else the path as a whole. */
export function fuzzyMatchPath(query: string, path: string): FuzzyMatch | null {
  const offset = path.lastIndexOf('/') + 1
  const match = fuzzyMatch(query, path.slice(offset))
  if (!match) return fuzzyMatch(query, path)
  return {
    score: match.score + BASENAME_BONUS,
    ranges: match.ranges.map(({ start, end }) => ({ start: start + offset, end: end + offset })),
  }
}
