/*
 * Turns the state of a comparison into what people see: the lines read so far, a loading note, a
 * failure with a retry, or a button for more. The parts are independent, so lines already read
 * stay in view while a later page loads or after it failed. The comparison has to be started by
 * whoever owns it; nothing here starts it.
 */
import { CircleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { useStore } from 'zustand'
import { Button } from '@renderer/kit/controls/Button'
import { classNames } from '@renderer/kit/controls/classNames'
import './ComparisonView.css'
import type { Comparison } from './createComparison'
import { UnifiedTextDiff } from './UnifiedTextDiff'

interface ComparisonViewProps {
  comparison: Comparison
  /** Shown where the deployment cannot compare. */
  fallback?: ReactNode
  compact?: boolean
}

/** Draws a comparison as far as it was read. */
export function ComparisonView({ comparison, fallback, compact }: ComparisonViewProps) {
  const { comparison: result, isLoading, failure } = useStore(comparison.store)
  // Not offered after a failure, where Retry takes its place: loading more would first move the
  // cursor, while a retry asks for the same page again.
  const hasMore = result && !result.complete && !isLoading && !failure
  return (
    <section
      className={classNames('comparison-view', compact && 'comparison-view--compact')}
      aria-label="Saved content comparison"
    >
      {result && <UnifiedTextDiff comparison={result} compact={compact} />}
      {failure?.isUnavailable && fallback && (
        <>
          <p>Showing selected saved content instead.</p>
          {fallback}
        </>
      )}
      {isLoading && (
        <p role="status" className="comparison-loading">
          Loading changes…
        </p>
      )}
      {failure && (
        <div className="comparison-failure">
          <CircleAlert aria-hidden="true" />
          <p role="alert">{failure.message}</p>
          <Button size="xs" onClick={comparison.retry}>
            Retry
          </Button>
        </div>
      )}
      {hasMore && (
        <Button size="xs" variant="ghost" onClick={comparison.loadMore}>
          Show more changes
        </Button>
      )}
    </section>
  )
}
