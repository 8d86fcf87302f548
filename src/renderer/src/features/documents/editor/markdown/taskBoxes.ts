import { Fragment, type Node } from '@tiptap/pm/model'
import { isUnwritten } from './plainBlanks'

/** On a line without words, Markdown has no box. */
export const canHaveBox = ({ firstChild }: Node): boolean =>
  firstChild !== null && !isUnwritten(firstChild)

/** A task as an item of another list, where its box is text. */
export function withWrittenBox(item: Node): Node {
  const { schema, name } = item.type
  const [first, ...others] = item.children
  if (name !== 'taskItem' || !first) return item
  const box = schema.text(item.attrs.checked ? '[x] ' : '[ ] ')
  const line = canHaveBox(item) ? first.copy(Fragment.from(box).append(first.content)) : first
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
