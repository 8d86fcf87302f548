import type { StreamingText } from '@renderer/features/markdown'

interface Piece {
  readonly index: number
  readonly text: string
}

/** An answer that arrives in numbered pieces. Give `text` to `BuilderAnswer`, so that a word draws one block. */
export interface AnswerText {
  readonly pieces: readonly Piece[]
  readonly text: StreamingText
}

export const NO_ANSWER: AnswerText = { pieces: [], text: { settled: '', end: '' } }

/** The open end is read anew with each word. */
const LONGEST_END = 256

export function addPiece({ pieces, text }: AnswerText, { index, text: added }: Piece): AnswerText {
  const piece = { index, text: added }
  const last = pieces.at(-1)
  if (last && last.index >= index) {
    const others = pieces.filter((other) => other.index !== index)
    const inOrder = [...others, piece].sort((a, b) => a.index - b.index)
    return { pieces: inOrder, text: { settled: textOfPieces(inOrder), end: '' } }
  }
  const { settled, end } = text
  const open = end + added
  return {
    pieces: [...pieces, piece],
    text: open.length > LONGEST_END ? { settled: settled + open, end: '' } : { settled, end: open },
  }
}

const textOfPieces = (pieces: readonly Piece[]) => pieces.map(({ text }) => text).join('')

/** The whole text, once no more of it comes. */
export const wholeText = ({ text }: AnswerText): string => text.settled + text.end
