/*
 * Renders security events as rows of a log table, in the order in which they arrive.
 * SecurityLogTable hands each event's fields to EventRow as props, and EventRow flattens the
 * free-form metadata into one line of text.
 */
import { classNames } from '@renderer/kit/controls/classNames'
import type { SecurityLogEvent } from '@renderer/services/loomwell/access/accessRecords'
import { LogTable, LogTime } from '../../LogTable'

const COLUMNS = ['Time', 'Event', 'Outcome', 'Actor', 'Target', 'Revision', 'Details']
/**
 * An outcome outside this list is shown without the failure class.
 */
const BAD_OUTCOMES = ['denied', 'failed']

interface SecurityLogTableProps {
  events: readonly SecurityLogEvent[]
  isLoading: boolean
}

/** Columns to scan, with the details below. */
export const SecurityLogTable = ({ events, isLoading }: SecurityLogTableProps) => (
  <LogTable className="security-log" columns={COLUMNS} isLoading={isLoading}>
    {events.map((event) => (
      <EventRow key={event.id} {...event} />
    ))}
  </LogTable>
)

function EventRow(event: SecurityLogEvent) {
  const { actor_user_id, event_name, metadata, occurred_at, outcome, revision, target_id } = event
  // Null metadata counts as empty, so the cell gets a dash and the none class; { level: 'reader',
  // count: 2 } becomes "level: reader · count: 2".
  const details = Object.entries(metadata ?? {}).map(([key, value]) => `${key}: ${textOf(value)}`)
  return (
    <tr>
      <td>
        <LogTime at={occurred_at} />
      </td>
      <td className="log-event" title={event_name}>
        {event_name}
      </td>
      <td className={classNames(BAD_OUTCOMES.includes(outcome) && 'log-failure')}>{outcome}</td>
      <td title={actor_user_id ?? undefined}>{actor_user_id || '—'}</td>
      <td title={target_id ?? undefined}>{target_id || '—'}</td>
      <td>{revision ?? '—'}</td>
      <td className={classNames('log-details', details.length === 0 && 'log-details--none')}>
        {details.join(' · ') || '—'}
      </td>
    </tr>
  )
}

/**
 * Strings skip JSON.stringify, which would put quotation marks around them.
 */
const textOf = (value: unknown) => (typeof value === 'string' ? value : JSON.stringify(value))
