import type { Node } from '@tiptap/pm/model'
import { isUnwritten, withPlainBlanks } from './plainBlanks'
import { withWrittenBox } from './taskBoxes'

type Meaning = string | readonly Meaning[] | { readonly [name: string]: unknown }

/**
 * What blocks say to a reader, as a text to compare. Empty paragraphs and blanks at the ends of one do not
 * count: Markdown cannot hold them.
 */
export const meaningOf = (nodes: readonly Node[]): string =>
  JSON.stringify(nodes.filter((node) => !isUnwritten(node)).map(meaningOfNode))

function meaningOfNode(node: Node): Meaning {
  if (node.type.name === 'taskItem') return meaningOfNode(withWrittenBox(node))
  if (node.isTextblock && !node.type.spec.code) {
    return [node.type.name, attributesOf(node), ...words(node)]
  }
  if (node.isTextblock) return [node.type.name, attributesOf(node), node.textContent]
  const isCell = /^table(Cell|Header)$/.test(node.type.name)
  const children = node.children.filter((child) => isCell || !isUnwritten(child))
  // Where not all items are tasks, the editor shows their boxes as text.
  const name = node.type.name === 'taskList' ? 'bulletList' : node.type.name
  return [name, attributesOf(node), ...children.map(meaningOfNode)]
}

function attributesOf({ type, attrs }: Node): Meaning {
  const { html, source, src, start, level, checked, colspan, rowspan, colwidth } = attrs
  // Markdown aligns whole columns, as their heads say; the cells of a new row do not know it yet.
  const align = type.name === 'tableCell' ? undefined : attrs.align
  const language = attrs.language || null
  return { html, source, src, start, level, language, checked, align, colspan, rowspan, colwidth }
}

interface Word {
  text?: string
  node?: Meaning
  marks: string[]
}

function words(block: Node): Meaning[] {
  const all = withPlainBlanks(block.children).map((child): Word => {
    const marks = child.marks.map(({ type, attrs }) => type.name + (attrs.href ?? ''))
    if (!child.isText) return { node: [child.type.name, attributesOf(child)], marks }
    const isCode = child.marks.some(({ type }) => type.name === 'code')
    const text = child.text ?? ''
    return { text: isCode ? text : text.replace(/\s+/g, ' '), marks }
  })
  trimStart(all)
  all.reverse()
  trimStart(all, true)
  return all.reverse().map((word) => ({ ...word }))
}

/** Removes blanks and breaks at one end of a line. */
function trimStart(all: Word[], isReversed = false): void {
  for (let word = all[0]; word; word = all[0]) {
    if (word.text !== undefined) {
      word.text = isReversed ? word.text.trimEnd() : word.text.trimStart()
      if (word.text) return
    } else if (!JSON.stringify(word.node).startsWith('["hardBreak"')) {
      return
    }
    all.shift()
  }
}
