import { Fragment, type Node } from '@tiptap/pm/model'

/** A task as an item of another list, where its box is text. */
export function withWrittenBox(item: Node): Node {
  const { schema, name } = item.type
  const [first, ...others] = item.children
  if (name !== 'taskItem' || !first) return item
  const box = schema.text(item.attrs.checked ? '[x] ' : '[ ] ')
  const line = first.copy(Fragment.fromArray([box, ...first.children]))
  return schema.node('listItem', null, [line, ...others])
}

/** The task that an item with a written box is; null for one without. */
export function withoutWrittenBox(item: Node): Node | null {
  const { taskItem } = item.type.schema.nodes
  const [first, ...others] = item.children
  const box = /^\[([ xX])\] /.exec(first?.textContent ?? '')
  if (!taskItem || !first?.firstChild?.isText || !box) return null
  const line = first.copy(first.content.cut(box[0].length))
  return taskItem.create({ checked: box[1] !== ' ' }, [line, ...others])
}
