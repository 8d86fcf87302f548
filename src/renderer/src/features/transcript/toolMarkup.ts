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

/** Where leaked tool markup begins; -1 when there is none. */
export function toolMarkupStart(text: string): number {
  const dsml = text.search(DSML_MARKER)
  const tag = text.search(TAG_MARKER)
  if (dsml < 0) return tag
  const lead = startOfLead(text, dsml)
  return tag < 0 ? lead : Math.min(lead, tag)
}

/** Cleans a piece of a longer text; blanks at its start belong to it. */
export function sanitizeTextPiece(piece: string): string {
  const start = toolMarkupStart(piece)
  return (start < 0 ? piece : piece.slice(0, start)).replace(/\r\n?/g, '\n')
}

/** The text that a person should see: what follows leaked tool markup belongs to the markup. */
export const sanitizeAssistantText = (text: string): string => sanitizeTextPiece(text).trimStart()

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

/** What can be painted of a clean text that still grows: a marker that has begun at its end has to wait. */
export function holdBackToolProtocolPrefix(text: string): string {
  const window = text.slice(-HOLD_BACK_WINDOW)
  const ends = Array.from({ length: window.length }, (_, start) => window.slice(start))
  const held =
    ends.find((end) => PARTIAL_CITATION.test(end)) ?? ends.find((end) => isPartialMarker(end))
  return held ? text.slice(0, -held.length) : text
}
