import { classNames } from '@renderer/kit/controls/classNames'
import { dateAndTime } from '@renderer/kit/lib/dateAndTime'
import type { SecurityLogEvent } from '@renderer/services/loomwell/access/accessRecords'

const COLUMNS = ['Time', 'Event', 'Outcome', 'Actor', 'Target', 'Revision', 'Details']
const BAD_OUTCOMES = ['denied', 'failed']

interface SecurityLogTableProps {
  events: readonly SecurityLogEvent[]
  isLoading: boolean
}

/** Columns to scan, with the details below. */
export const SecurityLogTable = ({ events, isLoading }: SecurityLogTableProps) => (
  <table className="log-table" aria-busy={isLoading}>
    <thead>
      <tr>
        {COLUMNS.map((column) => (
          <th key={column} scope="col">
            {column}
          </th>
        ))}
      </tr>
    </thead>
    <tbody>
      {events.map((event) => (
        <EventRow key={event.id} {...event} />
      ))}
    </tbody>
  </table>
)

function EventRow(event: SecurityLogEvent) {
  const { actor_user_id, event_name, metadata, occurred_at, outcome, revision, target_id } = event
  const time = new Date(occurred_at)
  const details = Object.entries(metadata ?? {}).map(([key, value]) => `${key}: ${textOf(value)}`)
  return (
    <tr>
      <td>
        <time dateTime={occurred_at}>
          {Number.isNaN(time.getTime()) ? occurred_at : dateAndTime.format(time)}
        </time>
      </td>
      <td className="log-event" title={event_name}>
        {event_name}
      </td>
      <td className={classNames(BAD_OUTCOMES.includes(outcome) && 'log-refused')}>{outcome}</td>
      <td title={actor_user_id ?? undefined}>{actor_user_id || '—'}</td>
      <td title={target_id ?? undefined}>{target_id || '—'}</td>
      <td>{revision ?? '—'}</td>
      <td className={classNames('log-details', details.length === 0 && 'log-details--none')}>
        {details.join(' · ') || '—'}
      </td>
    </tr>
  )
}

const textOf = (value: unknown) => (typeof value === 'string' ? value : JSON.stringify(value))
