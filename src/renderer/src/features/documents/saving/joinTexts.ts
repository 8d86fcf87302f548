import { joinLines } from '@renderer/services/drafts/joinLines'

const lines = (text: string): string[] => text.split('\n')

const [MINE, BETWEEN, THEIRS] = ['<<<<<<< mine', '=======', '>>>>>>> theirs']

/** Joins two changes of one text, line by line. Where both changed the same lines, these stand between markers. */
export function joinTexts(
  mine: string,
  base: string,
  theirs: string,
): { text: string; isClean: boolean } {
  const parts = joinLines(mine, base, theirs)
  const joined = parts.flatMap(({ conflict, lines: own }) =>
    conflict ? [MINE, ...own, BETWEEN, ...conflict.theirs, THEIRS] : own,
  )
  return { text: joined.join('\n'), isClean: parts.every(({ conflict }) => !conflict) }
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
