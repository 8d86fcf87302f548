import { Extension, InputRule } from '@tiptap/core'
import { TextSelection } from '@tiptap/pm/state'
import { withoutWrittenBox } from './markdown/taskBoxes'

const BOX = /^\[[ xX]\] $/

/** A list becomes one of tasks as soon as the last of its items gets a box. */
export const TypedTasks = Extension.create({
  name: 'typedTasks',
  addInputRules: () => [
    new InputRule({
      find: BOX,
      handler({ state: { doc, schema, tr }, range: { from, to } }) {
        const caret = doc.resolve(from)
        const list = caret.depth > 2 ? caret.node(-2) : null
        const { taskList } = schema.nodes
        if (list?.type.name !== 'bulletList' || caret.index(-1) > 0 || !taskList) return null
        const tasks = list.children.flatMap((item) => withoutWrittenBox(item) ?? [])
        if (tasks.length < list.childCount) return null
        tr.replaceWith(caret.before(-2), caret.after(-2), taskList.create(null, tasks))
        const boxesBefore = caret.index(-2) * (to - from)
        tr.setSelection(TextSelection.create(tr.doc, from - boxesBefore))
      },
    }),
  ],
})
