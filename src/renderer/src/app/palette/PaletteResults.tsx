/*
 * Lays out the groups of results as one listbox, with the notice below it. Rows are drawn group by
 * group, but their positions come from the flat `rows`, so keyboard, ids and pointer agree on the
 * order. Points and clicks are reported upwards with their row; no state is kept here.
 */
import type { MouseEvent } from 'react'
import { Spinner } from '@renderer/kit/controls/Spinner'
import { PaletteOption, PaletteRowContent } from './PaletteOption'
import type { PaletteGroup, PaletteRow } from './paletteRows'

/**
 * The search field names this id in `aria-controls`.
 */
export const LISTBOX_ID = 'command-palette-listbox'

interface PaletteResultsProps {
  groups: readonly PaletteGroup[]
  /** The rows that can be chosen, in the order of the groups. */
  rows: readonly PaletteRow[]
  /**
   * Compared by identity: it has to be the very object that stands in a group.
   */
  selected: PaletteRow | undefined
  /** The row that waits for its second confirmation. */
  armedId?: string
  /** Why there is nothing, or not everything. */
  notice: string | null
  onPoint(row: PaletteRow): void
  /**
   * The mouse event travels on to the opening of a document; a choice by Enter comes without one.
   */
  onRun(row: PaletteRow, event: MouseEvent): void
}

/**
 * `rows` and `groups` must share their row objects, because `indexOf` looks for the same object
 * and a copy would get position -1. Group titles serve as keys and must differ from each other.
 * Stale rows get no position, role or handler, and are hidden from screen readers.
 */
export function PaletteResults({
  groups,
  rows,
  selected,
  armedId,
  notice,
  onPoint,
  onRun,
}: PaletteResultsProps) {
  return (
    <div className="command-palette-results">
      <div id={LISTBOX_ID} role="listbox" aria-label="Command palette results">
        {groups.map(({ title, rows: groupRows, staleRows, isLoading }) => (
          <div
            key={title}
            className={`command-palette-group command-palette-group--${title.toLowerCase()}`}
            role="group"
            aria-label={title}
          >
            <div className="command-palette-group-title" role="presentation">
              {title}
              {isLoading && (title === 'Files' ? <small>Searching…</small> : <Spinner />)}
            </div>
            {groupRows.map((row) => (
              <PaletteOption
                key={row.id}
                row={row}
                position={rows.indexOf(row)}
                isSelected={row === selected}
                isArmed={row.id === armedId}
                onPoint={() => onPoint(row)}
                onRun={(event) => onRun(row, event)}
              />
            ))}
            {staleRows?.map((row) => (
              <div
                key={row.id}
                className="command-palette-row command-palette-row--stale"
                aria-hidden
              >
                <PaletteRowContent row={row} />
              </div>
            ))}
          </div>
        ))}
      </div>
      {/* Always there, so that screen readers hear when it says something. */}
      <p className="command-palette-notice" role="status">
        {notice}
      </p>
    </div>
  )
}
