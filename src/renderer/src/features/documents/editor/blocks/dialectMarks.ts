import { Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Plugin, PluginKey, type Transaction } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'

/** Wiki links, citations and formulas are plain text to the editor. */
const MARKS = [
  { pattern: /\[\[[^\]\n]+\]\]/g, className: 'markdown-doc-wiki-link' },
  { pattern: /\[cite:[A-Za-z0-9,]+\]/g, className: 'markdown-doc-citation' },
  {
    pattern: /\$\$[^$]+\$\$|\$[^\s$](?:[^$\n]*[^\s$])?\$(?!\d)/g,
    className: 'markdown-doc-formula',
  },
]

const key = new PluginKey<DecorationSet>('dialectMarks')

/** Colours them, so that people see what they are. */
export const DialectMarks = Extension.create({
  name: 'dialectMarks',
  addProseMirrorPlugins: () => [
    new Plugin<DecorationSet>({
      key,
      state: {
        init: (_, { doc }) => DecorationSet.create(doc, marksIn(doc, 0, doc.content.size)),
        apply: update,
      },
      props: { decorations: (state) => key.getState(state) },
    }),
  ],
})

function marksIn(doc: Node, from: number, to: number): Decoration[] {
  const found: Decoration[] = []
  doc.nodesBetween(from, to, (node, position) => {
    if (!node.isTextblock || node.type.spec.code) return
    const text = node.textBetween(0, node.content.size, '\n', '\n')
    if (!/[[$]/.test(text)) return
    for (const { pattern, className } of MARKS) {
      for (const match of text.matchAll(pattern)) {
        const start = position + 1 + match.index
        found.push(Decoration.inline(start, start + match[0].length, { class: className }))
      }
    }
  })
  return found
}

/** Only the blocks that changed are read again. */
function update(change: Transaction, marks: DecorationSet): DecorationSet {
  if (!change.docChanged) return marks
  const { doc, mapping } = change
  let next = marks.map(mapping, doc)
  mapping.maps.forEach((map, at) => {
    map.forEach((_, __, start, end) => {
      const later = mapping.slice(at + 1)
      const first = doc.resolve(later.map(start, -1))
      const last = doc.resolve(later.map(end, 1))
      const from = first.depth > 0 ? first.before(1) : first.pos
      const to = last.depth > 0 ? last.after(1) : last.pos
      next = next.remove(next.find(from, to)).add(doc, marksIn(doc, from, to))
    })
  })
  return next
}
