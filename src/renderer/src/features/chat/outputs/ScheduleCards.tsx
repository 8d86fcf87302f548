import { CalendarClock } from 'lucide-react'
import type { ScheduleChange } from '@renderer/features/transcript'
import { Button } from '@renderer/kit/controls/Button'
import { classNames } from '@renderer/kit/controls/classNames'
import { useClock } from '@renderer/kit/controls/useClock'
import { useNavigate } from '@renderer/kit/router/Router'
import {
  describeScheduleInZone,
  formatScheduleDateTime,
  relativeTimeUntil,
} from '@renderer/services/loomwell/schedules/scheduleText'
import './outputs.css'

const MINUTE_MS = 60_000
const UNTITLED = 'Untitled schedule'

function useOpenSchedule(scheduleId?: string) {
  const navigate = useNavigate()
  return () => navigate('/schedules', { state: { scheduleId } })
}

interface ScheduleFireCardProps {
  title: string
  scheduleId?: string
  createdAt?: string
}

/** Stands in the place of a question that nobody typed: a schedule has asked it. */
export function ScheduleFireCard({ title, scheduleId, createdAt }: ScheduleFireCardProps) {
  const open = useOpenSchedule(scheduleId)
  const name = title || 'schedule'
  return (
    <section className="message-output" aria-label={`Ran automatically: ${name}`}>
      <CalendarClock />
      <h3>Schedule fired</h3>
      {scheduleId ? (
        <Button variant="link" title={`Open ${name}`} onClick={open}>
          {title || UNTITLED}
        </Button>
      ) : (
        <b>{title || UNTITLED}</b>
      )}
      <small>Ran automatically{createdAt && ` · ${formatScheduleDateTime(createdAt)}`}</small>
    </section>
  )
}

const ACTION_HEADING: Readonly<Record<ScheduleChange['action'], string>> = {
  created: 'Scheduled',
  updated: 'Schedule updated',
  cancelled: 'Schedule cancelled',
  restored: 'Schedule restored',
}

/** What an agent has planned, and when it comes next. */
export function ScheduleChangeCard({ change }: { change: ScheduleChange }) {
  const { scheduleId, action, status, title, kind, recurrence, nextRun, timezone } = change
  const open = useOpenSchedule(scheduleId)
  const isCancelled = action === 'cancelled' || status === 'cancelled'
  const nowMs = useClock(true, MINUTE_MS)
  const heading = ACTION_HEADING[action]
  return (
    <section
      className={classNames(
        'message-output message-output--card',
        isCancelled && 'message-output--over',
      )}
      aria-label={`${heading}: ${title || 'schedule'}`}
    >
      <CalendarClock />
      <h3>{heading}</h3>
      <b>{title || UNTITLED}</b>
      <small>{describeScheduleInZone(kind, recurrence, nextRun, timezone)}</small>
      {nextRun && !isCancelled && (
        <small>
          {`Next run ${relativeTimeUntil(nextRun, nowMs)} · ${formatScheduleDateTime(nextRun)}`}
        </small>
      )}
      <div className="message-output-actions">
        <Button onClick={open}>View schedule</Button>
      </div>
    </section>
  )
}
