import type { Editor } from '@tiptap/core'
import { useEffect, useState } from 'react'
import { hasSameContent } from '@renderer/kit/lib/sameContent'
import { TABLE_CONTROLS_SLOT, TABLE_SCROLLER } from './DocumentTableView'
import { activeTable, cellPosition } from './tableActions'

/** Where the active table and cell stand, in pixels within the table's wrapper. */
export interface TableLayout {
  host: HTMLElement
  left: number
  top: number
  width: number
  height: number
  columnLeft: number
  columnWidth: number
  rowTop: number
  rowHeight: number
}

const inside = (wrapper: HTMLElement, selector: string): HTMLElement | null =>
  wrapper.querySelector<HTMLElement>(`:scope > ${selector}`)

function measure({ state, view }: Editor): { wrapper: HTMLElement; layout: TableLayout } | null {
  const active = activeTable(state)
  const wrapper = active && view.nodeDOM(active.pos)
  if (!active || !(wrapper instanceof HTMLElement)) return null
  const table = inside(wrapper, `.${TABLE_SCROLLER} > table`)
  const host = inside(wrapper, `.${TABLE_CONTROLS_SLOT}`)
  const scroller = inside(wrapper, `.${TABLE_SCROLLER}`)
  const cell = view.nodeDOM(cellPosition(active, active.row, active.column))
  if (!table || !host || !scroller || !(cell instanceof HTMLElement)) return null
  const origin = wrapper.getBoundingClientRect()
  const boxes = [table, scroller, cell].map((element) => element.getBoundingClientRect())
  const [tableBox = origin, scrollerBox = origin, cellBox = origin] = boxes
  // The scroller leaves room for the mark of an outer cell.
  const left = Math.max(scrollerBox.left, tableBox.left)
  const right = Math.min(tableBox.right, scrollerBox.right)
  const columnLeft = Math.max(left, cellBox.left)
  const layout = {
    host,
    left: left - origin.left,
    top: tableBox.top - origin.top,
    width: right - left,
    height: tableBox.height,
    columnLeft: columnLeft - origin.left,
    columnWidth: Math.max(0, Math.min(cellBox.right, right) - columnLeft),
    rowTop: cellBox.top - origin.top,
    rowHeight: cellBox.height,
  }
  return { wrapper, layout }
}

/** Measured at most once for each frame; null without an active table. */
export function useTableLayout(editor: Editor): TableLayout | null {
  const [layout, setLayout] = useState<TableLayout | null>(null)
  useEffect(() => {
    let frame = 0
    let watched: HTMLElement | undefined
    const sizes = new ResizeObserver(() => request())

    function refresh() {
      if (editor.isDestroyed) return
      const measured = measure(editor)
      if (watched !== measured?.wrapper) {
        sizes.disconnect()
        watched = measured?.wrapper
        if (watched) sizes.observe(watched)
      }
      const next = measured?.layout ?? null
      setLayout((before) =>
        before?.host === next?.host && hasSameContent(before, next) ? before : next,
      )
    }
    function request() {
      cancelAnimationFrame(frame)
      frame = requestAnimationFrame(refresh)
    }

    request()
    editor.on('transaction', request)
    window.addEventListener('resize', request)
    window.addEventListener('scroll', request, true)
    return () => {
      cancelAnimationFrame(frame)
      sizes.disconnect()
      editor.off('transaction', request)
      window.removeEventListener('resize', request)
      window.removeEventListener('scroll', request, true)
    }
  }, [editor])
  return layout
}
