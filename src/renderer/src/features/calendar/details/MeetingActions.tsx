/*
 * Offers what fits the phase of a meeting: joining before and during it, recording while it runs,
 * and opening the matching recording once it has ended. The phase comes from the event and the
 * given time, and it also decides whether recordings are read.
 */
import type { CalendarEvent } from '@renderer/services/loomwell/calendar/calendarRecords'
import { Button, buttonClassName } from '@renderer/kit/controls/Button'
import { usePlatform } from '@renderer/services/session/platform'
import { useResource } from '@renderer/services/reading/useResource'
import { matchingRecording, meetingPhase } from './meeting'

interface MeetingActionsProps {
  event: CalendarEvent
  now: number
  onOpenRecordings(recordingId?: string): void
}

/** Joins a meeting, records it while it runs, and opens its recording afterwards. */
export function MeetingActions({ event, now, onOpenRecordings }: MeetingActionsProps) {
  const phase = meetingPhase(event, now)
  // Called before the early return, so that the hooks run in the same order on each render.
  const recording = useRecordingOf(event, phase === 'ended')
  const joinUrl = phase === 'ended' ? null : event.joinUrl
  const isMeeting = joinUrl !== null || event.attendees.length > 0
  // A running event with attendees but no link still gets the record button; one with neither gets
  // no footer, even while it runs.
  if (!isMeeting || !(joinUrl || phase === 'live' || recording)) return null
  return (
    <footer>
      <div>
        {joinUrl && (
          <a
            className={buttonClassName({ variant: 'primary' })}
            href={joinUrl}
            target="_blank"
            rel="noopener noreferrer"
          >
            Join meeting
          </a>
        )}
        {phase === 'live' && <Button onClick={() => onOpenRecordings()}>Record meeting</Button>}
        {recording && (
          <Button onClick={() => onOpenRecordings(recording.id)}>Open meeting recording</Button>
        )}
      </div>
      {phase === 'live' && <p>Recording starts only when you choose to record.</p>}
    </footer>
  )
}

/** Recordings lie on this machine; a web page has none. */
function useRecordingOf(event: CalendarEvent, hasEnded: boolean) {
  // Without a bridge or before the end the reader is null and no recordings are listed. The key
  // holds the two times, the only fields of the event that `matchingRecording` reads.
  const { bridge, clock } = usePlatform()
  const { data } = useResource(
    bridge && hasEnded
      ? async () => matchingRecording(event, await bridge.meetings.list(), clock.now())
      : null,
    { key: `${event.start} ${event.end}` },
  )
  return data
}
