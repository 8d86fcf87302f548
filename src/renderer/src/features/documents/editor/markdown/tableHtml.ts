import type { Node } from '@tiptap/pm/model'
import { renderColumnWidths } from '../tables/columnWidths'
import { parseMarkdown } from './parseMarkdown'

/** Whether Markdown can hold a table: one row of heads, and one paragraph of text in each cell. */
export const isMarkdownTable = (table: Node): boolean =>
  !table.attrs.isHtml &&
  table.childCount > 0 &&
  table.children.every((row, at) =>
    row.children.every((cell) => {
      const { colspan, rowspan } = cell.attrs
      return (
        cell.type.name === (at === 0 ? 'tableHeader' : 'tableCell') &&
        colspan === 1 &&
        rowspan === 1 &&
        !renderColumnWidths(cell.attrs).colwidth &&
        cell.childCount === 1 &&
        cell.firstChild?.type.name === 'paragraph' &&
        !cell.textContent.includes('\n')
      )
    }),
  )

const ENTITIES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  // An empty line would end the block in Markdown.
  '\n': '&#10;',
}
const escaped = (text: string) => text.replace(/[&<>"\n]/g, (sign) => ENTITIES[sign] ?? sign)

function element(tag: string, attributes: Record<string, unknown>, content: string): string {
  const written = Object.entries(attributes)
    .filter(([, value]) => value !== undefined && value !== null && value !== '')
    .map(([name, value]) => ` ${name}="${escaped(String(value))}"`)
  return `<${tag}${written.join('')}>${content}</${tag}>`
}

const MARK_TAGS: Record<string, string> = {
  bold: 'strong',
  italic: 'em',
  underline: 'u',
  strike: 's',
  code: 'code',
}
const BLOCK_TAGS: Record<string, string> = {
  paragraph: 'p',
  blockquote: 'blockquote',
  bulletList: 'ul',
  taskList: 'ul',
  listItem: 'li',
}

/** A table that Markdown cannot hold. Each row and cell has a line of its own, so that a comparison stays short. */
export function tableHtml(node: Node): string {
  const { attrs } = node
  const inner = () => node.children.map(tableHtml).join('')
  const lines = () => `\n${node.children.map((child) => `${tableHtml(child)}\n`).join('')}`
  switch (node.type.name) {
    case 'text':
      return marked(node, escaped(node.text ?? ''))
    case 'htmlBlock':
      return String(attrs.html)
    case 'sourceBlock':
      return String(attrs.source)
    case 'sourceInline': {
      const source = imageWithin(String(attrs.source)) ?? String(attrs.source)
      return /^<img\s/i.test(source) ? marked(node, source) : source
    }
    case 'hardBreak':
      return '<br>'
    case 'horizontalRule':
      return '<hr>'
    case 'image':
      return imageHtml(attrs)
    case 'codeBlock':
      return element('pre', {}, element('code', {}, escaped(node.textContent)))
    case 'heading':
      return element(`h${attrs.level}`, {}, inner())
    case 'orderedList':
      return element('ol', { start: attrs.start === 1 ? undefined : attrs.start }, inner())
    case 'taskItem':
      return element('li', {}, `${attrs.checked ? '[x]' : '[ ]'} ${inner()}`)
    case 'table':
      return element('table', {}, lines())
    case 'tableRow':
      return element('tr', {}, lines())
    case 'tableHeader':
    case 'tableCell':
      return cellHtml(node)
    default: {
      const tag = BLOCK_TAGS[node.type.name]
      if (!tag) throw new Error(`No HTML for "${node.type.name}"`)
      return element(tag, {}, inner())
    }
  }
}

const marked = ({ marks }: Node, content: string): string =>
  marks.reduceRight((html, { type, attrs }) => {
    if (type.name === 'link') return element('a', { href: attrs.href, title: attrs.title }, html)
    const tag = MARK_TAGS[type.name]
    return tag ? element(tag, {}, html) : html
  }, content)

const imageHtml = ({ src, alt, title }: Node['attrs']) =>
  `<img src="${escaped(src ?? '')}" alt="${escaped(alt ?? '')}"${title ? ` title="${escaped(title)}"` : ''}>`

/** An image among words, which the editor keeps as it is written. In HTML that would be mere text. */
function imageWithin(source: string): string | undefined {
  const [paragraph] = source.startsWith('![') ? parseMarkdown(source).blocks : []
  const image = paragraph?.type === 'paragraph' && paragraph.children[0]
  if (!image || image.type !== 'image') return undefined
  return imageHtml({ ...image, src: image.url })
}

function cellHtml(cell: Node): string {
  const { align, colspan, rowspan } = cell.attrs
  const first = cell.firstChild
  const isPlain = cell.childCount === 1 && first?.type.name === 'paragraph'
  const attributes = {
    align,
    colspan: colspan > 1 ? colspan : undefined,
    rowspan: rowspan > 1 ? rowspan : undefined,
    ...renderColumnWidths(cell.attrs),
  }
  const content = (isPlain ? first : cell).children.map(tableHtml).join('')
  return element(cell.type.name === 'tableHeader' ? 'th' : 'td', attributes, content)
}
