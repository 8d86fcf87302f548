/*
 * Turns activity rows into a list with one line per row, except that neighbouring searches with
 * the same icon key collapse into one line that opens. Grouping settles the lines and their React
 * keys; each row then draws its icon and the first content that applies: calendar change, command,
 * prefixed label or bare label.
 */
import { memo } from 'react'
import { classNames } from '@renderer/kit/controls/classNames'
import { Disclosure } from '@renderer/kit/controls/Disclosure'
import type { ActivityBubbleRow } from '../activities/rowList'
import { LocalOperationOutput } from '../messages/results/LocalOperationOutput'
import { ActivityIcon } from './ActivityIcon'
import './ActivityList.css'
import { CalendarChangeText } from './CalendarChangeText'
import { CommandBlock } from './CommandBlock'

interface ActivityListProps {
  rows: readonly ActivityBubbleRow[]
  /** `searching`: what a turn is about to do, before it has begun. */
  variant?: 'searching' | 'live'
}

/** What an agent did, a line each. Searches that follow one another share a line that opens. */
export function ActivityList({ rows, variant = 'searching' }: ActivityListProps) {
  if (rows.length === 0) return null
  return (
    <ul className={`activity-list activity-list--${variant}`}>
      {groupSearches(rows).map(({ key, rows: group }) =>
        group.length === 1 ? (
          <ActivityRow key={key} row={group[0]} />
        ) : (
          <SearchRun key={key} rows={group} />
        ),
      )}
    </ul>
  )
}

function SearchRun({ rows }: { rows: ActivityRowGroup['rows'] }) {
  const { iconKey } = rows[0]
  return (
    <li className="activity-run">
      <Disclosure
        label={
          <>
            <ActivityIcon iconKey={iconKey} />
            <span>
              {iconKey === 'globe' ? 'Searched the web' : 'Searched'} · {rows.length} queries
            </span>
          </>
        }
      >
        <ul className="activity-list">
          {rows.map((row, index) => (
            <ActivityRow key={index} row={row} />
          ))}
        </ul>
      </Disclosure>
    </li>
  )
}

/**
 * Memo compares the row by identity, so rows that are passed again unchanged skip drawing when the
 * list grows. A changed row must therefore be a new object.
 */
const ActivityRow = memo(function ActivityRow({ row }: { row: ActivityBubbleRow }) {
  return (
    <li className={classNames('activity-row', row.tone && `activity-row--${row.tone}`)}>
      <ActivityIcon iconKey={row.calendarChange ? 'calendar' : row.iconKey} />
      <div>
        <ActivityText row={row} />
      </div>
    </li>
  )
})

function ActivityText({ row }: { row: ActivityBubbleRow }) {
  const { calendarChange, command, localOperationId, prefix, label, emphasis } = row
  // The order decides what wins: a calendar change hides a command, and the output of a local
  // operation appears only beside a command. An empty command still counts as one.
  if (calendarChange) return <CalendarChangeText change={calendarChange} />
  if (command !== undefined)
    return (
      <>
        <b>{label}</b>
        <CommandBlock command={command} />
        {localOperationId && <LocalOperationOutput operationId={localOperationId} />}
      </>
    )
  if (prefix)
    return (
      <>
        <b>{prefix}</b> {label}
      </>
    )
  return emphasis ? <b>{label}</b> : label
}

/** A row, or a run of searches in the same place, which is folded into one line. */
interface ActivityRowGroup {
  key: string
  rows: readonly [ActivityBubbleRow, ...ActivityBubbleRow[]]
}

/** A run keeps its key while it grows, so that one that was opened stays open. */
function groupSearches(rows: readonly ActivityBubbleRow[]): readonly ActivityRowGroup[] {
  const groups: { key: string; rows: [ActivityBubbleRow, ...ActivityBubbleRow[]] }[] = []
  const runs = new Map<string, number>()
  for (const [index, row] of rows.entries()) {
    const last = groups.at(-1)
    const isSearch = row.iconKey === 'search' || row.iconKey === 'globe'
    // Only the group just before can take the row in, so a read between two searches ends the run,
    // and a web search never joins a run of the other kind.
    if (isSearch && last?.rows[0].iconKey === row.iconKey) {
      last.rows.push(row)
    } else if (isSearch) {
      // Counts earlier runs that began with the same label, which keeps sibling keys distinct:
      // plan, a read, then plan again gives search-run-plan-0 and search-run-plan-1. Rows appended
      // to a run leave its key alone.
      const earlier = runs.get(row.label) ?? 0
      runs.set(row.label, earlier + 1)
      groups.push({ key: `search-run-${row.label}-${earlier}`, rows: [row] })
    } else {
      // The index tells equal rows apart. A row inserted earlier changes the keys after it, which
      // remounts those rows and folds a command that was opened.
      groups.push({ key: `${row.iconKey}-${row.label}-${index}`, rows: [row] })
    }
  }
  return groups
}
