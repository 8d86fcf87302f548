/*
 * Lays out one schedule with its title, timing, runs and instructions. It keeps no state: the
 * buttons call the callbacks, and the busy flag and error come from outside. A cancelled schedule
 * offers to revert the cancellation where others offer to delete.
 */
import { Pencil, RotateCcw, Trash2 } from 'lucide-react'
import { MarkdownMessage } from '@renderer/features/markdown'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { systemZone } from '@renderer/kit/lib/localFormat'
import type { Schedule } from '@renderer/services/loomwell/schedules/scheduleClient'
import {
  describeScheduleInZone,
  formatScheduleDateTime,
} from '@renderer/services/loomwell/schedules/scheduleText'
import './ScheduleDetailPanel.css'

interface ScheduleDetailPanelProps {
  schedule: Schedule
  /**
   * Puts all the buttons into their waiting state together, not just the one that was pressed.
   */
  isBusy: boolean
  /**
   * Empty when there is nothing to report; no alert is drawn then.
   */
  error: string
  onEdit(): void
  onDelete(): void
  onRevert(): void
}

/**
 * A status that is not listed gives undefined, and the next run then shows its time.
 */
const OVER: Record<string, string> = { cancelled: 'Cancelled', completed: 'Completed' }

/** What a schedule asks the agent, and when. */
export function ScheduleDetailPanel(props: ScheduleDetailPanelProps) {
  // Only the next run is given the word from OVER, so a cancelled schedule still shows when it
  // last ran.
  const { schedule, isBusy, error, onEdit, onDelete, onRevert } = props
  const { title, prompt, kind, recurrence, timezone, status, next_run, last_run_at } = schedule
  return (
    <div className="schedule-detail">
      <header>
        <div>
          <h2>{title}</h2>
          <p>{describeScheduleInZone(kind, recurrence, next_run, timezone)}</p>
        </div>
        <Tool label="Edit schedule" isBusy={isBusy} onPress={onEdit}>
          <Pencil />
        </Tool>
        {status === 'cancelled' ? (
          <Tool label="Revert cancellation" isBusy={isBusy} onPress={onRevert}>
            <RotateCcw />
          </Tool>
        ) : (
          <Tool label="Delete schedule" isBusy={isBusy} onPress={onDelete}>
            <Trash2 />
          </Tool>
        )}
      </header>
      {error && <FormMessage role="alert">{error}</FormMessage>}
      <dl className="schedule-runs">
        <Run label="Next run" time={next_run} over={OVER[status]} timezone={timezone} />
        <Run label="Last run" time={last_run_at} timezone={timezone} />
      </dl>
      <h3>Instructions</h3>
      <MarkdownMessage text={prompt} preserveSourceText />
    </div>
  )
}

interface RunProps {
  label: string
  time: Schedule['next_run']
  /** In place of a time that will not come. */
  over?: string
  /**
   * The zone that the schedule goes by, needed only to tell whether it differs from that of this
   * computer.
   */
  timezone: string
}

/** By the clocks of this computer, and says so where the schedule goes by others. */
function Run({ label, time, over, timezone }: RunProps) {
  // A schedule in Asia/Tokyo seen on a computer in Europe/Paris is labelled "Next run, your time".
  // The addition is left out when there is no time or when a word such as "Cancelled" stands in
  // its place.
  const isElsewhere = timezone !== systemZone()
  return (
    <div>
      <dt>{time && !over && isElsewhere ? `${label}, your time` : label}</dt>
      <dd>{over ?? formatScheduleDateTime(time)}</dd>
    </div>
  )
}

interface ToolProps {
  label: string
  isBusy: boolean
  onPress(): void
  children: React.ReactNode
}

/**
 * The button shows only an icon, so the label serves both as its accessible name and as its
 * tooltip.
 */
const Tool = ({ label, isBusy, onPress, children }: ToolProps) => (
  <IconButton
    variant="borderless"
    aria-label={label}
    title={label}
    waiting={isBusy}
    onClick={onPress}
  >
    {children}
  </IconButton>
)
