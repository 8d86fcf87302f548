/*
 * Holds the rules for meetings that need no rendering: the phase of an event, the wording of a
 * response and the choice of a recording. The present time is passed in, so results depend on the
 * arguments and, for the phase, on `isOver`.
 */
import type { CalendarEvent } from '@renderer/services/loomwell/calendar/calendarRecords'
import { isOver } from '../dates/eventDays'

export type MeetingPhase = 'upcoming' | 'live' | 'ended'

/**
 * Being over is asked first and wins. An event is live from the very millisecond of its start.
 */
export function meetingPhase(event: CalendarEvent, now: number): MeetingPhase {
  if (isOver(event, now)) return 'ended'
  return now < event.start ? 'upcoming' : 'live'
}

/** What providers answer, by its lower-cased word. */
const RESPONSES = new Map([
  ['needsaction', 'No response'],
  ['none', 'No response'],
  ['notresponded', 'No response'],
  ['accepted', 'Accepted'],
  ['declined', 'Declined'],
  ['tentative', 'Maybe'],
  ['tentativelyaccepted', 'Maybe'],
  ['organizer', 'Organizer'],
])

/**
 * A word that is not in the map comes back in its original case.
 */
export const responseLabel = (response: string): string =>
  RESPONSES.get(response.toLowerCase()) ?? response

interface RecordedTime {
  startedAt: string
  /** Absent while it still records. */
  endedAt?: string
}

/** The recording that overlaps an event most; of equal ones the first. */
export function matchingRecording<Recording extends RecordedTime>(
  { start, end }: Pick<CalendarEvent, 'start' | 'end'>,
  recordings: readonly Recording[],
  now: number,
): Recording | null {
  let best: Recording | null = null
  // Starting at zero shuts out recordings that only touch the event or lie apart from it, whose
  // overlap is zero or negative.
  let longest = 0
  for (const recording of recordings) {
    const from = Date.parse(recording.startedAt)
    const to = recording.endedAt === undefined ? now : Date.parse(recording.endedAt)
    const overlap = Math.min(end, to) - Math.max(start, from)
    // Written as a negation so that NaN from an unreadable time is skipped too. The strict
    // comparison keeps the earlier of two equal ones.
    if (!(overlap > longest)) continue
    best = recording
    longest = overlap
  }
  return best
}
