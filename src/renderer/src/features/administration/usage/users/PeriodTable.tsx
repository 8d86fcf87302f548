/*
 * Draws one row for each period and one column for each entry in the columns the caller supplies,
 * so the same markup can serve different kinds of usage. A cell is the column's count for that
 * period, passed through formatCount. Periods appear in the order in which they are given.
 */
import type { Period } from '@renderer/services/loomwell/admin/usageReports'
import { formatCount, rangeLabel } from '../dates'
import './usageTable.css'

interface PeriodTableProps<Each> {
  periods: readonly Each[]
  /**
   * The label heads the column and is also its React key, so the labels of one table must differ.
   */
  columns: readonly { label: string; countOf(period: Each): number }[]
  /** Marks the period that is still in progress. */
  liveMark: string
}

/** What one user has used, period by period. */
export const PeriodTable = <Each extends Period>(props: PeriodTableProps<Each>) => (
  <div className="usage-table-frame usage-periods">
    <table className="usage-table">
      <thead>
        <tr>
          <th scope="col">Period</th>
          {props.columns.map(({ label }) => (
            <th key={label} scope="col">
              {label}
            </th>
          ))}
        </tr>
      </thead>
      <tbody>
        {props.periods.map((period) => (
          <tr key={period.start}>
            <td>
              {rangeLabel(period)}
              {period.live && <span className="settings-tag">{props.liveMark}</span>}
            </td>
            {props.columns.map(({ label, countOf }) => (
              <td key={label}>{formatCount(countOf(period))}</td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  </div>
)
