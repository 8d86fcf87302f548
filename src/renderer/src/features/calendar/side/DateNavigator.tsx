/*
 * Shows one month at a time, from which a day is picked by pointer or keyboard. The month is local
 * state: it follows `shown` when that changes, and the header buttons or arrow keys can turn it
 * without picking anything. A key that leads into another month has to wait for that month to be
 * drawn, so the target is kept in a ref and focused in a layout effect. Days outside `available`
 * are disabled, and keys do not move to them.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react'
import { type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react'
import type { CalendarEvent } from '@renderer/services/loomwell/calendar/calendarRecords'
import { classNames } from '@renderer/kit/controls/classNames'
import { pressable } from '@renderer/kit/controls/pressable'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { useSpokenLine } from '@renderer/kit/controls/SpokenLine'
import { NOT_SYNCED } from '../dates/calendarRange'
import { fullDayName, monthName, weekdayLetter } from '../dates/dateWords'
import { isOnDay } from '../dates/eventDays'
import {
  addDays,
  dateKey,
  type DayRange,
  daysOf,
  isInRange,
  isSameDay,
  monthGrid,
  monthStart,
} from '../dates/localDates'
import './DateNavigator.css'

interface DateNavigatorProps {
  today: Date
  selected: Date
  /** A date of the page on screen, whose month is shown whenever people turn. */
  shown: Date
  /** The days that can be chosen. */
  available: DayRange
  events: readonly CalendarEvent[]
  /** Days that are on screen together. */
  band?: DayRange
  /**
   * Called on a press only; moving by keys shifts the focus and leaves the selection alone.
   */
  onPick(date: Date): void
}

/** How far a key moves from a date. */
const STEPS: Record<string, (date: Date) => number> = {
  ArrowLeft: () => -1,
  ArrowRight: () => 1,
  ArrowUp: () => -7,
  ArrowDown: () => 7,
  // From a Wednesday, day 3, Home goes back 3 to Sunday and End goes on 3 to Saturday.
  Home: (date) => -date.getDay(),
  End: (date) => 6 - date.getDay(),
}

/** A small month, to choose a day from. */
export function DateNavigator(props: DateNavigatorProps) {
  const { today, selected, shown, available, events, band, onPick } = props
  const [month, setMonth] = useState(() => monthStart(shown))
  // Remembers which `shown` the month was last set from. Turning by hand leaves it alone, so the
  // chosen month stays until the page moves to another day.
  const [followed, setFollowed] = useState(shown)
  const { line, say } = useSpokenLine()
  // State is set while rendering, so React renders again before the old month reaches the screen.
  // Updating `followed` makes the condition false the next time; without it this would loop.
  if (!isSameDay(followed, shown)) {
    setFollowed(shown)
    setMonth(monthStart(shown))
  }
  const grid = useRef<HTMLDivElement>(null)
  /** The day that takes the focus once its month is drawn. */
  const toFocus = useRef<string | null>(null)
  // The button for the target exists only after the new month is in the document. The ref is then
  // cleared, so that a later turn by the header buttons doesn't pull the focus into the grid.
  useLayoutEffect(() => {
    if (toFocus.current) focusDay(grid.current, toFocus.current)
    toFocus.current = null
  }, [month])

  const days = daysOf(monthGrid(month))
  const isAvailable = (date: Date) => isInRange(date, available)
  const isOfMonth = (date: Date) => date.getMonth() === month.getMonth()
  // Picks the day that Tab reaches; the others are left to the arrow keys. With June shown and a
  // day in May selected, it is the first day of June that can be chosen, and if there is none no
  // day is in the tab order.
  const inTabOrder = isOfMonth(selected)
    ? selected
    : days.find((date) => isOfMonth(date) && isAvailable(date))
  // One day before the next month begins: for May, June 1 less one day is May 31. It closes the
  // strip when the month ends in mid-week.
  const lastOfMonth = addDays(monthStart(month, 1), -1)
  // The last day that can be chosen, itself included: ten days from May 1 end on May 10. With no
  // days it lies before the start.
  const last = addDays(available.start, available.days - 1)

  function turn(step: 1 | -1) {
    const next = monthStart(month, step)
    setMonth(next)
    // When it follows the page, the heading there says so.
    say(monthName(next))
  }

  function moveByKey(event: KeyboardEvent<HTMLElement>, date: Date) {
    const step = STEPS[event.key]
    if (!step) return
    // Comes before the check of the target, so an arrow key at the edge of the available days
    // doesn't scroll the page instead.
    event.preventDefault()
    const target = addDays(date, step(date))
    if (!isAvailable(target)) return
    // Within the month the button is already there and takes the focus at once. From January 31
    // the right arrow leads to February 1, which is noted first and focused after the month has
    // changed.
    if (isOfMonth(target)) return focusDay(grid.current, dateKey(target))
    toFocus.current = dateKey(target)
    setMonth(monthStart(target))
  }

  return (
    <div className="date-navigator">
      <header>
        <h2>{monthName(month)}</h2>
        <MonthButton
          label="Previous month"
          isEnabled={available.start < month}
          onPress={() => turn(-1)}
        >
          <ChevronLeft />
        </MonthButton>
        <MonthButton
          label="Next month"
          isEnabled={last >= monthStart(month, 1)}
          onPress={() => turn(1)}
        >
          <ChevronRight />
        </MonthButton>
      </header>
      {line}
      <div className="date-grid" role="group" aria-label="Choose a day" ref={grid}>
        {days.slice(0, 7).map((date) => (
          <span key={date.getDay()} aria-hidden="true">
            {weekdayLetter(date)}
          </span>
        ))}
        {days.map((date) => {
          // An empty element keeps the cell of a day from a neighbouring month, so the others stay
          // under their weekdays.
          if (!isOfMonth(date)) return <i key={dateKey(date)} />
          const hasEvents = isAvailable(date) && events.some(isOnDay(date))
          // Announced as pressed in either case, but drawn as selected only when no band marks the
          // days on screen.
          const isSelected = isSameDay(date, selected)
          const isToday = isSameDay(date, today)
          return (
            <button
              key={dateKey(date)}
              type="button"
              data-day={dateKey(date)}
              className={classNames(
                band && isInRange(date, band) && 'in-band',
                (date.getDay() === 0 || date.getDate() === 1) && 'begins-strip',
                (date.getDay() === 6 || isSameDay(date, lastOfMonth)) && 'ends-strip',
                isSelected && !band && 'is-selected',
                isToday && 'is-today',
                hasEvents && 'has-events',
              )}
              aria-label={`${fullDayName(date)}${hasEvents ? ', has loaded events' : ''}`}
              aria-pressed={isSelected}
              aria-current={isToday ? 'date' : undefined}
              tabIndex={inTabOrder && isSameDay(date, inTabOrder) ? 0 : -1}
              onClick={() => onPick(date)}
              onKeyDown={(event) => moveByKey(event, date)}
              {...pressable({ disabled: !isAvailable(date) && NOT_SYNCED })}
            >
              {date.getDate()}
            </button>
          )
        })}
      </div>
    </div>
  )
}

/**
 * Finds the button by the same `dateKey` that was written to `data-day`; if there is none, nothing
 * happens.
 */
const focusDay = (grid: HTMLElement | null, day: string) =>
  grid?.querySelector<HTMLElement>(`[data-day="${day}"]`)?.focus()

interface MonthButtonProps {
  label: string
  isEnabled: boolean
  onPress(): void
  children: React.ReactNode
}

/**
 * `disabled` receives the reason itself when the button is off, and false when it is on.
 */
const MonthButton = ({ label, isEnabled, onPress, children }: MonthButtonProps) => (
  <IconButton
    variant="borderless"
    size="xs"
    aria-label={label}
    title={label}
    disabled={!isEnabled && NOT_SYNCED}
    onClick={onPress}
  >
    {children}
  </IconButton>
)
