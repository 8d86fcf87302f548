import { textMarkers } from '@loomwell/app-html'
import { diff3Merge } from 'node-diff3'

const lines = (text: string): string[] => text.split('\n')

/** Joins two changes of one text, line by line. Where both changed the same lines, these stand between markers. */
export function joinTexts(
  mine: string,
  base: string,
  theirs: string,
): { text: string; isClean: boolean } {
  const regions = diff3Merge(lines(mine), lines(base), lines(theirs))
  const joined = regions.flatMap(({ ok, conflict }) =>
    conflict
      ? lines(textMarkers(conflict.a.join('\n'), conflict.b.join('\n'))).slice(0, -1)
      : (ok ?? []),
  )
  return { text: joined.join('\n'), isClean: regions.every(({ conflict }) => !conflict) }
}

/** Whether a text with both sides of a conflict holds everything that one of them changed. */
export function holdsText(merged: string, mine: string, base: string): boolean {
  let isTheirs = false
  const side = lines(merged).filter((line) => {
    if (line === '=======') isTheirs = true
    const isMine = !isTheirs && line !== '<<<<<<< mine'
    if (line === '>>>>>>> theirs') isTheirs = false
    return isMine
  })
  const text = side.join('\n')
  return side.length < lines(merged).length && joinTexts(mine, base, text).text === text
}
