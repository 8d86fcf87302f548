import { useStore } from 'zustand'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import type { AgentRuns } from './agentRunsState'
import './RunsNotice.css'

/** The one line that says what went wrong, or what was done. */
export function RunsNotice({ runs }: { runs: AgentRuns }) {
  const { error, isRefused, notice } = useStore(runs.store)
  if (!error && !notice) return null
  return (
    <div className="runs-notice">
      {error ? (
        <ReadFailure text={error} tone={isRefused ? 'danger' : 'quiet'} onRetry={runs.retry} />
      ) : (
        <p role="status">{notice}</p>
      )}
    </div>
  )
}
