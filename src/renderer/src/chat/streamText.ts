import { overlapLength } from '@shared/text/overlap'

/**
 * A model sometimes writes the markup of its own tool calls into the answer. It comes in two
 * dialects: `<|DSML|invoke …` with loose blanks and bars, and `<tool_call …`.
 */
const DSML_MARKER = /DSML\s*[|｜]\s*(?:tool_calls?|invoke|parameter)\b/i
const TAG_MARKER = /<\s*tool[_-]?call\b/i
const BLANK = /\s/

const isBlankBefore = (text: string, end: number): boolean => BLANK.test(text.charAt(end - 1))

function startOfBlanks(text: string, end: number): number {
  let start = end
  while (isBlankBefore(text, start)) start -= 1
  return start
}

/** Where the lead of a marker begins: an optional "<", blanks, an optional bar, and blanks again. */
function startOfLead(text: string, end: number): number {
  let start = startOfBlanks(text, end)
  if (/[|｜]/.test(text.charAt(start - 1))) start = startOfBlanks(text, start - 1)
  return text.charAt(start - 1) === '<' ? start - 1 : start
}

function withoutToolMarkup(text: string): string {
  const dsml = text.search(DSML_MARKER)
  const tag = text.search(TAG_MARKER)
  const starts = [dsml < 0 ? dsml : startOfLead(text, dsml), tag].filter((start) => start >= 0)
  return starts.length > 0 ? text.slice(0, Math.min(...starts)) : text
}

/** The text that a person should see: what follows leaked tool markup belongs to the markup. */
export const sanitizeAssistantText = (text: string): string =>
  withoutToolMarkup(text.replace(/\r\n?/g, '\n')).trimStart()

/** Deltas may have lost the break between two sentences or words; of the text, its end is enough. */
export function missingBreak(text: string, delta: string): '\n' | '' {
  const end = text.slice(-1)
  const isNewSentence = /[.!?)]/.test(end) && /^[A-Z0-9]/.test(delta)
  const isNewWord = /[a-z]/.test(end) && /^[A-Z]/.test(delta)
  return isNewSentence || isNewWord ? '\n' : ''
}

/** Joins answer text without cleaning it: markup may arrive in several deltas. */
export const joinStreamDelta = (text: string, delta: string): string =>
  text + missingBreak(text, delta) + delta

export const appendStreamDelta = (text: string, delta: string): string =>
  text && delta ? sanitizeAssistantText(joinStreamDelta(text, delta)) : text + delta

/** Joins reasoning text, whose deltas may repeat the end of what came before. */
export function joinThinkingDelta(text: string, delta: string): string {
  const words = delta.trimStart()
  const repeated = text && words ? overlapLength(text.trimEnd(), words) : 0
  return text + (repeated > 0 ? words.slice(repeated) : delta)
}

export function appendThinkingDelta(text: string, delta: string): string {
  const joined = joinThinkingDelta(text, delta)
  return joined === text ? text : sanitizeAssistantText(joined)
}

/** Only this much of a text's end is searched for a marker that has begun to arrive. */
const HOLD_BACK_WINDOW = 64
const PARTIAL_CITATION = /^\[cite:(?:[A-Za-z0-9]{0,10},)*[A-Za-z0-9]{0,10}$/
const MARKER_STARTS = ['<', '|', '｜', 'd', 'D']
/** Every form of a marker, without blanks and in one letter case. */
const MARKER_SKELETONS = [
  ...['', '<', '|', '<|'].flatMap((lead) =>
    ['tool_calls', 'tool_call', 'invoke', 'parameter'].map((name) => `${lead}dsml|${name}`),
  ),
  ...['toolcall', 'tool_call', 'tool-call'].flatMap((name) => [`<${name}`, `<${name}s`]),
]

function isPartialMarker(end: string): boolean {
  if (!MARKER_STARTS.some((start) => end.startsWith(start))) return false
  const skeleton = end.replace(/\s/g, '').toLowerCase().replaceAll('｜', '|')
  return skeleton.length >= 2 && MARKER_SKELETONS.some((marker) => marker.startsWith(skeleton))
}

/** The text to paint while more is on its way: a marker that has begun at its end is held back. */
export function holdBackToolProtocolPrefix(text: string): string {
  const clean = sanitizeAssistantText(text)
  const window = clean.slice(-HOLD_BACK_WINDOW)
  const ends = Array.from({ length: window.length }, (_, start) => window.slice(start))
  const held =
    ends.find((end) => PARTIAL_CITATION.test(end)) ?? ends.find((end) => isPartialMarker(end))
  return held ? clean.slice(0, -held.length) : clean
}
