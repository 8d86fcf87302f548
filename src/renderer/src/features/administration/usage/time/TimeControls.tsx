/*
 * Lets somebody choose the time and the grouping of a report, and shows the days the current
 * report covers. Presets, grouping and clearing ask at once, while "Custom" only opens a form
 * whose dates are asked for when applied. The query says what was asked and the report says what
 * was answered, so the scope line and the suggested dates are missing or empty until a report is
 * there.
 */
import { useRef, useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { SegmentedControl } from '@renderer/kit/controls/SegmentedControl'
import type { Days, UsageQuery } from '@renderer/services/loomwell/admin/usageReports'
import { lastDayOf, rangeLabel } from '../dates'
import { CustomRangeForm } from './CustomRangeForm'
import './TimeControls.css'
import { TimeRangeButton } from './TimeRangeButton'
import type { ChosenDays } from './timeRanges'

/** What a report tells of its time, once it is there. */
export interface ReportTime {
  range: Days
  timezone: string
  current_day?: string | null
}

interface TimeControlsProps {
  query: UsageQuery
  report: ReportTime | null
  onAsk(query: UsageQuery): void
  onClear(): void
}

/** Of which days a report is. The deployment knows them; own dates count once they are applied. */
export function TimeControls({ query, report, onAsk, onClear }: TimeControlsProps) {
  const trigger = useRef<HTMLButtonElement>(null)
  /** The form for own dates, begun anew whenever "Custom" is chosen. */
  const [form, setForm] = useState<{ opening: number; suggested: ChosenDays } | null>(null)

  // The form holds the focus and is about to vanish, so the focus goes back to the time button;
  // otherwise a keyboard user would lose their place.
  function closeForm() {
    setForm(null)
    trigger.current?.focus()
  }

  return (
    <>
      <div className="usage-controls">
        <TimeRangeButton
          ref={trigger}
          query={query}
          onChoose={(preset) => {
            if (preset) {
              setForm(null)
              onAsk(preset)
            } else {
              // The counter is the form's key. Choosing "Custom" while the form is open goes from
              // 1 to 2 and remounts it with fresh suggestions; after a close it starts at 1 again,
              // which is enough because the old form is already gone.
              setForm({ opening: (form?.opening ?? 0) + 1, suggested: daysOf(query, report) })
            }
          }}
        />
        <SegmentedControl
          ariaLabel="Group usage by"
          appearance="joined"
          value={query.groupBy}
          options={[
            { value: 'day', label: 'Day' },
            { value: 'month', label: 'Month' },
          ]}
          onChange={(groupBy) => onAsk({ ...query, groupBy })}
        />
        <Button
          variant="ghost"
          onClick={() => {
            setForm(null)
            onClear()
          }}
        >
          Clear filters
        </Button>
        {report && <ReportScope {...report} />}
      </div>
      {form && (
        <CustomRangeForm
          key={form.opening}
          suggested={form.suggested}
          today={report?.current_day}
          onApply={({ first, last }) => {
            closeForm()
            // Own dates keep the grouping in use, whereas a preset brings its own from queryFor.
            onAsk({ timeRange: 'custom', groupBy: query.groupBy, startDate: first, endDate: last })
          }}
          onCancel={closeForm}
        />
      )}
    </>
  )
}

/**
 * Applied own dates come first, as they are already inclusive and need no report. Otherwise the
 * report's range is used, whose end is the day after the last: an end of 2027-01-11 suggests
 * 2027-01-10.
 */
function daysOf(query: UsageQuery, report: ReportTime | null): ChosenDays {
  if (query.timeRange === 'custom') return { first: query.startDate, last: query.endDate }
  return report
    ? { first: report.range.start, last: lastDayOf(report.range) }
    : { first: '', last: '' }
}

/** Which days a report has counted, and where they begin and end. */
export const ReportScope = ({ range, timezone }: Pick<ReportTime, 'range' | 'timezone'>) => (
  <p className="usage-scope">
    {rangeLabel(range)} · {timezone}
    <span className="visually-hidden"> · All totals below use this range</span>
  </p>
)
