/*
 * Shows schedules as cards that can be selected, narrowed by a filter on their status.
 * ScheduleList decides between loading, none at all, none that match, and the cards; ScheduleCard
 * draws a single one. Nothing is stored here: filter and selection come in as props, and clicks go
 * out through the callbacks.
 */
import { CalendarClock } from 'lucide-react'
import { EmptyNote } from '@renderer/kit/controls/EmptyNote'
import { Button } from '@renderer/kit/controls/Button'
import { ListItemCard } from '@renderer/kit/controls/ListItemCard'
import { StatusPill } from '@renderer/kit/controls/StatusPill'
import { dayAndTime } from '@renderer/kit/lib/dateAndTime'
import { plainWords } from '@renderer/kit/lib/plainWords'
import type { Schedule } from '@renderer/services/loomwell/schedules/scheduleClient'
import { describeScheduleCadence } from '@renderer/services/loomwell/schedules/scheduleText'
import './ScheduleList.css'
import { ALL_STATUSES, SCHEDULE_STATUSES } from './scheduleStatuses'

interface ScheduleListProps {
  /** Null until they have been read. */
  schedules: readonly Schedule[] | null
  /**
   * Values of the statuses to show. A status that ALL_STATUSES lacks is shown even if it isn't in
   * here.
   */
  visible: readonly string[]
  selectedId: string | null
  onVisible(statuses: readonly string[]): void
  onSelect(id: string): void
  onCreate(): void
}

/** The schedules of the person, in the order of the deployment. */
export function ScheduleList(props: ScheduleListProps) {
  const { schedules, visible, selectedId, onVisible, onSelect, onCreate } = props
  if (!schedules) return <p className="schedule-list-note is-loading">Loading schedules…</p>
  if (schedules.length === 0) {
    return (
      <EmptyNote isInList icon={<CalendarClock />} title={<h2>No schedules yet</h2>}>
        <p>
          Set up a schedule and the agent runs it for you — once, or on a recurring cadence — right
          in a chat you can open any time.
        </p>
        <Button onClick={onCreate}>New schedule</Button>
      </EmptyNote>
    )
  }
  // Nobody can switch off a status that the filter doesn't know.
  const shown = schedules.filter(
    ({ status }) => visible.includes(status) || !ALL_STATUSES.includes(status),
  )
  // Schedules exist here, but each has a known status that is switched off, so ALL_STATUSES is
  // sure to bring them back.
  if (shown.length === 0) {
    return (
      <div className="schedule-list-note">
        <p>No schedules match this filter.</p>
        <Button onClick={() => onVisible(ALL_STATUSES)}>Show all</Button>
      </div>
    )
  }
  // The cards have no element around them and become direct children of whatever holds the list.
  return shown.map((schedule) => (
    <ScheduleCard
      key={schedule.id}
      schedule={schedule}
      isSelected={schedule.id === selectedId}
      onSelect={() => onSelect(schedule.id)}
    />
  ))
}

interface ScheduleCardProps {
  schedule: Schedule
  isSelected: boolean
  onSelect(): void
}

function ScheduleCard({ schedule, isSelected, onSelect }: ScheduleCardProps) {
  const { title, kind, recurrence, status, next_run } = schedule
  // Parsing '' gives NaN, so a missing time and a cancelled schedule end alike: no next run is
  // shown, even if a cancelled one still carries a time.
  const nextRun = status === 'cancelled' ? NaN : Date.parse(next_run ?? '')
  // The empty object keeps an unknown status from throwing. Its tone is then undefined, and its
  // label comes from plainWords, as 'On hold' does from 'on_hold'.
  const { label, tone } = SCHEDULE_STATUSES.find(({ value }) => value === status) ?? {}
  return (
    <ListItemCard selected={isSelected} tooltip={title} onSelect={onSelect}>
      <span className="schedule-card-title">
        <b>{title}</b>
        <StatusPill tone={tone}>{label ?? plainWords(status)}</StatusPill>
      </span>
      <span className="schedule-card-times">
        <span>{describeScheduleCadence(kind, recurrence, next_run)}</span>
        {!Number.isNaN(nextRun) && <time>Next: {dayAndTime.format(nextRun)}</time>}
      </span>
    </ListItemCard>
  )
}
