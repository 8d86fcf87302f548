import type { Token } from 'markdown-it'
import { listStart } from './markdownTree'
import { parser } from './parser'

/** A long list or table is drawn in parts, so that a word costs its own part only. */
export type BlockParts =
  | {
      kind: 'list'
      isOrdered: boolean
      start: number
      /** The number of the last item. */
      last: number
      hasTasks: boolean
      isLoose: boolean
      sources: string[]
    }
  | { kind: 'table'; head: string; sources: string[] }

const MAY_HAVE_PARTS = /^ {0,3}([-*+|]|\d+[.)]|.*\|)/
/** A line break is the one HTML that is common in tables. */
const HTML = /<(?!br *\/?>)[a-z/!?]/i
const TASK = /^\s*(?:[-*+]|\d+[.)])\s+\[[ xX]\]\s+\S/

function blockTokens(source: string): Token[] {
  const tokens: Token[] = []
  parser.block.parse(source, parser, { references: {} }, tokens)
  return tokens
}

/** The parts of a block; null when it is drawn as a whole. */
export function partsOf(source: string): BlockParts | null {
  if (!MAY_HAVE_PARTS.test(source) || source.includes(']:') || HTML.test(source)) return null
  const tokens = blockTokens(source)
  const lines = source.split('\n')
  const first = tokens[0]
  const startsOf = (type: string, level: number) =>
    tokens.flatMap((token) =>
      token.type === type && token.level === level && token.map ? [token.map[0]] : [],
    )
  if (first?.type === 'table_open') {
    const head = lines.slice(0, 2).join('\n')
    const rows = cutLines(lines, startsOf('tr_open', 2).slice(1), 8)
    return { kind: 'table', head, sources: rows.map((part) => `${head}\n${part}`) }
  }
  if (first?.type !== 'bullet_list_open' && first?.type !== 'ordered_list_open') return null
  const items = startsOf('list_item_open', 1)
  const paragraph = tokens.find(({ type, level }) => type === 'paragraph_open' && level === 2)
  return {
    kind: 'list',
    isOrdered: first.type === 'ordered_list_open',
    start: listStart(first),
    last: listStart(first) + items.length - 1,
    hasTasks: items.some((at) => TASK.test(lines[at] ?? '')),
    isLoose: paragraph !== undefined && !paragraph.hidden,
    sources: cutLines(lines, items, 4),
  }
}

/** Cuts before some of the given lines, into parts of at least `least` lines; a long item stands by itself. */
function cutLines(lines: readonly string[], starts: readonly number[], least: number): string[] {
  const parts: string[] = []
  let part: string[] = []
  const finish = () => {
    if (part.length > 0) parts.push(part.join('\n'))
    part = []
  }
  starts.forEach((start, at) => {
    const own = lines.slice(start, starts[at + 1])
    if (own.length > 8) finish()
    part.push(...own)
    if (part.length >= least) finish()
  })
  finish()
  return parts
}

/** An item that ends with a list: what stands before that list, and the list by itself. */
export function splitNestedList(source: string): { head: string; list: string } | null {
  const [marker = '', blanks = ''] = /^ *(?:[-*+]|\d+[.)])( *)/.exec(source) ?? []
  if (!blanks || blanks.length > 4 || /^ *\t/m.test(source)) return null
  const tokens = blockTokens(source)
  const items = tokens.filter(({ level, type }) => level === 1 && type === 'list_item_open')
  const children = tokens.filter(({ level, nesting }) => level === 2 && nesting >= 0)
  const last = children.at(-1)
  if (items.length !== 1 || children.length < 2 || !last?.map || !last.type.endsWith('list_open')) {
    return null
  }
  const lines = source.split('\n')
  const indent = new RegExp(`^ {0,${marker.length}}`)
  return {
    head: lines.slice(0, last.map[0]).join('\n'),
    list: lines
      .slice(last.map[0])
      .map((line) => line.replace(indent, ''))
      .join('\n'),
  }
}

const CODE_LINES = 50

/** Long code in pieces of whole lines: the browser lays out only the one that changes. */
export function codePieces(code: string): string[] {
  const pieces: string[] = []
  for (let from = 0; from < code.length;) {
    let to = from
    for (let line = 0; line < CODE_LINES && to < code.length; line++) {
      to = code.indexOf('\n', to) + 1 || code.length
    }
    pieces.push(code.slice(from, to))
    from = to
  }
  return pieces
}
