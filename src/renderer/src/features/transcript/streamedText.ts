import { overlapLength } from '@shared/text/overlap'
import { holdBackToolProtocolPrefix, sanitizeTextPiece, toolMarkupStart } from './toolMarkup'

/**
 * A text that arrives delta by delta. Leaked tool markup may come in several of them, so the end stays
 * as it came until it can no longer be part of any. Whatever the length, a delta costs the same.
 */
export interface StreamedText {
  /** Clean for good. */
  readonly settled: string
  readonly end: string
}

export const NO_TEXT: StreamedText = { settled: '', end: '' }

/** No marker is longer than this, blanks included. */
const MARKER_LENGTH = 256

const joinSettled = (settled: string, piece: string): string =>
  settled ? settled + piece : piece.trimStart()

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
  settled: joinSettled(settled, sanitizeTextPiece(open.slice(0, cut))),
  end: open.slice(cut),
})

/** Deltas of an answer may have lost the break between two sentences or words. */
export function appendStreamDelta(text: StreamedText, delta: string): StreamedText {
  const last = text.end.slice(-1)
  const isNewSentence = /[.!?)]/.test(last) && /^[A-Z0-9]/.test(delta)
  const isNewWord = /[a-z]/.test(last) && /^[A-Z]/.test(delta)
  return appendDelta(text, isNewSentence || isNewWord ? `\n${delta}` : delta)
}

/** Deltas of reasoning may repeat the end of what came before. */
export function appendThinkingDelta(text: StreamedText, delta: string): StreamedText {
  const words = delta.trimStart()
  const recent = text.end.trimEnd()
  const held = recent.length < words.length ? (text.settled + text.end).trimEnd() : recent
  const repeated = held && words ? overlapLength(held, words) : 0
  return appendDelta(text, repeated > 0 ? words.slice(repeated) : delta)
}

/** What a person may see of a finished text. */
export const cleanText = ({ settled, end }: StreamedText): string =>
  joinSettled(settled, sanitizeTextPiece(end))

/** What a person may see while more is on its way. */
export const paintedText = ({ settled, end }: StreamedText): string =>
  joinSettled(settled, holdBackToolProtocolPrefix(sanitizeTextPiece(end)))
