/*
 * Draws the bar above the calendar: the button for the side panel, the arrows, the name of what is
 * shown and the choice of view. It keeps no state; each press goes to `onShow` or to `side`, and
 * the new view and date come back as props.
 */
import { ChevronLeft, ChevronRight, PanelLeft } from 'lucide-react'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { SegmentedControl } from '@renderer/kit/controls/SegmentedControl'
import { systemZone } from '@renderer/kit/lib/localFormat'
import { type CalendarView, NOT_SYNCED, type SyncedDays, turnedDate } from './dates/calendarRange'
import { monthName, rangeLabel, zoneName } from './dates/dateWords'
import { type DayRange, isSameDay } from './dates/localDates'
import type { FoldedSide } from './side/useFoldedSide'

interface CalendarHeadProps {
  view: CalendarView
  date: Date
  range: DayRange
  synced: SyncedDays
  side: FoldedSide
  /** Without a date: the page with today. */
  onShow(view: CalendarView, date?: Date): void
}

/**
 * `as const` keeps the values as literals, so that a chosen one fits `CalendarView`. The day is
 * called Today because choosing it passes no date, which leads to the page with today.
 */
const VIEWS = [
  { value: 'day', label: 'Today' },
  { value: 'week', label: 'Week' },
  { value: 'month', label: 'Month' },
] as const

/** Says what is on screen, and leads to other days. */
export function CalendarHead({ view, date, range, synced, side, onShow }: CalendarHeadProps) {
  // Makes one arrow, 1 for forward and -1 for back. Without a target date the button is disabled
  // with `NOT_SYNCED` as the reason, and the handler checks the target again before it calls
  // `onShow`.
  const turn = (step: 1 | -1) => {
    const target = turnedDate(view, date, step, synced)
    const label = `Show ${step === 1 ? 'next' : 'previous'} ${view}`
    return (
      <IconButton
        variant="borderless"
        size="sm"
        aria-label={label}
        title={label}
        disabled={!target && NOT_SYNCED}
        onClick={() => target && onShow(view, target)}
      >
        {step === 1 ? <ChevronRight /> : <ChevronLeft />}
      </IconButton>
    )
  }
  const zone = systemZone()
  // The arrows are left out for a day. When that day is not today, the control gets 'other', which
  // matches no option, so Today is not marked and can be pressed to go back.
  return (
    <header className="calendar-head">
      <IconButton
        ref={side.button}
        variant="borderless"
        size="sm"
        className="calendar-side-button"
        aria-label="Your calendars"
        title="Your calendars"
        aria-expanded={side.isOpen}
        onClick={side.toggle}
      >
        <PanelLeft />
      </IconButton>
      {view !== 'day' && (
        <div className="calendar-turns">
          {turn(-1)}
          {turn(1)}
        </div>
      )}
      <h2 title={zone} aria-live="polite">
        {view === 'month' ? monthName(date) : rangeLabel(range)}
      </h2>
      <span title={zone}>Times in {zoneName(zone)}</span>
      <SegmentedControl
        ariaLabel="View"
        appearance="joined"
        options={VIEWS}
        // Another day than today has no name here.
        value={view === 'day' && !isSameDay(date, synced.today) ? 'other' : view}
        onChange={(chosen) => chosen !== 'other' && onShow(chosen)}
      />
    </header>
  )
}
