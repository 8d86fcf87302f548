/*
 * Shows a loading line, the finished summary, or a message on the state with the earlier summary
 * below it where there is one. The checks run in that order, so loading hides everything else.
 * Ticks and retries go up through the callbacks, and the new text or state has to come back
 * through the props.
 */
import { RefreshCw } from 'lucide-react'
import { useId } from 'react'
import type { RecordingSummaryState } from '@shared/bridge'
import { MarkdownMessage } from '@renderer/features/markdown'
import { Button } from '@renderer/kit/controls/Button'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { Spinner } from '@renderer/kit/controls/Spinner'
import { parseActionPoints } from './actionPoints'
import './RecordingSummary.css'
import { canRetry, REGENERATING, stateMessage } from './summaryState'

interface RecordingSummaryPanelProps {
  state?: RecordingSummaryState
  summary: string
  /** With the names that somebody has given the speakers. */
  actionPoints: string
  isLoading: boolean
  onToggleAction(index: number, isDone: boolean): void
  onRetry(): void
}

/** The summary of a recording with its state and action points. */
export function RecordingSummaryPanel({
  state,
  summary,
  actionPoints,
  isLoading,
  onToggleAction,
  onRetry,
}: RecordingSummaryPanelProps) {
  // No state at all counts as not started, and stateMessage then gives its last, general answer.
  const status = state?.status ?? 'not_started'
  const hasSummary = summary.trim() !== ''
  if (isLoading) return <p className="recording-state is-loading">Loading Summary…</p>
  // A ready state with a blank summary does not end here: it goes on to the message below and is
  // shown there as a failure.
  if (status === 'ready' && hasSummary) {
    return <SummaryText {...{ summary, actionPoints, onToggleAction }} />
  }

  // A stale summary is by itself a previous one, while a failure has one only if the state says
  // so.
  const isPrevious = status === 'stale' || (status === 'failed' && state?.hasPreviousSummary)
  // Stale alone does not mean that work is going on; only this exact message does. canRetry
  // compares with the same constant, so the spinner and the retry button are not shown together.
  const isWorking = status === 'pending' || (status === 'stale' && state?.message === REGENERATING)
  // Ready gets this far only when the summary is blank.
  const hasFailed = status === 'failed' || status === 'ready'
  return (
    <>
      <div className="recording-state">
        {isWorking && <Spinner />}
        <FormMessage tone={hasFailed ? 'danger' : 'neutral'}>{stateMessage(state)}</FormMessage>
        {canRetry(state) && (
          <Button aria-label="Retry meeting Recording Summary" onClick={onRetry}>
            <RefreshCw />
            Retry Summary
          </Button>
        )}
      </div>
      {isPrevious && hasSummary && (
        <section className="recording-previous" aria-label="Previous Summary">
          <h2>Previous Summary (stale)</h2>
          <SummaryText summary={summary} actionPoints={actionPoints} />
        </section>
      )}
    </>
  )
}

interface SummaryTextProps {
  summary: string
  actionPoints: string
  /**
   * Left out for a previous summary, whose checkboxes are then disabled.
   */
  onToggleAction?(index: number, isDone: boolean): void
}

const SummaryText = ({ summary, actionPoints, onToggleAction }: SummaryTextProps) => (
  <div className="recording-summary">
    <MarkdownMessage text={summary} />
    {actionPoints.trim() && (
      <RecordingActionPoints actionPoints={actionPoints} onToggle={onToggleAction} />
    )}
  </div>
)

interface RecordingActionPointsProps {
  actionPoints: string
  /** Without it the action points cannot be ticked. */
  onToggle?(index: number, isDone: boolean): void
}

function RecordingActionPoints({ actionPoints, onToggle }: RecordingActionPointsProps) {
  const titleId = useId()
  return (
    <aside className="recording-action-points" aria-labelledby={titleId}>
      <h2 id={titleId}>Action Points</h2>
      {parseActionPoints(actionPoints).map((line, place) => {
        // Owners and plain text have no index or tick, so they are drawn first and only actions
        // reach the checkbox below.
        if (line.kind !== 'action') {
          const Line = line.kind === 'owner' ? 'h3' : 'p'
          return <Line key={place}>{line.text}</Line>
        }
        return (
          <label key={place}>
            <input
              type="checkbox"
              checked={line.isDone}
              disabled={!onToggle}
              onChange={({ target }) => onToggle?.(line.index, target.checked)}
            />
            <span>{line.text}</span>
          </label>
        )
      })}
    </aside>
  )
}
