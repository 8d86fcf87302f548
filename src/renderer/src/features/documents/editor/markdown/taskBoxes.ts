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
