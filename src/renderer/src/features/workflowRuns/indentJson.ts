const TOKENS = /"[^"\\]*(?:\\.[^"\\]*)*"|\s+|[[{]\s*[\]}]|[[\]{},:]/g

/** Otherwise a short text of brackets alone would become hundreds of megabytes of blanks. */
const DEEPEST = 40

/** Lays out a JSON text. Nothing in it is read and written anew, so that long numbers keep all their digits. */
export function indentJson(text: string): string {
  let depth = 0
  const newLine = () => `\n${'  '.repeat(Math.min(depth, DEEPEST))}`
  return text.replace(TOKENS, (token) => {
    if (token.startsWith('"')) return token
    if (token.length > 1 || token.trim() === '') return token.replace(/\s+/g, '')
    if (token === ':') return ': '
    if (token === ',') return token + newLine()
    const isStart = token === '{' || token === '['
    depth += isStart ? 1 : -1
    return isStart ? token + newLine() : newLine() + token
  })
}
