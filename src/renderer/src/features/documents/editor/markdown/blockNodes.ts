import type { Mark, Node, Schema } from '@tiptap/pm/model'
import type { List, Nodes, Parents, PhrasingContent, Table } from 'mdast'
import { toMarkdown } from 'mdast-util-to-markdown'
import { readHtmlTable } from './htmlTables'
import { type Definitions, endOf, indentedStart, labelOf, startOf } from './parseMarkdown'
import { canHaveBox, withWrittenBox } from './taskBoxes'

/** What a text and its definitions tell whoever reads one of its blocks. */
export interface ReadingContext {
  text: string
  schema: Schema
  definitions: Definitions
  /** Line ends within quotes are drawn as breaks. */
  isQuoted: boolean
  /** A cell has one line only, and a tag for each further one. */
  isInCell?: boolean
}

/** The editor's node of a block; what the editor has no node for keeps its source. */
export function blockNode(block: Nodes, context: ReadingContext): Node {
  const source = context.text.slice(indentedStart(context.text, block), endOf(block))
  try {
    const node = editableNode(block, context) ?? sourceNode(source, context.schema)
    node.check()
    return node
  } catch (error) {
    if (error instanceof RangeError) return sourceNode(source, context.schema)
    throw error
  }
}

const WHOLE_ELEMENT = /^\s*<([a-z][\w-]*)[\s>][^]*<\/\1\s*>\s*$/i

/** An element of the author's is shown as such; a lone tag, a comment or a definition as its text. */
const sourceNode = (source: string, schema: Schema): Node =>
  WHOLE_ELEMENT.test(source)
    ? schema.node('htmlBlock', { html: source })
    : schema.node('sourceBlock', { source })

/** Undefined for what the editor cannot edit. */
function editableNode(block: Nodes, context: ReadingContext): Node | undefined {
  const { schema } = context
  switch (block.type) {
    case 'paragraph': {
      const [only, ...others] = block.children
      if (only?.type === 'image' && others.length === 0) {
        const { url, alt, title } = only
        return schema.node('image', { src: url, alt: alt || null, title: title ?? null })
      }
      return schema.node('paragraph', null, inlineNodes(block.children, context))
    }
    case 'heading':
      return schema.node('heading', { level: block.depth }, inlineNodes(block.children, context))
    case 'thematicBreak':
      return schema.node('horizontalRule')
    case 'code': {
      const code = block.value.replace(/\r\n?/g, '\n')
      return schema.node(
        'codeBlock',
        { language: block.lang ?? null },
        code ? schema.text(code) : undefined,
      )
    }
    case 'blockquote': {
      const blocks = innerBlocks(block, { ...context, isQuoted: true })
      return schema.node('blockquote', null, blocks.length > 0 ? blocks : schema.node('paragraph'))
    }
    case 'html':
      return readHtmlTable(block.value, schema)
    case 'list':
      return listNode(block, context)
    case 'table':
      return tableNode(block, context)
    default:
      return undefined
  }
}

/** Throws for a block that cannot stand within another: the outer one then keeps its source. */
const innerBlocks = (parent: Parents, context: ReadingContext): Node[] =>
  parent.children.map((child: Nodes) => {
    const node = editableNode(child, context)
    if (node) return node
    if (child.type !== 'html') throw new RangeError(`No node for "${child.type}" within a block`)
    return sourceNode(child.value.replace(/\r\n/g, '\n'), context.schema)
  })

function listNode(list: List, context: ReadingContext): Node {
  const { schema } = context
  const items = list.children.map((item) => {
    const blocks = innerBlocks(item, context)
    if (blocks[0]?.type.name !== 'paragraph') blocks.unshift(schema.node('paragraph'))
    return typeof item.checked === 'boolean'
      ? schema.node('taskItem', { checked: item.checked }, blocks)
      : schema.node('listItem', null, blocks)
  })
  const isTask = ({ type }: Node) => type.name === 'taskItem'
  const mayBeTask = (item: Node) => isTask(item) || !canHaveBox(item)
  if (!list.ordered && items.some(isTask) && items.every(mayBeTask)) {
    const tasks = items.map(({ attrs, content }) => schema.node('taskItem', attrs, content))
    return schema.node('taskList', null, tasks)
  }
  // In a list that is not all tasks, the box of one is text to the editor.
  const plain = items.map(withWrittenBox)
  if (!list.ordered) return schema.node('bulletList', null, plain)
  return schema.node('orderedList', { start: list.start ?? 1 }, plain)
}

function tableNode(table: Table, context: ReadingContext): Node {
  const { schema } = context
  const columns = table.children[0]?.children ?? []
  const rows = table.children.map((row, at) =>
    schema.node(
      'tableRow',
      null,
      columns.map((_, column) =>
        schema.node(
          at === 0 ? 'tableHeader' : 'tableCell',
          { align: table.align?.[column] ?? null },
          schema.node(
            'paragraph',
            null,
            inlineNodes(row.children[column]?.children ?? [], { ...context, isInCell: true }),
          ),
        ),
      ),
    ),
  )
  return schema.node('table', null, rows)
}

const MARKS: Partial<Record<Nodes['type'], string>> = {
  strong: 'bold',
  emphasis: 'italic',
  delete: 'strike',
}

function inlineNodes(
  children: readonly PhrasingContent[],
  context: ReadingContext,
  marks: readonly Mark[] = [],
): Node[] {
  const { schema, text, definitions } = context
  const underlined = underlinedPart(children, schema)
  if (underlined) {
    const [start, end] = underlined
    return [
      ...inlineNodes(children.slice(0, start), context, marks),
      ...inlineNodes(
        children.slice(start + 1, end),
        context,
        schema.mark('underline').addToSet(marks),
      ),
      ...inlineNodes(children.slice(end + 1), context, marks),
    ]
  }
  const nested = (inner: readonly PhrasingContent[], name: string, attributes?: object) =>
    inlineNodes(inner, context, schema.mark(name, { ...attributes }).addToSet(marks))
  return children.flatMap((child): Node[] => {
    switch (child.type) {
      case 'text':
        return textNodes(child.value, context, marks)
      case 'break':
        return [schema.node('hardBreak', null, undefined, marks)]
      case 'html':
        if (!context.isInCell || !/^<br\s*\/?>$/i.test(child.value)) break
        return [schema.node('hardBreak', null, undefined, marks)]
      case 'inlineCode': {
        // Markdown means a blank by the end of a line. The editor would take it for a break, and cut the code in two.
        const code = child.value.replace(/\r?\n/g, ' ')
        return [schema.text(code || ' ', schema.mark('code').addToSet(marks))]
      }
      case 'strong':
      case 'emphasis':
      case 'delete':
        return nested(child.children, MARKS[child.type] ?? '')
      case 'link':
        if (child.children.length === 0) break
        return nested(child.children, 'link', { href: child.url, title: child.title ?? null })
      case 'linkReference': {
        const link = definitions.get(labelOf(child))?.node
        if (child.children.length === 0 || link?.type !== 'definition') break
        return nested(child.children, 'link', { href: link.url, title: link.title ?? null })
      }
      case 'imageReference': {
        const image = definitions.get(labelOf(child))?.node
        if (!context.isInCell || image?.type !== 'definition') break
        // Its table may become HTML, which knows no definitions.
        const { url, title } = image
        const source = toMarkdown({ type: 'image', url, title, alt: child.alt }).trimEnd()
        return [schema.node('sourceInline', { source }, undefined, marks)]
      }
    }
    const source = text.slice(startOf(child), endOf(child))
    return [schema.node('sourceInline', { source }, undefined, marks)]
  })
}

/** Where the first tags of underlined words stand, if the editor can show them. */
function underlinedPart(
  children: readonly PhrasingContent[],
  schema: Schema,
): [start: number, end: number] | undefined {
  if (!schema.marks['underline']) return undefined
  const placeOf = (tag: RegExp, from: number) =>
    children.findIndex((child, at) => at >= from && child.type === 'html' && tag.test(child.value))
  const start = placeOf(/^<u>$/i, 0)
  const end = placeOf(/^<\/u>$/i, start + 1)
  return start >= 0 && end >= 0 ? [start, end] : undefined
}

/** Without the blanks around their ends. */
function linesOf(text: string): string[] {
  const lines = text.split(/\r?\n/)
  return lines.map((line, at) => {
    const start = at > 0 ? line.replace(/^[ \t]+/, '') : line
    return at < lines.length - 1 ? withoutBlanksAtEnd(start) : start
  })
}

/** A pattern for it would look at each blank of a long gap again and again. */
function withoutBlanksAtEnd(line: string): string {
  let end = line.length
  while (end > 0 && /[ \t]/.test(line.charAt(end - 1))) end -= 1
  return line.slice(0, end)
}

function textNodes(
  value: string,
  { schema, isQuoted }: ReadingContext,
  marks: readonly Mark[],
): Node[] {
  const lines = linesOf(value)
  if (!isQuoted) return value ? [schema.text(lines.join(' '), marks)] : []
  return lines.flatMap((line, at) => [
    ...(at > 0 ? [schema.node('hardBreak', null, undefined, marks)] : []),
    ...(line ? [schema.text(line, marks)] : []),
  ])
}
