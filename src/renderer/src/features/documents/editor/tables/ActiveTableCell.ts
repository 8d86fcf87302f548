import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'

/**
 * Marks the cell that holds the caret, and for a table within a cell that one as well. Tab leads from
 * cell to cell, so that another key has to lead to the controls around the table.
 */
export const ActiveTableCell = Extension.create({
  name: 'activeTableCell',
  addKeyboardShortcuts() {
    return {
      'Mod-/': ({ editor }) => {
        const rail = editor.view.dom.querySelector<HTMLElement>('.markdown-doc-table-rail')
        rail?.focus()
        return rail !== null
      },
    }
  },
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        decorations({ doc, selection: { $from } }) {
          const depths = Array.from({ length: $from.depth }, (_, at) => at + 1)
          const cells = depths
            .filter((depth) => /^table(Cell|Header)$/.test($from.node(depth).type.name))
            .map((depth) =>
              Decoration.node($from.before(depth), $from.after(depth), {
                class: 'markdown-doc-active-cell',
              }),
            )
          return cells.length > 0 ? DecorationSet.create(doc, cells) : null
        },
      },
    }),
  ],
})
