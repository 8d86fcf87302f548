/*
 * Tells people what the events alone do not: that the server is too old, that an update failed,
 * that loading goes on, that nothing was found or that more can be loaded. The checks run in that
 * order and the first that applies wins, so their order decides what is said. `ConnectCalendar`
 * replaces the whole view instead.
 */
import { CalendarPlus } from 'lucide-react'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { Button } from '@renderer/kit/controls/Button'
import { classNames } from '@renderer/kit/controls/classNames'
import { EmptyNote } from '@renderer/kit/controls/EmptyNote'
import { useSettingsNavigation } from '@renderer/services/workspace/useSettingsNavigation'
import type { CalendarReading } from './reading/useCalendarReading'

interface CalendarStatusProps {
  reading: CalendarReading
  /** The days on screen have any. */
  hasEvents: boolean
  /** Stands where the rows of a list would begin if there were any. */
  isList: boolean
}

/** What people have to know besides the events: one thing at a time. */
export function CalendarStatus({ reading, hasEvents, isList }: CalendarStatusProps) {
  const className = classNames('calendar-status', isList && !hasEvents && 'is-first')
  const { error, hasFailed, hasMore, isAnswered, sources } = reading
  if (reading.isUnsupported) {
    return (
      <p className={className} role="status">
        Calendar needs a newer Loomwell server. Your other destinations are still available.
      </p>
    )
  }
  // Comes before the loading check, or a failure without any answer would be announced as loading
  // for as long as it lasts.
  if (error || hasFailed) {
    return (
      <div className={className}>
        <ReadFailure
          text="Could not update your calendar. Saved events may be out of date."
          retry="Try again"
          onRetry={reading.retry}
        />
      </div>
    )
  }
  // Past this point `sources` is there, which the search for a selected one below relies on.
  if (!isAnswered || !sources) {
    return (
      <p className="visually-hidden" role="status">
        Loading your calendar…
      </p>
    )
  }
  // Events with nothing more to load need no words. With events and more pages only the button is
  // left; without events the text stands too, above the button if there are more.
  if (hasEvents && !hasMore) return null
  return (
    <div className={className}>
      {!hasEvents && (
        <p role="status">
          {emptyText(
            sources.some(({ selected }) => selected),
            hasMore,
          )}
        </p>
      )}
      {hasMore && (
        <Button loading={reading.isReadingMore} onClick={reading.readMore}>
          Load more events
        </Button>
      )}
    </div>
  )
}

/**
 * A missing selection goes first, because loading more pages would not help there. With `hasMore`
 * the text speaks of the loaded pages only, as later ones may still hold events.
 */
function emptyText(hasSource: boolean, hasMore: boolean): string {
  if (!hasSource) return 'Select a calendar to see its events.'
  return hasMore
    ? 'No matching events on the loaded pages. Load more to check this window.'
    : 'No events in this window.'
}

/** In place of a calendar that nobody has connected. */
export function ConnectCalendar() {
  const { openSettings } = useSettingsNavigation()
  return (
    <EmptyNote icon={<CalendarPlus />} title={<h2>Connect your calendar</h2>}>
      <p>
        Connect Google or Microsoft in Apps. If already connected, your first sync is being
        prepared.
      </p>
      <Button variant="primary" onClick={() => openSettings('apps')}>
        Open Apps
      </Button>
    </EmptyNote>
  )
}
