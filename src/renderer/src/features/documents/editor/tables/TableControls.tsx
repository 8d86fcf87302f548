import type { Editor } from '@tiptap/core'
import type { EditorState } from '@tiptap/pm/state'
import { CellSelection } from '@tiptap/pm/tables'
import { Ellipsis, EllipsisVertical, Plus } from 'lucide-react'
import { type CSSProperties, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { isMac } from '@renderer/kit/lib/isMac'
import { TableMenu } from './TableMenu'
import { appendTableAxis, selectTableAxis, type TableAxis } from './tableActions'
import { useTableLayout } from './useTableLayout'

/** The rails around the table that holds the caret, and their menus. */
export function TableControls({ editor }: { editor: Editor }) {
  const layout = useTableLayout(editor)
  const [menu, setMenu] = useState<TableAxis | null>(null)
  const anchor = useRef<HTMLButtonElement>(null)
  const beforeMenu = useRef<EditorState>(null)
  if (!layout && menu) setMenu(null)
  if (!layout) return null

  const hasCells = () => editor.state.selection instanceof CellSelection

  function toggle(axis: TableAxis, rail: HTMLButtonElement) {
    anchor.current = rail
    if (!hasCells()) beforeMenu.current = editor.state
    if (menu === axis) {
      setMenu(null)
      rail.focus()
    } else if (selectTableAxis(editor, axis)) setMenu(axis)
  }

  /** The next letter must not take the place of the row or column that was selected for the menu. */
  function returnToText() {
    const { doc, selection } = beforeMenu.current ?? editor.state
    if (hasCells() && doc === editor.state.doc) {
      editor.view.dispatch(editor.state.tr.setSelection(selection))
    }
    // At once: the command of the library waits for a frame, and a letter typed before it would be lost.
    editor.view.focus()
  }

  const rail = (axis: TableAxis, style: CSSProperties) => {
    const label = axis === 'row' ? 'Row options' : 'Column options'
    return (
      <button
        type="button"
        className="markdown-doc-table-rail"
        style={style}
        aria-label={label}
        title={`${label} (${isMac() ? '⌘' : 'Ctrl+'}/)`}
        aria-haspopup="menu"
        aria-expanded={menu === axis}
        onClick={({ currentTarget }) => toggle(axis, currentTarget)}
      >
        {axis === 'row' ? <EllipsisVertical /> : <Ellipsis />}
      </button>
    )
  }
  const append = (axis: TableAxis, style: CSSProperties) => {
    const label = axis === 'row' ? 'Add row' : 'Add column'
    return (
      <button
        type="button"
        className="markdown-doc-table-append"
        style={style}
        aria-label={label}
        title={label}
        onClick={() => appendTableAxis(editor, axis)}
      >
        <Plus />
      </button>
    )
  }

  const { host, left, top, width, height, columnLeft, columnWidth, rowTop, rowHeight } = layout
  return (
    <>
      {createPortal(
        <div
          role="group"
          aria-label="Table editing"
          // The text keeps focus and selection.
          onMouseDown={(event) => event.preventDefault()}
          onKeyDown={({ key }) => key === 'Escape' && returnToText()}
        >
          {columnWidth > 0 &&
            rail('column', { left: columnLeft, top: top - 17, width: columnWidth, height: 13 })}
          {rail('row', { left: left - 21, top: rowTop, width: 13, height: rowHeight })}
          {append('column', { left: left + width + 6, top, width: 13, height })}
          {append('row', { left, top: top + height + 3, width, height: 13 })}
        </div>,
        host,
      )}
      {menu && (
        <TableMenu editor={editor} axis={menu} anchorRef={anchor} onClose={() => setMenu(null)} />
      )}
    </>
  )
}
