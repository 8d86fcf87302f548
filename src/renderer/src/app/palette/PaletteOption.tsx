/*
 * Draws one row of the palette, with the matched letters marked. `PaletteOption` adds what makes a
 * row selectable: its id, its role and its handlers. `PaletteRowContent` is the bare content,
 * which `PaletteResults` also uses for stale rows that nobody can choose.
 */
import type { MouseEvent, ReactNode } from 'react'
import type { MatchRange } from '@renderer/kit/lib/fuzzyMatch'
import { classNames } from '@renderer/kit/controls/classNames'
import type { PaletteRow } from './paletteRows'

/**
 * The dialog builds the same id for `aria-activedescendant`. Both must count positions in the flat
 * list of rows, not within a group.
 */
export const optionId = (position: number) => `command-palette-option-${position}`

interface PaletteOptionProps {
  row: PaletteRow
  /** Its place among all rows. */
  position: number
  isSelected: boolean
  isArmed: boolean
  onPoint(): void
  onRun(event: MouseEvent): void
}

export function PaletteOption({
  row,
  position,
  isSelected,
  isArmed,
  onPoint,
  onRun,
}: PaletteOptionProps) {
  return (
    <div
      id={optionId(position)}
      className="command-palette-row"
      role="option"
      aria-selected={isSelected}
      data-row-index={position}
      onMouseMove={onPoint}
      onClick={onRun}
    >
      <PaletteRowContent row={row} armedLabel={isArmed ? armedLabelOf(row) : undefined} />
    </div>
  )
}

/**
 * Documents have no `perform` and therefore nothing to confirm.
 */
const armedLabelOf = ({ target }: PaletteRow) =>
  'perform' in target ? target.armedLabel : undefined

/**
 * An armed label takes the place of the subtitle, so the row keeps its layout while it asks for
 * confirmation.
 */
export function PaletteRowContent({ row, armedLabel }: { row: PaletteRow; armedLabel?: string }) {
  const { icon: Icon, title, ranges, subtitle, date, snippet } = row
  return (
    <>
      <Icon />
      <span className="command-palette-row-title">{marked(title, ranges)}</span>
      <span
        className={classNames(
          'command-palette-row-subtitle',
          armedLabel && 'command-palette-row-subtitle--armed',
        )}
      >
        {armedLabel ?? subtitle}
      </span>
      {date && <span className="command-palette-row-date">{date}</span>}
      {snippet && <span className="command-palette-row-snippet">{snippet}</span>}
    </>
  )
}

/**
 * Ranges must be in ascending order and must not overlap, since each plain piece runs from one end
 * to the next start. "Inbox" with 0–2 and 3–5 gives "", marked "In", "b", marked "ox", "". Without
 * ranges, the first slice is the whole text.
 */
const marked = (text: string, ranges: readonly MatchRange[] = []): ReactNode[] => [
  text.slice(0, ranges[0]?.start),
  ...ranges.flatMap(({ start, end }, index) => [
    <mark key={start}>{text.slice(start, end)}</mark>,
    text.slice(end, ranges[index + 1]?.start),
  ]),
]
