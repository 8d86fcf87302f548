import { holdBackToolProtocolPrefix, sanitizeTextPiece, toolMarkupStart } from './toolMarkup'

/**
 * A text that arrives delta by delta. Leaked tool markup may come in several of them, so the end stays
 * as it came until it can no longer be part of any. Whatever the length, a delta costs the same.
 */
export interface StreamedText {
  /** Clean for good; it only grows at its end. */
  readonly settled: string
  readonly end: string
}

export const NO_TEXT: StreamedText = { settled: '', end: '' }

/** No marker is longer than this, blanks included. */
const MARKER_LENGTH = 256

/** Adds a delta as it came. */
export function appendDelta(text: StreamedText, delta: string): StreamedText {
  if (!delta) return text
  const { settled } = text
  const open = text.end + delta
  if (open.length <= 2 * MARKER_LENGTH) return { settled, end: open }
  const markup = toolMarkupStart(open)
  if (markup < 0) {
    const cut = open.length - MARKER_LENGTH
    return settle(settled, open, open.charAt(cut) === '\n' ? cut + 1 : cut)
  }
  // Nothing after markup is ever shown; its beginning is enough to know it by.
  return settle(settled, open.slice(0, markup + MARKER_LENGTH), markup)
}

const settle = (settled: string, open: string, cut: number): StreamedText => ({
  settled: settled + cleanEnd(settled, open.slice(0, cut)),
  end: open.slice(cut),
})

/** Blanks at the very start of a text say nothing. */
function cleanEnd(settled: string, end: string): string {
  const piece = sanitizeTextPiece(end)
  return settled ? piece : piece.trimStart()
}

/** What a person may see of a finished text. */
export const cleanText = ({ settled, end }: StreamedText): string =>
  settled + cleanEnd(settled, end)

/** What a person may see while more is on its way. */
export const paintedText = ({ settled, end }: StreamedText): StreamedText => ({
  settled,
  end: holdBackToolProtocolPrefix(cleanEnd(settled, end)),
})

/** Joins two pieces of an answer, between which something else happened. */
export function joinAnswers(before: string, next: string): string {
  const last = before.slice(-1)
  const isNewSentence = /[.!?)]/.test(last) && /^[A-Z0-9]/.test(next)
  const isNewWord = /[a-z]/.test(last) && /^[A-Z]/.test(next)
  return isNewSentence || isNewWord ? `${before}\n${next}` : before + next
}
