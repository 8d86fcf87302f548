import { Button } from '@renderer/kit/controls/Button'
import type { AgentRuns, AgentRunsState } from './agentRunsState'
import './RunsNotice.css'

interface RunsNoticeProps extends Pick<AgentRunsState, 'error' | 'notice'> {
  runs: AgentRuns
}

/** The one line that says what went wrong, or what was done. */
export function RunsNotice({ error, notice, runs }: RunsNoticeProps) {
  if (!error && !notice) return null
  return (
    <div
      className={error ? 'runs-notice runs-notice--error' : 'runs-notice'}
      role={error ? 'alert' : 'status'}
      aria-live="polite"
    >
      <span>{error || notice}</span>
      {error && (
        <Button size="xs" onClick={runs.reload}>
          Retry
        </Button>
      )}
    </div>
  )
}
