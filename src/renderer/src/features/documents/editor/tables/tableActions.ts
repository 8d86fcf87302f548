import type { Editor } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Selection, type EditorState } from '@tiptap/pm/state'
import { CellSelection, moveTableColumn, moveTableRow, TableMap } from '@tiptap/pm/tables'

export type TableAxis = 'row' | 'column'

/** The table and cell that hold the selection. */
export interface ActiveTable {
  node: Node
  /** Just before the table. */
  pos: number
  /** Where its content begins: the map counts from here. */
  start: number
  map: TableMap
  row: number
  column: number
  /** No cell spans others. */
  rectangular: boolean
}

const isCell = (node: Node) => /^table(Cell|Header)$/.test(node.type.name)

export function activeTable({ selection }: EditorState): ActiveTable | undefined {
  const cells = selection instanceof CellSelection ? selection : undefined
  const place = cells ? cells.$anchorCell : selection.$from
  let cell = cells?.$anchorCell.pos
  for (let depth = place.depth; depth > 0; depth -= 1) {
    const node = place.node(depth)
    if (cell === undefined && isCell(node)) cell = place.before(depth)
    if (node.type.name !== 'table') continue
    if (cell === undefined) return undefined
    const start = place.start(depth)
    const map = TableMap.get(node)
    const { top: row, left: column } = map.findCell(cell - start)
    return { node, pos: start - 1, start, map, row, column, rectangular: isRectangular(node) }
  }
  return undefined
}

const isRectangular = (table: Node): boolean =>
  table.children.every((row) =>
    row.children.every(({ attrs }) => attrs.colspan === 1 && attrs.rowspan === 1),
  )

export const cellPosition = ({ start, map }: ActiveTable, row: number, column: number): number =>
  start + (map.map[row * map.width + column] ?? 0)

export function selectTableAxis(editor: Editor, axis: TableAxis): boolean {
  const table = activeTable(editor.state)
  if (!table) return false
  const { map, row, column } = table
  const [from, to] =
    axis === 'row'
      ? [cellPosition(table, row, 0), cellPosition(table, row, map.width - 1)]
      : [cellPosition(table, 0, column), cellPosition(table, map.height - 1, column)]
  const selection = CellSelection.create(editor.state.doc, from, to)
  editor.view.dispatch(editor.state.tr.setSelection(selection))
  return true
}

/** Moves the active row or column by one place; without `dispatch` it only says whether that is possible. */
export function moveTableAxis(
  editor: Editor,
  axis: TableAxis,
  direction: -1 | 1,
  dispatch = true,
): boolean {
  const table = activeTable(editor.state)
  if (!table?.rectangular) return false
  const { map, row, column } = table
  const [from, length] = axis === 'row' ? [row, map.height] : [column, map.width]
  const to = from + direction
  if (to < 0 || to >= length) return false
  const move = axis === 'row' ? moveTableRow : moveTableColumn
  return move({ from, to })(editor.state, dispatch ? editor.view.dispatch : undefined)
}

/** Inserts a copy of the active row or column behind it, with all that its cells hold. */
export function duplicateTableAxis(editor: Editor, axis: TableAxis): boolean {
  const table = activeTable(editor.state)
  if (!table?.rectangular) return false
  const { node, pos, row, column } = table
  const withCopy = (nodes: readonly Node[], at: number) =>
    nodes.flatMap((each, index) => (index === at ? [each, each] : [each]))
  const rows =
    axis === 'row'
      ? withCopy(node.children, row)
      : node.children.map((each) => each.type.create(each.attrs, withCopy(each.children, column)))
  const copy = node.type.create(node.attrs, rows)
  const change = editor.state.tr.replaceWith(pos, pos + node.nodeSize, copy)
  const [copiedRow, copiedColumn] = axis === 'row' ? [row + 1, column] : [row, column + 1]
  const cell = cellPosition({ ...table, map: TableMap.get(copy) }, copiedRow, copiedColumn)
  change.setSelection(Selection.near(change.doc.resolve(cell + 1))).scrollIntoView()
  editor.view.dispatch(change)
  return true
}

/** At the bottom or at the right, wherever the caret is. */
export function appendTableAxis(editor: Editor, axis: TableAxis): void {
  const table = activeTable(editor.state)
  if (!table) return
  const { map } = table
  const cell =
    axis === 'row' ? cellPosition(table, map.height - 1, 0) : cellPosition(table, 0, map.width - 1)
  const caret = Selection.near(editor.state.doc.resolve(cell + 1))
  editor.view.dispatch(editor.state.tr.setSelection(caret))
  const chain = editor.chain().focus()
  if (axis === 'row') chain.addRowAfter().run()
  else chain.addColumnAfter().run()
}
