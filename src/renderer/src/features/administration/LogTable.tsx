import type { ReactNode } from 'react'
import { classNames } from '@renderer/kit/controls/classNames'
import { dateAndTime } from '@renderer/kit/lib/dateAndTime'
import './LogTable.css'

interface LogTableProps {
  /** Says how wide the columns are. */
  className: string
  columns: readonly string[]
  isLoading?: boolean
  /** A row for each event, with a cell for each column. */
  children: ReactNode
}

/** What has happened on the deployment. */
export const LogTable = ({ className, columns, isLoading, children }: LogTableProps) => (
  <table className={classNames('log-table', className)} aria-busy={isLoading}>
    <thead>
      <tr>
        {columns.map((column) => (
          <th key={column} scope="col">
            {column}
          </th>
        ))}
      </tr>
    </thead>
    <tbody>{children}</tbody>
  </table>
)

/** The time of an event, as it came where that is none. */
export function LogTime({ at }: { at: string }) {
  const time = new Date(at)
  return <time dateTime={at}>{Number.isNaN(time.getTime()) ? at : dateAndTime.format(time)}</time>
}
