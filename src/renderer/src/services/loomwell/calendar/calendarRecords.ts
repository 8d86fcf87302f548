import { filledText, flag, having, text, type Checked } from '@shared/json/checks'
import { isRecord, textOf, type JsonRecord } from '@shared/json/records'
import { safeMeetingLink } from '@shared/text/meetingLink'

export const isCalendarSource = having({ id: filledText, name: text, selected: flag })
/** A calendar of a connected account. */
export type CalendarSource = Checked<typeof isCalendarSource>

export interface CalendarAttendee {
  /** Either may be empty. */
  name: string
  email: string
  /** In the words of the account's provider. */
  response: string
}

export interface CalendarEvent {
  id: string
  sourceId: string
  title: string
  /** Instants, in milliseconds. */
  start: number
  end: number
  isAllDay: boolean
  /** The days of an all-day event, such as "2026-05-04", wherever people look at it. */
  startDate?: string
  /** The day after the last one. */
  endDate?: string
  /** That of its calendar. */
  timezone?: string
  location?: string
  description?: string
  /** Safe to open. */
  joinUrl: string | null
  attendees: CalendarAttendee[]
}

/** Undefined for a row that has no place in a calendar. Whatever else is odd about an event is left out of it. */
export function parseCalendarEvent(row: unknown): CalendarEvent | undefined {
  if (!isRecord(row) || !filledText(row.id)) return undefined
  const [start, end] = [row.start_at, row.end_at].map((time) => Date.parse(textOf(time) ?? ''))
  if (start === undefined || end === undefined || !(end >= start)) return undefined
  return {
    id: row.id,
    sourceId: textOf(row.source_id) ?? '',
    title: wordsOf(row, 'title') ?? '(No title)',
    start,
    end,
    isAllDay: row.all_day === true,
    startDate: wordsOf(row, 'start_date'),
    endDate: wordsOf(row, 'end_date'),
    timezone: wordsOf(row, 'timezone'),
    location: wordsOf(row, 'location'),
    description: wordsOf(row, 'description'),
    joinUrl: safeMeetingLink(row.join_url),
    attendees: Array.isArray(row.attendees) ? row.attendees.filter(isRecord).map(attendeeOf) : [],
  }
}

/** Undefined for a text that says nothing. */
const wordsOf = (row: JsonRecord, name: string) => textOf(row[name])?.trim() || undefined

const attendeeOf = (row: JsonRecord): CalendarAttendee => ({
  name: wordsOf(row, 'name') ?? '',
  email: wordsOf(row, 'email') ?? '',
  response: wordsOf(row, 'response') ?? '',
})
