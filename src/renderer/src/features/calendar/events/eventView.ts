import type { CalendarEvent } from '@renderer/services/loomwell/calendar/calendarRecords'
import type { ColorOf } from '../side/sourceColors'

/** What every view needs to show events. */
export interface EventView {
  /** The present minute. */
  now: number
  today: Date
  /** The deployment knows nothing of the days before. */
  syncedFrom: Date
  events: readonly CalendarEvent[]
  colorOf: ColorOf
  /** The id of the event whose details are open. */
  openedId: string | null
  /** Opens the details of an event that was pressed on that day. */
  onOpen(event: CalendarEvent, day: Date): void
}
