import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
import { TableMap } from '@tiptap/pm/tables'
import { activeTable, cellPosition } from './tableActions'

/** Markdown aligns whole columns: the cells of a new row stand like those above them. */
export const AlignNewCells = Extension.create({
  name: 'alignNewCells',
  addProseMirrorPlugins: () => [
    new Plugin({
      appendTransaction(transactions, before, after) {
        if (!transactions.some(({ docChanged }) => docChanged)) return null
        const table = activeTable(after)
        // A pasted one may stand where the document had ended before.
        const wasInside = table && table.pos < before.doc.content.size
        const old = wasInside && before.doc.nodeAt(table.pos)
        if (!old || !table.rectangular || old.type !== table.node.type) return null
        if (table.map.height <= TableMap.get(old).height) return null
        const change = after.tr
        const heads = table.node.firstChild?.children ?? []
        table.node.forEach((row, _, rowAt) =>
          row.forEach((cell, __, column) => {
            const align = heads[column]?.attrs.align
            if (!align || cell.attrs.align || cell.textContent) return
            change.setNodeAttribute(cellPosition(table, rowAt, column), 'align', align)
          }),
        )
        return change.docChanged ? change : null
      },
    }),
  ],
})
