import type { Mark, Node, Schema } from '@tiptap/pm/model'
import { EditorState } from '@tiptap/pm/state'
import { fixTables } from '@tiptap/pm/tables'
import { type DefaultTreeAdapterTypes, parseFragment } from 'parse5'
import { isMarkdownTable } from './tableHtml'

type Parsed = DefaultTreeAdapterTypes.ChildNode
type Element = DefaultTreeAdapterTypes.Element

const isElement = (node: Parsed): node is Element => 'tagName' in node
const isText = (node: Parsed): node is DefaultTreeAdapterTypes.TextNode => node.nodeName === '#text'
const isBlank = (node: Parsed) => isText(node) && !node.value.trim()
const attributeOf = (element: Element, name: string) =>
  element.attrs.find((attribute) => attribute.name === name)?.value

/** The editor has no node for something within the table. */
class NotEditable extends Error {}

/** A table written as HTML, when the editor knows all that stands in it. */
export function readHtmlTable(html: string, schema: Schema): Node | undefined {
  if (!/^\s*<table[\s>][^]*<\/table>\s*$/i.test(html)) return undefined
  const parsed = parseFragment(html, { sourceCodeLocationInfo: true })
  const [table, ...others] = parsed.childNodes.filter((node) => !isBlank(node))
  if (!table || !isElement(table) || others.length > 0) return undefined
  try {
    const node = mended(tableNode(table, { html, schema }))
    // With widths or merged cells it may be the editor's own, and is Markdown again without them.
    return node.type.create({ isHtml: isMarkdownTable(node) }, node.content)
  } catch (error) {
    if (error instanceof NotEditable || error instanceof RangeError) return undefined
    throw error
  }
}

/** The editor adds missing cells and widths to a table: done here, it is no change of the person's. */
function mended(table: Node): Node {
  const doc = table.type.schema.node('doc', null, table)
  return fixTables(EditorState.create({ doc }))?.doc.firstChild ?? table
}

interface Context {
  html: string
  schema: Schema
}

function tableNode(table: Element, context: Context): Node {
  const rows = elementsIn(table).flatMap((part) => {
    if (part.tagName === 'colgroup') return []
    if (!/^(thead|tbody|tfoot)$/.test(part.tagName)) throw new NotEditable()
    return elementsIn(part)
  })
  const { schema } = context
  return schema.node(
    'table',
    null,
    rows.map((row) => {
      const cells = elementsIn(row).map((cell) => cellNode(cell, context))
      return schema.node('tableRow', null, cells)
    }),
  )
}

/** Comments and blanks between the parts of a table mean nothing. */
function elementsIn(parent: Element): Element[] {
  return parent.childNodes.filter(isElement)
}

function cellNode(cell: Element, context: Context): Node {
  const { schema } = context
  const span = (name: string) => Math.max(1, Number(attributeOf(cell, name)) || 1)
  const colspan = span('colspan')
  const widths = attributeOf(cell, 'colwidth')?.split(',').map(Number)
  const areWidths = widths?.length === colspan && widths.every((width) => width >= 0)
  const align =
    /text-align:\s*(left|center|right)/.exec(attributeOf(cell, 'style') ?? '')?.[1] ??
    /^(left|center|right)$/i.exec(attributeOf(cell, 'align') ?? '')?.[1]?.toLowerCase() ??
    null
  const attributes = {
    colspan,
    rowspan: span('rowspan'),
    colwidth: areWidths ? widths : null,
    align,
  }
  const blocks = blockNodes(cell.childNodes, context)
  const content = blocks.length > 0 ? blocks : schema.node('paragraph')
  return schema.node(cell.tagName === 'th' ? 'tableHeader' : 'tableCell', attributes, content)
}

/** The editor knows no width of an image. */
const hasOwnLook = (image: Element) =>
  image.attrs.some(({ name }) => !['src', 'alt', 'title'].includes(name))

/** Words that stand between blocks get a paragraph. */
function blockNodes(nodes: readonly Parsed[], context: Context): Node[] {
  const blocks: Node[] = []
  let words: Parsed[] = []
  const endParagraph = () => {
    const inline = trimmed(inlineNodes(words, context, []), context.schema)
    if (inline.length > 0) blocks.push(context.schema.node('paragraph', null, inline))
    words = []
  }
  const hasWords = nodes.some((node) => isText(node) && !isBlank(node))
  for (const node of nodes) {
    const isWord = !isElement(node) || (node.tagName === 'img' && (hasWords || hasOwnLook(node)))
    const block = isWord ? undefined : blockNode(node, context)
    if (!block) {
      words.push(node)
      continue
    }
    endParagraph()
    blocks.push(block)
  }
  endParagraph()
  return blocks
}

function blockNode(element: Element, context: Context): Node | undefined {
  const { html, schema } = context
  const blocks = () => blockNodes(element.childNodes, context)
  const inline = () => trimmed(inlineNodes(element.childNodes, context, []), schema)
  switch (element.tagName) {
    case 'p':
      return schema.node('paragraph', null, inline())
    case 'h1':
    case 'h2':
    case 'h3':
    case 'h4':
    case 'h5':
    case 'h6':
      return schema.node('heading', { level: Number(element.tagName.charAt(1)) }, inline())
    case 'blockquote':
      return schema.node('blockquote', null, blocks())
    case 'hr':
      return schema.node('horizontalRule')
    case 'table':
      return tableNode(element, context)
    case 'pre': {
      const code = plainText(element)
      return schema.node('codeBlock', null, code ? schema.text(code) : undefined)
    }
    case 'img': {
      const [src, alt, title] = ['src', 'alt', 'title'].map((name) => attributeOf(element, name))
      return schema.node('image', { src: src ?? '', alt: alt || null, title: title ?? null })
    }
    case 'ul':
    case 'ol': {
      const items = elementsIn(element).map((item) => {
        if (item.tagName !== 'li') throw new NotEditable()
        const content = blockNodes(item.childNodes, context)
        if (content[0]?.type.name !== 'paragraph') content.unshift(schema.node('paragraph'))
        return schema.node('listItem', null, content)
      })
      if (element.tagName === 'ul') return schema.node('bulletList', null, items)
      return schema.node(
        'orderedList',
        { start: Number(attributeOf(element, 'start') ?? 1) },
        items,
      )
    }
    case 'div': {
      // The author's own, letter for letter.
      const place = element.sourceCodeLocation
      if (!place) throw new NotEditable()
      return schema.node('htmlBlock', { html: html.slice(place.startOffset, place.endOffset) })
    }
    default:
      return undefined
  }
}

const MARKS: Record<string, string> = {
  strong: 'bold',
  b: 'bold',
  em: 'italic',
  i: 'italic',
  u: 'underline',
  s: 'strike',
  del: 'strike',
  code: 'code',
}

/** The editor shows their tags as they are written, as it does in Markdown. */
const OWN_TAGS = /^(a|abbr|big|cite|font|img|ins|kbd|mark|q|samp|small|span|su[bp]|tt|u|var)$/

function inlineNodes(nodes: readonly Parsed[], context: Context, marks: readonly Mark[]): Node[] {
  const { schema } = context
  return nodes.flatMap((node): Node[] => {
    if (isText(node)) {
      const text = node.value.replace(/\s+/g, ' ')
      return text ? [schema.text(text, marks)] : []
    }
    if (!isElement(node)) return []
    if (node.tagName === 'br') return [schema.node('hardBreak', null, undefined, marks)]
    const inner = (more: readonly Mark[]) => inlineNodes(node.childNodes, context, more)
    const href = attributeOf(node, 'href')
    if (node.tagName === 'a' && href !== undefined) {
      const title = attributeOf(node, 'title') ?? null
      return inner(schema.mark('link', { href, title }).addToSet(marks))
    }
    // Documents know no underlined words.
    const formatting = schema.marks[MARKS[node.tagName] ?? '']
    if (formatting) return inner(formatting.create().addToSet(marks))
    const place = node.sourceCodeLocation
    if (!place || !OWN_TAGS.test(node.tagName)) throw new NotEditable()
    const written = (start: number, end: number) => {
      const source = context.html.slice(start, end)
      return source ? [schema.node('sourceInline', { source }, undefined, marks)] : []
    }
    return [
      ...written(place.startOffset, place.startTag?.endOffset ?? place.endOffset),
      ...inner(marks),
      ...written(place.endTag?.startOffset ?? place.endOffset, place.endOffset),
    ]
  })
}

/** Blanks at the ends of a paragraph are not drawn. */
function trimmed(nodes: Node[], schema: Schema): Node[] {
  const cutText = (at: number, blanks: RegExp) => {
    const node = nodes.at(at)
    if (!node?.isText) return
    const text = (node.text ?? '').replace(blanks, '')
    nodes.splice(at, 1, ...(text ? [schema.text(text, node.marks)] : []))
  }
  cutText(0, /^ /)
  cutText(-1, / $/)
  return nodes
}

const plainText = (node: Parsed): string => {
  if (isText(node)) return node.value
  return isElement(node) ? node.childNodes.map(plainText).join('') : ''
}
