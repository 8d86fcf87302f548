/** An agent cites records in an answer by a mark such as `[cite:a1B2c3D4e5,f6G7h8I9j0]`. */
export const CITATION_MARKER = /\[cite:([A-Za-z0-9]{10}(?:,[A-Za-z0-9]{10})*)\]/g

const LABEL = String.raw`\[((?:\\.|[^\]\\])+)\]`
const WEB_TARGET = String.raw`<https?:\/\/[^>]+>`
/** Parentheses in older texts are not encoded. */
const WIKI_TARGET = String.raw`#loomwell-wiki:(?:\([^()\s]*\)|[^)\s])+`
const ANNOTATION = String.raw`"loomwell:cite:v1:([A-Za-z0-9]{10})"`

/** A document cites a record by an ordinary link whose title names it. */
export const ANNOTATED_LINK = new RegExp(
  String.raw`${LABEL}\((${WEB_TARGET}|${WIKI_TARGET})\s+${ANNOTATION}\)`,
  'gs',
)

export function isEscaped(text: string, index: number): boolean {
  let backslashes = 0
  while (text.charAt(index - 1 - backslashes) === '\\') backslashes += 1
  return backslashes % 2 === 1
}
