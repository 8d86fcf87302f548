import type { Mark, Node } from '@tiptap/pm/model'
import type {
  BlockContent,
  Heading,
  Link,
  ListItem,
  PhrasingContent,
  RootContent,
  TableRow,
} from 'mdast'
import { gfmToMarkdown } from 'mdast-util-gfm'
import { defaultHandlers, type Handle, type Handlers, toMarkdown } from 'mdast-util-to-markdown'
import type { Habits } from './habits'
import { isBlank, isUnwritten, withPlainBlanks } from './plainBlanks'
import { isMarkdownTable, tableHtml } from './tableHtml'

/**
 * Nodes as Markdown, without regard to what stood there. `asTyped` leaves out the backslashes, which
 * are rarely needed.
 */
export function plainMarkdown(nodes: readonly Node[], habits: Habits, asTyped: boolean): string {
  const { padsCells, ...options } = habits
  const children = nodes.filter((node) => !isUnwritten(node)).map((node) => block(node))
  const text = toMarkdown(
    { type: 'root', children },
    {
      ...options,
      handlers: asTyped ? AS_TYPED : HANDLERS,
      extensions: [gfmToMarkdown({ tablePipeAlign: false, tableCellPadding: padsCells })],
    },
  )
  return text.replace(/\n$/, '')
}

/** The line under a heading does not grow with it, or each letter would change two lines. */
const writeHeading: Handle = (heading: Heading, _, state, info) => {
  const { depth } = heading
  const isUnderlined = state.options.setext && depth < 3 && heading.children.length > 0
  const before = isUnderlined ? '\n' : '# '
  // What must be escaped depends on where it stands.
  const leave = [
    state.enter(isUnderlined ? 'headingSetext' : 'headingAtx'),
    state.enter('phrasing'),
  ]
  const text = state.containerPhrasing(heading, { ...info, before, after: '\n' })
  for (const exit of leave.toReversed()) exit()
  if (isUnderlined) return `${text}\n${depth === 1 ? '===' : '---'}`
  return '#'.repeat(depth) + (text ? ` ${text}` : '')
}

const HANDLERS: Partial<Handlers> = { heading: writeHeading }
const AS_TYPED: Partial<Handlers> = {
  ...HANDLERS,
  text: ({ value }: { value: string }) => value,
  link: (link: Link, ...rest) => bareAddress(link) ?? defaultHandlers.link(link, ...rest),
}

/** An address is a link by itself, without any signs. */
function bareAddress({ url, title, children: [text, ...others] }: Link): string | undefined {
  if (text?.type !== 'text' || others.length > 0 || title) return undefined
  const isAddress = ['', 'http://', 'mailto:'].some((scheme) => url === scheme + text.value)
  return isAddress ? text.value : undefined
}

const innerBlocks = (parent: Node, isQuoted: boolean): BlockContent[] =>
  parent.children.filter((node) => !isUnwritten(node)).map((node) => block(node, isQuoted))

function block(node: Node, isQuoted = false): BlockContent & RootContent {
  const { attrs } = node
  switch (node.type.name) {
    case 'paragraph':
      return { type: 'paragraph', children: inline(node, isQuoted) }
    case 'heading':
      return { type: 'heading', depth: attrs.level, children: inline(node, isQuoted) }
    case 'horizontalRule':
      return { type: 'thematicBreak' }
    case 'codeBlock':
      return { type: 'code', lang: attrs.language, value: node.textContent }
    case 'blockquote':
      return { type: 'blockquote', children: innerBlocks(node, true) }
    case 'image': {
      const image = { url: attrs.src ?? '', alt: attrs.alt, title: attrs.title }
      return { type: 'paragraph', children: [{ type: 'image', ...image }] }
    }
    case 'bulletList':
    case 'orderedList':
    case 'taskList':
      return {
        type: 'list',
        ordered: node.type.name === 'orderedList',
        start: attrs.start,
        spread: false,
        children: node.children.map((item): ListItem => ({
          type: 'listItem',
          spread: false,
          checked: item.attrs.checked,
          children: innerBlocks(item, isQuoted),
        })),
      }
    case 'table':
      if (!isMarkdownTable(node)) return { type: 'html', value: tableHtml(node) }
      return {
        type: 'table',
        align: node.firstChild?.children.map((cell) => cell.attrs.align ?? null),
        children: node.children.map((row): TableRow => ({
          type: 'tableRow',
          children: row.children.map((cell) => ({
            type: 'tableCell',
            children: cell.firstChild ? inline(cell.firstChild, false).map(inCell) : [],
          })),
        })),
      }
    case 'htmlBlock':
      return { type: 'html', value: attrs.html }
    case 'sourceBlock':
      return { type: 'html', value: attrs.source }
    default:
      throw new Error(`No Markdown for "${node.type.name}"`)
  }
}

/** Markdown has no blanks and breaks at the ends of a line. */
function inline(parent: Node, isQuoted: boolean): PhrasingContent[] {
  const nodes = withPlainBlanks(parent.children)
  const start = nodes.findIndex((node) => !isBlank(node))
  const end = nodes.findLastIndex((node) => !isBlank(node)) + 1
  const words = phrases(nodes.slice(Math.max(start, 0), end), isQuoted)
  const [first, last] = [words[0], words.at(-1)]
  if (first?.type === 'text') first.value = first.value.trimStart()
  if (last?.type === 'text') last.value = last.value.trimEnd()
  return words
}

/** A cell has one line only. */
const inCell = (word: PhrasingContent): PhrasingContent => {
  if (word.type === 'break') return { type: 'html', value: '<br>' }
  return 'children' in word ? { ...word, children: word.children.map(inCell) } : word
}

/** From the outermost to the innermost, where several begin and end together. */
const WRAPPING_MARKS = ['link', 'underline', 'bold', 'italic', 'strike']

/** Nests the marks of neighbouring nodes, the one that reaches furthest outermost. */
function phrases(
  nodes: readonly Node[],
  isQuoted: boolean,
  written: readonly string[] = [],
): PhrasingContent[] {
  const result: PhrasingContent[] = []
  for (let at = 0; at < nodes.length;) {
    const node = nodes[at]
    if (!node) break
    const widest = node.marks
      .filter(({ type }) => WRAPPING_MARKS.includes(type.name) && !written.includes(type.name))
      .map((mark) => ({ mark, end: endOfMark(nodes, at, mark) }))
      .toSorted((a, b) => b.end - a.end || rank(a.mark) - rank(b.mark))[0]
    if (!widest) {
      result.push(...unmarked(node, isQuoted))
      at += 1
      continue
    }
    const { mark, end } = widest
    const marked = phrases(nodes.slice(at, end), isQuoted, [...written, mark.type.name])
    result.push(...wrap(mark, marked))
    at = end
  }
  return result
}

const rank = (mark: Mark) => WRAPPING_MARKS.indexOf(mark.type.name)

function endOfMark(nodes: readonly Node[], start: number, mark: Mark): number {
  const end = nodes.findIndex((node, at) => at > start && !mark.isInSet(node.marks))
  return end === -1 ? nodes.length : end
}

function wrap(mark: Mark, children: PhrasingContent[]): PhrasingContent[] {
  switch (mark.type.name) {
    case 'link':
      return [{ type: 'link', url: mark.attrs.href ?? '', title: mark.attrs.title, children }]
    case 'underline':
      return [{ type: 'html', value: '<u>' }, ...children, { type: 'html', value: '</u>' }]
    case 'bold':
      return [{ type: 'strong', children }]
    case 'italic':
      return [{ type: 'emphasis', children }]
    default:
      return [{ type: 'delete', children }]
  }
}

/** Within wiki links, citation markers and formulas nothing is escaped. */
const DIALECT =
  /(\[\[[^\]\n]{1,1000}\]\]|\[cite:[A-Za-z0-9,]+\]|\[(?:citation\s*:\s*)?\d[\d, ]*\]|\$\$?[^$\n]+\$\$?)/

function unmarked(node: Node, isQuoted: boolean): PhrasingContent[] {
  if (node.isText) {
    const text = node.text ?? ''
    if (node.marks.some(({ type }) => type.name === 'code')) {
      return [{ type: 'inlineCode', value: text }]
    }
    return text.split(DIALECT).flatMap((value, at): PhrasingContent[] => {
      return value ? [{ type: at % 2 === 1 ? 'html' : 'text', value }] : []
    })
  }
  if (node.type.name !== 'hardBreak') return [{ type: 'html', value: node.attrs.source ?? '' }]
  return [isQuoted ? { type: 'text', value: '\n' } : { type: 'break' }]
}
