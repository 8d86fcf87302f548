const FENCE = /^ {0,3}(`{3,}|~{3,})/
const CODE_SPAN = /(`+)[^\n]*?\1/g

/** Splits a text into its lines, each with its line feed, and tells which of them are fenced code. */
function* readLines(markdown: string): Generator<[line: string, isCode: boolean]> {
  let fence = ''
  for (const line of markdown.split(/(?<=\n)/)) {
    const run = FENCE.exec(line)?.[1] ?? ''
    yield [line, fence !== '' || run !== '']
    if (!fence) fence = run
    else if (run.startsWith(fence)) fence = ''
  }
}

/**
 * Blanks all code, so that a search for the dialect's marks finds only those that count. Every other
 * character keeps its place.
 */
export function maskMarkdownCode(markdown: string): string {
  let mask = ''
  for (const [line, isCode] of readLines(markdown)) {
    mask += isCode
      ? line.replace(/[^\n]/g, ' ')
      : line.replace(CODE_SPAN, (code) => ' '.repeat(code.length))
  }
  return mask
}
