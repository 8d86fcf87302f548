import { diff3Merge, diffComm } from 'node-diff3'

const lines = (text: string): string[] => text.split('\n')

/** Joins two edits of one text. Where both changed the same lines, `conflict` is true and they stand between markers. */
export function mergeTexts(
  mine: string,
  base: string,
  theirs: string,
): { text: string; conflict: boolean } {
  const regions = diff3Merge(lines(mine), lines(base), lines(theirs))
  const merged = regions.flatMap(({ ok, conflict }) =>
    ok ? ok : ['<<<<<<< mine', ...conflict.a, '=======', ...conflict.b, '>>>>>>> theirs'],
  )
  return { text: merged.join('\n'), conflict: regions.some(({ conflict }) => conflict) }
}

export interface ComparedLine {
  kind: 'context' | 'added' | 'removed'
  text: string
  old_line: number | null
  new_line: number | null
  hunk: number
}

const CONTEXT = 3

/** The changed lines between two texts with a little of what stands around them. */
export function compareTexts(before: string, after: string): ComparedLine[] {
  const split = (text: string) => text.match(/[^\n]*\n|[^\n]+$/g) ?? []
  let oldLine = 0
  let newLine = 0
  const row = (kind: ComparedLine['kind']) => (text: string) => ({
    kind,
    text,
    old_line: kind === 'added' ? null : (oldLine += 1),
    new_line: kind === 'removed' ? null : (newLine += 1),
  })
  const all = diffComm(split(before), split(after)).flatMap((part) =>
    part.common
      ? part.common.map(row('context'))
      : [...part.buffer1.map(row('removed')), ...part.buffer2.map(row('added'))],
  )
  const near = (index: number) =>
    all
      .slice(Math.max(0, index - CONTEXT), index + CONTEXT + 1)
      .some(({ kind }) => kind !== 'context')
  let hunk = -1
  return all.flatMap((line, index) => {
    if (!near(index)) return []
    if (index === 0 || !near(index - 1)) hunk += 1
    return [{ ...line, hunk }]
  })
}
