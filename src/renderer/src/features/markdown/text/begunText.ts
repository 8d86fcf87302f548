/** Leaves out what is only begun at the end of a line, and ends what is bold from its first word on. */
export const lineSoFar = (line: string): string => withBoldEnded(withoutBegun(line))

/** An image or a link, a wiki link, a citation, a tag: anything that may still turn out to be more than text. */
const BEGUN =
  /!?\[(?:\[[^\]\n]{0,300}\]?|[^\]\n]{0,100}\]?|[^\]\n]{0,300}\]\([^)\n]{0,500})$|<\/?(?:[a-z][\w-]*(?:\s+[\w-]+=(?:"[^"\n]*"|'[^'\n]*'))*(?:\s+[\w-]*(?:=(?:"[^"\n]*|'[^'\n]*)?)?)?)?$/i

function withoutBegun(line: string): string {
  const from = Math.max(0, line.length - 800)
  const at = line.slice(from).search(BEGUN)
  return at < 0 ? line : line.slice(0, from + at)
}

const BEGUN_BOLD = /(^|[\s("'])\*\*(?:([^\s*](?:[^*]*[^\s*])?)\s*\*?)?$/

/** Bold text is bold from its first word on. */
const withBoldEnded = (line: string): string =>
  line.includes('**')
    ? line.replace(BEGUN_BOLD, (_, before: string, text?: string) =>
        text ? `${before}**${text}**` : before,
      )
    : line

const isTableLine = (line = ''): boolean => /^ {0,3}\|/.test(line)

/** The head of a table would be a text full of bars until the line below it is whole. */
export function dropTableHead(lines: string[]): void {
  const last = lines.at(-1) ?? ''
  const isBelowHead = isTableLine(lines.at(-2)) && !isTableLine(lines.at(-3))
  if (isBelowHead && /^[\s|:-]*$/.test(last)) lines.splice(-2)
  else if (isTableLine(last) && !isTableLine(lines.at(-2))) lines.pop()
}
