import { type Change, changesBetween } from './changes'

const wordsOf = (text: string): string[] =>
  text.match(/\r?\n|[^\S\r\n]+|\r|[\p{L}\p{N}]+|[^\s\p{L}\p{N}]/gu) ?? []

const isBlank = (word: string | undefined) => word !== undefined && /^\s/.test(word)

const TIME_LIMIT_MS = 200

/**
 * Puts what changed between two plain texts on top of the text that really stood there, and so keeps its
 * wraps, escapes and markers. Gives several answers, as the place of an addition can be ambiguous.
 */
export function* mergeWords(plain: string, edited: string, source: string): Generator<string> {
  const old = wordsOf(plain)
  const mine = wordsOf(edited)
  const theirs = wordsOf(source)
  const edits = changesBetween(old, mine, { timeLimit: TIME_LIMIT_MS })
  const habits = changesBetween(old, theirs, {
    isSame: (a, b) => a === b || (isBlank(a) && isBlank(b)),
    timeLimit: TIME_LIMIT_MS,
  })
  if (!edits || !habits) return
  const merge = (changes: readonly Change[], isAfter: boolean) =>
    putEditsOn(theirs, { mine, edits: changes, habits, isAfter })
  yield merge(
    edits.map((edit) => moveBeforeBlank(edit, old, mine)),
    true,
  )
  yield merge(edits, true)
  yield merge(edits, false)
}

/** An addition that ends in the blank before it can as well stand one blank earlier: on the line where it was typed. */
function moveBeforeBlank(edit: Change, old: readonly string[], mine: readonly string[]): Change {
  const blank = old[edit.from - 1]
  const isAddition = edit.from === edit.to && edit.newTo - edit.newFrom > 1
  if (!isAddition || !isBlank(blank) || mine[edit.newTo - 1] !== blank) return edit
  return {
    from: edit.from - 1,
    to: edit.to - 1,
    newFrom: edit.newFrom - 1,
    newTo: edit.newTo - 1,
  }
}

interface Edits {
  mine: readonly string[]
  edits: readonly Change[]
  /** What the source writes differently than the plain text. */
  habits: readonly Change[]
  /** Whether an addition stands after what the source has at the same place. */
  isAfter: boolean
}

function putEditsOn(source: readonly string[], { mine, edits, habits, isAfter }: Edits): string {
  const placeInSource = (place: number, isPast: boolean) => {
    let moved = 0
    for (const habit of habits) {
      if (habit.to > place || (habit.to === place && !isPast && habit.from === place)) break
      moved = habit.newTo - habit.to
    }
    return place + moved
  }
  const result: string[] = []
  let done = 0
  for (let at = 0; at < edits.length;) {
    const { from, to, next } = growOver(at, edits, habits)
    const [first, last] = [edits[at], edits[next - 1]]
    if (!first || !last) break
    const start = Math.max(done, placeInSource(from, isAfter))
    result.push(...source.slice(done, start))
    result.push(...mine.slice(first.newFrom - (first.from - from), last.newTo + (to - last.to)))
    done = to > from ? Math.max(start, placeInSource(to, false)) : start
    at = next
  }
  result.push(...source.slice(done))
  return result.join('')
}

/** An edit takes the whole of what it touches: half of a habit would mean something else. */
function growOver(at: number, edits: readonly Change[], habits: readonly Change[]) {
  let { from = 0, to = 0 } = edits[at] ?? {}
  let next = at + 1
  for (let hasGrown = true; hasGrown;) {
    hasGrown = false
    for (const habit of habits) {
      const isTouched = habit.from < to && habit.to > from
      if (!isTouched || (habit.from >= from && habit.to <= to)) continue
      from = Math.min(from, habit.from)
      to = Math.max(to, habit.to)
      hasGrown = true
    }
    for (let edit = edits[next]; edit && edit.from < to; edit = edits[next]) {
      to = Math.max(to, edit.to)
      next += 1
      hasGrown = true
    }
  }
  return { from, to, next }
}
