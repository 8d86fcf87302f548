import type { ReactNode } from 'react'
import './WorkflowTable.css'

interface WorkflowTableProps {
  label: string
  columns: readonly string[]
  /** Only screen readers name the last column, which holds an arrow. */
  hasArrows?: boolean
  children: ReactNode
}

/** Workflows or runs, one a row. */
export const WorkflowTable = ({ label, columns, hasArrows, children }: WorkflowTableProps) => (
  <table className="workflow-table" aria-label={label}>
    <thead>
      <tr>
        {columns.map((column) => (
          <th key={column} scope="col">
            {column}
          </th>
        ))}
        {hasArrows && (
          <th scope="col">
            <span className="visually-hidden">Open</span>
          </th>
        )}
      </tr>
    </thead>
    <tbody>{children}</tbody>
  </table>
)
