import type { Editor } from '@tiptap/core'
import { Table } from 'lucide-react'
import { type KeyboardEvent, useRef, useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { FloatingPanel } from '@renderer/kit/controls/FloatingPanel'
import { ToolButton } from '../toolbar/ToolButton'
import './TablePicker.css'

const MAX_SIZE = 8
const SIZES = Array.from({ length: MAX_SIZE }, (_, at) => at + 1)

const clampSize = (size: number) => Math.min(MAX_SIZE, Math.max(1, Math.trunc(size) || 1))

const STEPS: Record<string, { rows: number; columns: number }> = {
  ArrowDown: { rows: 1, columns: 0 },
  ArrowUp: { rows: -1, columns: 0 },
  ArrowRight: { rows: 0, columns: 1 },
  ArrowLeft: { rows: 0, columns: -1 },
}

/** Inserts a table of a chosen size; it remembers the last one. */
export function TablePicker({ editor, canInsert }: { editor: Editor; canInsert: boolean }) {
  const trigger = useRef<HTMLButtonElement>(null)
  const grid = useRef<HTMLDivElement>(null)
  const [isOpen, setIsOpen] = useState(false)
  const [{ rows, columns }, setSize] = useState({ rows: 3, columns: 3 })

  function insert(size: { rows: number; columns: number }) {
    setIsOpen(false)
    editor
      .chain()
      .focus()
      .insertTable({ rows: size.rows, cols: size.columns, withHeaderRow: true })
      .run()
  }

  function moveByKey(event: KeyboardEvent) {
    const step = STEPS[event.key]
    if (!step) return
    event.preventDefault()
    const size = { rows: clampSize(rows + step.rows), columns: clampSize(columns + step.columns) }
    setSize(size)
    const cell = grid.current?.children[size.rows - 1]?.children[size.columns - 1]
    if (cell instanceof HTMLElement) cell.focus()
  }

  const sizeField = (label: string, axis: 'rows' | 'columns', value: number) => (
    <label>
      {label}
      <input
        type="number"
        min={1}
        max={MAX_SIZE}
        className="text-input text-input--md"
        value={value}
        onFocus={(event) => event.target.select()}
        onChange={({ target }) =>
          setSize({ rows, columns, [axis]: clampSize(Number(target.value)) })
        }
      />
    </label>
  )

  return (
    <>
      <ToolButton
        ref={trigger}
        label="Insert table"
        disabled={!canInsert && 'No table can stand here. Click into a plain line first.'}
        aria-haspopup="dialog"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        <Table />
      </ToolButton>
      {isOpen && (
        <FloatingPanel
          anchorRef={trigger}
          label="Choose table size"
          placement="under"
          className="table-picker"
          onClose={() => setIsOpen(false)}
        >
          <div
            ref={grid}
            role="grid"
            aria-label="Table dimensions"
            className="table-picker-grid"
            onKeyDown={moveByKey}
          >
            {SIZES.map((row) => (
              <div key={row} role="row">
                {SIZES.map((column) => (
                  <button
                    key={column}
                    type="button"
                    role="gridcell"
                    aria-label={`${column} columns, ${row} rows`}
                    aria-selected={row <= rows && column <= columns}
                    tabIndex={row === rows && column === columns ? 0 : -1}
                    onPointerEnter={() => setSize({ rows: row, columns: column })}
                    onFocus={() => setSize({ rows: row, columns: column })}
                    onClick={() => insert({ rows: row, columns: column })}
                  />
                ))}
              </div>
            ))}
          </div>
          <div className="table-picker-fields">
            {sizeField('Columns', 'columns', columns)}
            {sizeField('Rows', 'rows', rows)}
          </div>
          <footer>
            <span aria-live="polite">{`${columns} × ${rows}`}</span>
            <Button variant="primary" onClick={() => insert({ rows, columns })}>
              Insert table
            </Button>
          </footer>
        </FloatingPanel>
      )}
    </>
  )
}
