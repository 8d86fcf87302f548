import { diff3Merge } from 'node-diff3'

const lines = (text: string): string[] => text.split('\n')

const [MINE, BETWEEN, THEIRS] = ['<<<<<<< mine', '=======', '>>>>>>> theirs']

interface Sides {
  /** Mine, the text from before, and theirs. */
  a: string[]
  o: string[]
  b: string[]
}

/** Null where both have changed the same line. Neighbouring rows of a list are different lines. */
function joinLineByLine({ a, o, b }: Sides): string[] | null {
  if (a.length !== o.length || b.length !== o.length) return null
  const joined = o.map((was, index) => {
    const [mine, theirs] = [a[index], b[index]]
    if (mine === was) return theirs
    return theirs === was || theirs === mine ? mine : undefined
  })
  return joined.every((line) => line !== undefined) ? joined : null
}

/** Joins two changes of one text, line by line. Where both changed the same lines, these stand between markers. */
export function joinTexts(
  mine: string,
  base: string,
  theirs: string,
): { text: string; isClean: boolean } {
  let isClean = true
  const regions = diff3Merge(lines(mine), lines(base), lines(theirs))
  const joined = regions.flatMap(({ ok, conflict }) => {
    const region = conflict ? joinLineByLine(conflict) : ok
    if (region || !conflict) return region ?? []
    isClean = false
    return [MINE, ...conflict.a, BETWEEN, ...conflict.b, THEIRS]
  })
  return { text: joined.join('\n'), isClean }
}

/** Whether a text with both sides of a conflict holds everything that one of them changed. */
export function holdsText(merged: string, mine: string, base: string): boolean {
  let isTheirs = false
  const side = lines(merged).filter((line) => {
    if (line === BETWEEN) isTheirs = true
    const isMine = !isTheirs && line !== MINE
    if (line === THEIRS) isTheirs = false
    return isMine
  })
  const text = side.join('\n')
  return side.length < lines(merged).length && joinTexts(mine, base, text).text === text
}

/** Decides each conflict of a text that joins two for this person, whose own text is `mine`. */
export function keepOwnSide(merged: string, mine: string): string {
  const kept: string[] = []
  let region: string[] | null = null
  for (const line of lines(merged)) {
    if (line === MINE) region = []
    else if (region && line === THEIRS) {
      kept.push(...ownLines(region, mine))
      region = null
    } else (region ?? kept).push(line)
  }
  return [...kept, ...(region ?? [])].join('\n')
}

/** A heading may be underlined by what also stands between the two sides. */
function ownLines(region: string[], mine: string): string[] {
  const before = region.flatMap((line, index) => (line === BETWEEN ? [region.slice(0, index)] : []))
  return before.findLast((own) => mine.includes(own.join('\n'))) ?? before[0] ?? region
}
