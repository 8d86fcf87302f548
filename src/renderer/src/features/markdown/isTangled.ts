import { LINE_BREAK } from './text/textReader'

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

/** What a text would cost to draw, as far as it has come. */
export interface Effort {
  readonly isTooMuch: boolean
  /** The last line, which may still go on. */
  readonly line: string
  readonly lines: EffortOfLines
}

interface EffortOfLines {
  /** Where the lists around the last line begin. */
  lists: number[]
  ofBlocks: number
  ofOpenBlock: number
  signs: number
  fence: string
  kind: 'text' | 'table' | 'html'
}

export const NO_EFFORT: Effort = {
  isTooMuch: false,
  line: '',
  lines: { lists: [], ofBlocks: 0, ofOpenBlock: 0, signs: 0, fence: '', kind: 'text' },
}

/** Adds what has come; the lines before it are not read again. What is too much stays so. */
export function addEffort(before: Effort, delta: string): Effort {
  if (before.isTooMuch || !delta) return before
  const wholeLines = (before.line + delta).split(LINE_BREAK)
  const line = wholeLines.pop() ?? ''
  const lines = copyLines(before.lines)
  const isTooMuch =
    wholeLines.some((each) => becomesTooMuch(lines, each)) || becomesTooMuch(copyLines(lines), line)
  return { isTooMuch, line, lines }
}

const copyLines = (lines: EffortOfLines): EffortOfLines => ({ ...lines, lists: [...lines.lists] })

/**
 * Whether a text would keep the window busy for seconds, as thousands of open brackets or of quotes in quotes do.
 * People write no such Markdown; it is shown as the text that it is.
 */
export const isTangled = (text: string): boolean => addEffort(NO_EFFORT, text).isTooMuch

function becomesTooMuch(effort: EffortOfLines, line: string): boolean {
  const marker = FENCE.exec(line)?.[1] ?? ''
  if (effort.fence) {
    if (marker.startsWith(effort.fence) && line.trim() === marker) effort.fence = ''
    return false
  }
  const { depth, isItem, rest } = readContainers(line, effort.lists)
  if (depth > MAX_DEPTH) return true
  const isBlank = !rest.trim()
  if (isBlank || isItem) effort.kind = 'text'
  if (effort.signs === 0 && HTML_BLOCK.test(rest)) effort.kind = 'html'
  else if (rest.includes('|') && TABLE_HEAD.test(rest)) effort.kind = 'table'
  const { kind } = effort
  const isDefinition = DEFINITION.test(rest)
  if (isBlank || isItem || isDefinition || kind === 'table') {
    effort.ofBlocks += effort.ofOpenBlock
    effort.ofOpenBlock = effort.signs = 0
  }
  effort.fence = marker
  if (marker || isBlank) return false
  // A line end is a sign, too.
  effort.signs += 1 + (kind === 'html' ? 0 : (rest.match(SIGN)?.length ?? 0))
  const { signs } = effort
  if (kind === 'html' || isDefinition) effort.ofOpenBlock = EFFORT_OF_HTML
  else effort.ofOpenBlock = EFFORT_OF_BLOCK + (signs > MANY_SIGNS ? signs * signs : 0)
  if (kind === 'table') effort.ofOpenBlock += signs * EFFORT_OF_SIGN_IN_TABLE
  return effort.ofBlocks + effort.ofOpenBlock > MAX_EFFORT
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
