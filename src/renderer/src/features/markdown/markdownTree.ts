import type { Token } from 'markdown-it'
import type {
  AlignType,
  Heading,
  List,
  ListItem,
  Nodes,
  Parents,
  PhrasingContent,
  Root,
} from 'mdast'
import type { Definitions } from './definitions'
import { withUnknownTagsAsText } from './dialect/knownTags'
import { environment, parser } from './parser'

/** The tokens of the parser as the standard Markdown tree, on which the dialect's steps work. */
export function markdownTree(source: string, known: Definitions, asked?: Set<string>): Root {
  const root: Root = { type: 'root', children: [] }
  const open: Parents[] = [root]
  for (const token of parser.parse(source, environment(known, { asked }))) {
    const parent = open.at(-1) ?? root
    if (IGNORED.has(token.type)) continue
    if (token.nesting < 0) {
      open.pop()
      if (parent.type === 'listItem') readTaskBox(parent)
    } else if (token.type === 'inline') {
      addInline(parent, token.children ?? [])
    } else {
      const node = blockNode(token, open)
      if (node.type === 'code' && isUnfinishedDiagram(token, source)) node.lang = null
      append(parent, node)
      if (token.nesting > 0 && 'children' in node) open.push(node)
    }
  }
  return root
}

/** A diagram whose last line has not come yet is shown as the text that it is. */
function isUnfinishedDiagram({ info, map, markup }: Token, source: string): boolean {
  if (!map || !/^\s*(mermaid|mmd)\b/i.test(info)) return false
  const [start, end] = map
  const last = source.split('\n')[end - 1] ?? ''
  return end - start < 2 || !last.trimEnd().endsWith(markup)
}

const IGNORED = new Set([
  'thead_open',
  'thead_close',
  'tbody_open',
  'tbody_close',
  'reference_definition',
])

function append(parent: Parents, node: Nodes): void {
  const children: Nodes[] = parent.children
  children.push(node)
}

const attribute = (token: Token, name: string): string | null => {
  const value = token.attrGet(name)
  return value === null ? null : String(value)
}
const labelOf = (token: Token): string => String(token.meta?.['label'])
const withoutLastBreak = (text: string): string => text.replace(/\n$/, '')

const DEPTHS: Record<string, Heading['depth']> = { h1: 1, h2: 2, h3: 3, h4: 4, h5: 5, h6: 6 }

function blockNode(token: Token, open: Parents[]): Nodes {
  switch (token.type) {
    case 'paragraph_open': {
      const item = open.at(-1)
      // The parser hides the paragraphs of tight lists.
      if (item?.type === 'listItem' && !token.hidden) item.spread = true
      return { type: 'paragraph', children: [] }
    }
    case 'heading_open':
      return { type: 'heading', depth: DEPTHS[token.tag] ?? 6, children: [] }
    case 'blockquote_open':
      return { type: 'blockquote', children: [] }
    case 'bullet_list_open':
      return { type: 'list', ordered: false, spread: false, children: [] }
    case 'ordered_list_open':
      return { type: 'list', ordered: true, start: listStart(token), spread: false, children: [] }
    case 'list_item_open':
      return { type: 'listItem', spread: false, children: [] }
    case 'fence': {
      const [, lang, meta] = /^\s*(\S*)\s*(.*)$/s.exec(parser.utils.unescapeAll(token.info)) ?? []
      return {
        type: 'code',
        lang: lang || null,
        meta: meta || null,
        value: withoutLastBreak(token.content),
      }
    }
    case 'code_block':
      return { type: 'code', lang: null, value: withoutLastBreak(token.content) }
    case 'hr':
      return { type: 'thematicBreak' }
    case 'html_block':
      return { type: 'html', value: withUnknownTagsAsText(withoutLastBreak(token.content)) }
    case 'table_open':
      return { type: 'table', align: [], children: [] }
    case 'tr_open':
      return { type: 'tableRow', children: [] }
    case 'th_open': {
      const table = open.at(-2)
      if (table?.type === 'table') table.align?.push(alignment(token))
      return { type: 'tableCell', children: [] }
    }
    case 'td_open':
      return { type: 'tableCell', children: [] }
    case 'footnote_reference_open':
      return { type: 'footnoteDefinition', ...footnote(token), children: [] }
    default:
      throw new Error(`No node for the block "${token.type}"`)
  }
}

export const listStart = (token: Token): number => Number(token.attrGet('start') ?? 1)
const footnote = (token: Token) => ({
  identifier: labelOf(token).toLowerCase(),
  label: labelOf(token),
})

function alignment(token: Token): AlignType {
  const side = /:(left|center|right)/.exec(attribute(token, 'style') ?? '')?.[1]
  return side === 'left' || side === 'center' || side === 'right' ? side : null
}

/** "[ ]" or "[x]" at the beginning of an item. */
function readTaskBox(item: ListItem): void {
  const paragraph = item.children[0]
  const text = paragraph?.type === 'paragraph' && paragraph.children[0]
  if (!text || text.type !== 'text') return
  const box = /^\[([ \txX\n])\][ \t\n]+(?=\S|$)/.exec(text.value)
  if (!box || (box[0].length === text.value.length && paragraph.children.length === 1)) return
  item.checked = /x/i.test(box[1] ?? '')
  text.value = text.value.slice(box[0].length)
}

function addInline(block: Parents, tokens: readonly Token[]): void {
  const open = [block]
  for (const token of tokens) {
    const parent = open.at(-1) ?? block
    if (token.nesting < 0) {
      open.pop()
      continue
    }
    const node = inlineNode(token)
    const last = parent.children.at(-1)
    if (node.type === 'text' && last?.type === 'text') last.value += node.value
    else if (node.type !== 'text' || node.value) append(parent, node)
    if (token.nesting > 0 && 'children' in node) open.push(node)
  }
}

function inlineNode(token: Token): PhrasingContent {
  const title = attribute(token, 'title')
  switch (token.type) {
    case 'text':
    case 'text_special':
      return { type: 'text', value: token.content }
    case 'softbreak':
      return { type: 'text', value: '\n' }
    case 'hardbreak':
      return { type: 'break' }
    case 'code_inline':
      return { type: 'inlineCode', value: token.content }
    case 'html_inline':
      return { type: 'html', value: token.content }
    case 'em_open':
      return { type: 'emphasis', children: [] }
    case 'strong_open':
      return { type: 'strong', children: [] }
    case 's_open':
      return { type: 'delete', children: [] }
    case 'link_open':
      return { type: 'link', url: attribute(token, 'href') ?? '', title, children: [] }
    case 'image': {
      const alt = plainText(token.children ?? [])
      return { type: 'image', url: attribute(token, 'src') ?? '', title, alt }
    }
    case 'footnote_ref':
      return { type: 'footnoteReference', ...footnote(token) }
    default:
      throw new Error(`No node for "${token.type}" within a line`)
  }
}

const plainText = (tokens: readonly Token[]): string =>
  tokens
    .map(({ type, children, content }) => {
      if (type === 'softbreak' || type === 'hardbreak') return '\n'
      if (type === 'image') return plainText(children ?? [])
      return type === 'html_inline' ? '' : content
    })
    .join('')

/** Draws a part of a list as the whole list asks for it. */
export function setSpacing(tree: Root, loose: boolean): void {
  const list: List | undefined = tree.children.find((node) => node.type === 'list')
  for (const item of list?.children ?? []) item.spread = loose
}
