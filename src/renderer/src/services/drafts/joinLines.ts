import { diff3Merge } from 'node-diff3'

/** Some lines of a text that two have changed. */
export interface JoinedLines {
  lines: readonly string[]
  /** Set where both have changed the same lines: `lines` are the person's then. */
  conflict?: { base: readonly string[]; theirs: readonly string[] }
}

const linesOf = (text: string): string[] => text.split('\n')

/** Joins two changes of one text, line by line. */
export const joinLines = (mine: string, base: string, theirs: string): JoinedLines[] =>
  diff3Merge(linesOf(mine), linesOf(base), linesOf(theirs)).map(({ ok, conflict }) => {
    if (!conflict) return { lines: ok ?? [] }
    const { a, o, b } = conflict
    const lines = eachLine(conflict)
    return lines ? { lines } : { lines: a, conflict: { base: o, theirs: b } }
  })

interface Sides {
  /** Mine, the lines from before, and theirs. */
  a: string[]
  o: string[]
  b: string[]
}

/** Null where both have changed the same line. Neighbouring rows of a list are different lines. */
function eachLine({ a, o, b }: Sides): string[] | null {
  if (a.length !== o.length || b.length !== o.length) return null
  const joined = o.map((was, index) => {
    const [mine, theirs] = [a[index], b[index]]
    if (mine === was) return theirs
    return theirs === was || theirs === mine ? mine : undefined
  })
  return joined.every((line) => line !== undefined) ? joined : null
}
