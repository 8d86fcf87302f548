/*
 * Lists calendars as checkboxes in two groups, holidays apart from the others. One test on the
 * name splits them, so each calendar stands in exactly one group. The component keeps no state: a
 * press reports the id and the wanted value, and the tick follows from `selected` in the next
 * `sources`.
 */
import { Check } from 'lucide-react'
import type { CalendarSource } from '@renderer/services/loomwell/calendar/calendarRecords'
import { classNames } from '@renderer/kit/controls/classNames'
import './CalendarSources.css'
import type { ColorOf } from './sourceColors'

interface CalendarSourcesProps {
  sources: readonly CalendarSource[]
  colorOf: ColorOf
  /**
   * Receives the state to be set, the opposite of the one shown.
   */
  onSelect(sourceId: string, selected: boolean): void
}

/**
 * Matches whole words in either case: "Public Holidays" is one, "Holidaymakers" is not.
 */
const isHoliday = ({ name }: CalendarSource) => /\bholidays?\b/i.test(name)

/** The calendars whose events can be shown. */
export function CalendarSources({ sources, ...rest }: CalendarSourcesProps) {
  return (
    <div className="calendar-sources">
      <SourceList
        title="Your calendars"
        sources={sources.filter((each) => !isHoliday(each))}
        {...rest}
      />
      <SourceList title="Holidays" sources={sources.filter(isHoliday)} {...rest} />
    </div>
  )
}

function SourceList({
  title,
  sources,
  colorOf,
  onSelect,
}: CalendarSourcesProps & { title: string }) {
  // Leaves out the heading as well, so no title stands above an empty list.
  if (sources.length === 0) return null
  return (
    <>
      <h2>{title}</h2>
      <ul aria-label={title}>
        {sources.map(({ id, name, selected }) => (
          <li key={id}>
            <button
              type="button"
              className="calendar-source"
              role="checkbox"
              aria-checked={selected}
              style={{ '--source': colorOf(id) }}
              title={name}
              onClick={() => onSelect(id, !selected)}
            >
              <i className={classNames('source-check', selected && 'is-on')}>
                {selected && <Check />}
              </i>
              <span>{name}</span>
            </button>
          </li>
        ))}
      </ul>
    </>
  )
}
