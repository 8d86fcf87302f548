import { type ReactNode, useRef } from 'react'
import { SpokenAnswer, useFollowEnd } from '@renderer/features/transcript'
import { Button } from '@renderer/kit/controls/Button'
import { ErrorBanner } from '@renderer/kit/controls/ErrorBanner'
import './BuilderPanel.css'

interface BuilderPanelProps {
  label: string
  /** Stands above the conversation. */
  header?: ReactNode
  /** Names the conversation for assistive technology. */
  logLabel?: string
  /** How many messages there are: another one is always shown, what grows only to whoever reads the end. */
  count: number
  isWorking: boolean
  error?: string
  /** Absent where asking again is of no use. */
  onRetry?(): void
  /** A `BuilderComposer`. */
  composer: ReactNode
  /** `BuilderRequest`, `BuilderAnswer`, `BuilderSteps` and whatever else the Builder tells. */
  children: ReactNode
}

/** A chat in which an agent builds what stands beside it. */
export function BuilderPanel({
  label,
  header,
  logLabel,
  count,
  isWorking,
  error,
  onRetry,
  composer,
  children,
}: BuilderPanelProps) {
  const scroller = useRef<HTMLDivElement>(null)
  const content = useRef<HTMLDivElement>(null)
  useFollowEnd(scroller, content, count)
  return (
    <section className="builder-panel" aria-label={label}>
      {header}
      <div ref={scroller} className="builder-scroller">
        <SpokenAnswer
          status={isWorking && 'Working'}
          transcript={content}
          findAnswer={answerOfBuilder}
        />
        <div ref={content} className="builder-log" role="log" aria-live="off" aria-label={logLabel}>
          {children}
        </div>
      </div>
      <div className="builder-foot">
        {error && (
          <ErrorBanner message={error}>
            {onRetry && (
              <Button variant="link" onClick={onRetry}>
                Retry
              </Button>
            )}
          </ErrorBanner>
        )}
        {composer}
      </div>
    </section>
  )
}

/** What it said to the newest request, and why it went no further. */
function answerOfBuilder(log: HTMLElement): HTMLElement[] {
  const parts = Array.from(
    log.querySelectorAll<HTMLElement>(
      '.user-message, .builder-answer, .builder-step--failed, .builder-step--stopped',
    ),
  )
  return parts.slice(parts.findLastIndex((part) => part.matches('.user-message')) + 1)
}
