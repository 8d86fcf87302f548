import type { Options } from 'mdast-util-to-markdown'

export interface Habits extends Options {
  /** Whether the cells of tables stand apart from their lines. */
  padsCells: boolean
}

/** How a text writes what can be written in several ways, so that what is new looks like its surroundings. */
export function habitsOf(text: string): Habits {
  const has = (pattern: RegExp) => pattern.test(text)
  const bullet = oneOf(['*', '+', '-'], /^[ \t>]*([*+-])[ \t]/m.exec(text)?.[1]) ?? '-'
  return {
    bullet,
    bulletOther: bullet === '*' ? '-' : '*',
    bulletOrdered: has(/^[ \t>]*\d+\)[ \t]/m) ? ')' : '.',
    emphasis: has(/(^|\W)_\w/) && !has(/(^|[^*])\*\w/) ? '_' : '*',
    strong: has(/__\w/) && !has(/\*\*\w/) ? '_' : '*',
    fence: has(/^[ \t>]*~~~/m) ? '~' : '`',
    fences: !has(/^( {4}|\t)/),
    setext: has(/\n(=+|-+)[ \t]*$/),
    rule: oneOf(['*', '_', '-'], /^ *([*_-])[ \t]*\1/m.exec(text)?.[1]) ?? '-',
    listItemIndent: has(/^[ \t>]*([*+-]|\d+[.)]) {2,3}\S/m) ? 'tab' : 'one',
    incrementListMarker: !has(/^(\s*)(\d+)[.)][^]*\n\1\2[.)]/m),
    resourceLink: false,
    padsCells: !has(/^[ \t>]*\|[^\s|:-]/m),
  }
}

const oneOf = <Value extends string>(
  values: readonly Value[],
  found: string | undefined,
): Value | undefined => values.find((value) => value === found)

/** Beside a list, only another marker keeps another one apart, and only a fence code. */
export const withOtherMarkers = (habits: Habits): Habits => ({
  ...habits,
  bullet: habits.bulletOther,
  bulletOther: habits.bullet,
  bulletOrdered: habits.bulletOrdered === '.' ? ')' : '.',
  fences: true,
})
