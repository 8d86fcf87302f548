/** How deep quotes and lists may stand in each other. What stands much deeper, no view would show. */
const MAX_DEPTH = 40

const MAX_EFFORT = 10_000_000
const EFFORT_OF_BLOCK = 300
/** HTML and definitions may change how all other blocks read. */
const EFFORT_OF_HTML = 4000
/** Most of them are the bars between cells. */
const EFFORT_OF_SIGN_IN_TABLE = 150
/** With more signs a paragraph counts their square, because each of them may belong to any other. */
const MANY_SIGNS = 300

const SIGN = /[[\]*_~`<&$@\\|]|www\.|:\/\//g
const RULE = /^[ \t>]*([-*_])(?:[ \t]*\1){2,}[ \t]*$/
const FENCE = /^ {0,3}(`{3,}|~{3,})/
const DEFINITION = /^[ \t]*\[[^\]]+\]:/
const TABLE_HEAD = /^[ \t]*[|:-][|:\- \t]*$/
const HTML_BLOCK =
  /^[ \t]*<(?:!--|\/?[a-z][\w-]*(?:\s[^<>]*)?>\s*$|\/?(?:table|t[rdh]|thead|tbody|div|details|[uo]l|li|p)\b)/i

/**
 * Whether a text would keep the window busy for seconds, as thousands of open brackets or of quotes in quotes do.
 * People write no such Markdown; it is shown as the text that it is.
 */
export function isTangled(text: string): boolean {
  const lists: number[] = []
  let [effort, effortOfBlock, signs, fence] = [0, 0, 0, '']
  let kind: 'text' | 'table' | 'html' = 'text'
  for (const line of text.split('\n')) {
    const marker = FENCE.exec(line)?.[1] ?? ''
    if (fence) {
      if (marker.startsWith(fence) && line.trim() === marker) fence = ''
      continue
    }
    const { depth, isItem, rest } = readContainers(line, lists)
    if (depth > MAX_DEPTH) return true
    const isBlank = !rest.trim()
    if (isBlank || isItem) kind = 'text'
    if (signs === 0 && HTML_BLOCK.test(rest)) kind = 'html'
    else if (rest.includes('|') && TABLE_HEAD.test(rest)) kind = 'table'
    const isDefinition = DEFINITION.test(rest)
    if (isBlank || isItem || isDefinition || kind === 'table') {
      effort += effortOfBlock
      effortOfBlock = signs = 0
    }
    fence = marker
    if (fence || isBlank) continue
    // A line end is a sign, too.
    signs += 1 + (kind === 'html' ? 0 : (rest.match(SIGN)?.length ?? 0))
    if (kind === 'html' || isDefinition) effortOfBlock = EFFORT_OF_HTML
    else effortOfBlock = EFFORT_OF_BLOCK + (signs > MANY_SIGNS ? signs * signs : 0)
    if (kind === 'table') effortOfBlock += signs * EFFORT_OF_SIGN_IN_TABLE
    if (effort + effortOfBlock > MAX_EFFORT) return true
  }
  return false
}

/** What a line stands in; `lists` are the places where the lists around it begin. */
function readContainers(line: string, lists: number[]) {
  const container = /[ \t]*(?:(>)|(?:[-+*]|\d{1,9}[.)])(?=\s|$))/y
  let [quotes, isItem, end] = [0, false, 0]
  if (/^\S/.test(line)) lists.length = 0
  const isRule = RULE.test(line)
  while (!isRule && quotes + lists.length <= MAX_DEPTH) {
    const found = container.exec(line)
    if (!found) break
    end = container.lastIndex
    if (found[1]) quotes += 1
    else {
      while ((lists.at(-1) ?? -1) >= end) lists.pop()
      lists.push(end)
      isItem = true
    }
  }
  return { depth: quotes + lists.length, isItem, rest: line.slice(end) }
}
