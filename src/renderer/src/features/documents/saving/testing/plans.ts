import { deckText, type DocumentFormat, markdownText, pageText } from '../documentFormat'

/** A document with six lines that people fill with words. */
export interface Plan {
  kind: string
  format: DocumentFormat
  write(lineOf: (label: string) => string): string
}

export const LABELS = ['One:', 'Two:', 'Three:', 'Four:', 'Five:', 'Six:']

export const plans: Plan[] = [
  {
    kind: 'Markdown',
    format: markdownText,
    write: (lineOf) => LABELS.map(lineOf).join('\n\n'),
  },
  {
    kind: 'a deck',
    format: deckText,
    write: (lineOf) => `---\ndeck: reveal\n---\n${LABELS.map(lineOf).join('\n\n---\n\n')}\n`,
  },
  {
    kind: 'a live page',
    format: pageText,
    write: (lineOf) =>
      `<main data-sync-root>\n<p>${LABELS.map(lineOf).join('</p>\n<p>')}</p>\n</main>\n`,
  },
]

/** Somebody who joins two texts by hand keeps the words of both. */
export const joinByHand = (merged: string, { write }: Plan): string =>
  write((label) => {
    const sides = merged.matchAll(new RegExp(`${label}([^<\\n]*)`, 'g'))
    const words = Array.from(sides, ([, side = '']) => side.trim().split(' ')).flat()
    return [label, ...new Set(words.filter(Boolean))].join(' ')
  })
