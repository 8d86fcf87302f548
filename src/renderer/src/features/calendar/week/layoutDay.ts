import type { CalendarEvent } from '@renderer/services/loomwell/calendar/calendarRecords'
import { eventsOn } from '../dates/eventDays'
import { addDays, localDay } from '../dates/localDates'

const DAY_MINUTES = 24 * 60
/** A shorter event could neither be read nor pressed. */
const MIN_BLOCK_MINUTES = 20

/** A timed event in its place on one day. Events that overlap share the width of the day. */
export interface TimelineBlock {
  event: CalendarEvent
  /** As the clocks show it, in minutes from midnight. */
  startMinute: number
  endMinute: number
  column: number
  columns: number
}

/** By the clocks, so that it fits the lines of the hours also on a day when these change. */
export function minuteOfDay(instant: number): number {
  const time = new Date(instant)
  return time.getHours() * 60 + time.getMinutes() + Math.round(time.getSeconds() / 60)
}

export function layoutDay(events: readonly CalendarEvent[], date: Date): TimelineBlock[] {
  const blocks = eventsOn(events, date)
    .filter(({ isAllDay }) => !isAllDay)
    .map((event) => blockOf(event, date))
    .sort((one, other) => one.startMinute - other.startMinute || other.endMinute - one.endMinute)
  let cluster: TimelineBlock[] = []
  let clusterEnd = -1
  let columnEnds: number[] = []
  for (const block of blocks) {
    if (block.startMinute >= clusterEnd) {
      shareWidth(cluster)
      cluster = []
      columnEnds = []
    }
    const free = columnEnds.findIndex((end) => end <= block.startMinute)
    block.column = free < 0 ? columnEnds.length : free
    columnEnds[block.column] = block.endMinute
    cluster.push(block)
    clusterEnd = Math.max(clusterEnd, block.endMinute)
  }
  shareWidth(cluster)
  return blocks
}

function blockOf(event: CalendarEvent, date: Date): TimelineBlock {
  const startMinute = event.start < localDay(date).getTime() ? 0 : minuteOfDay(event.start)
  const endsLater = event.end >= addDays(date, 1).getTime()
  const end = endsLater ? DAY_MINUTES : minuteOfDay(event.end)
  const endMinute = Math.min(Math.max(end, startMinute + MIN_BLOCK_MINUTES), DAY_MINUTES)
  return { event, startMinute, endMinute, column: 0, columns: 1 }
}

function shareWidth(cluster: readonly TimelineBlock[]) {
  const columns = Math.max(...cluster.map(({ column }) => column)) + 1
  for (const block of cluster) block.columns = columns
}
