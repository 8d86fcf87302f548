import { useState } from 'react'
import { localValues } from '@renderer/kit/lib/storedValues'
import type { CalendarView } from './dates/calendarRange'
import { isSameDay } from './dates/localDates'

const VIEW_KEY = 'loomwell.calendar.view'

/** How the views are called in the browser's storage, also by older versions. */
const STORED_VIEWS: Record<string, CalendarView> = {
  today: 'day',
  upcoming: 'week',
  week: 'week',
  month: 'month',
}
const readView = (): CalendarView => STORED_VIEWS[localValues.readText(VIEW_KEY) ?? ''] ?? 'day'

interface Place {
  view: CalendarView
  /** Null for whatever day is today. */
  date: Date | null
}

/** Which day, week or month is on screen. The view is remembered, the date is not. */
export function useCalendarPlace(today: Date) {
  const [place, setPlace] = useState<Place>(() => ({ view: readView(), date: null }))
  const [lastToday, setLastToday] = useState(today)
  if (!isSameDay(today, lastToday)) {
    setLastToday(today)
    // Nobody wants to see yesterday in the morning.
    const isOver = place.view === 'day' && place.date && place.date <= today
    if (isOver) setPlace({ ...place, date: null })
  }

  function show(view: CalendarView, date: Date | null = null) {
    const isToday = !date || isSameDay(date, today)
    if (view !== 'day' || isToday) {
      localValues.writeText(VIEW_KEY, view === 'day' ? 'today' : view)
    }
    setPlace({ view, date: isToday ? null : date })
  }
  return { view: place.view, date: place.date ?? today, show }
}
