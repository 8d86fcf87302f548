import { TurnWorkChain } from '@renderer/features/transcript'
import type { WorkflowNodeAttempt } from '@renderer/services/loomwell/workflows/runRecords'
import { workflowNodeWorkHistory } from './recordedWork'

interface AttemptWorkProps {
  attempt: WorkflowNodeAttempt
  /** What people read where a part of it was not kept. */
  truncated: string
}

/** What an agent did at its step, as far as it was recorded. */
export function AttemptWork({ attempt, truncated }: AttemptWorkProps) {
  const { work_history: work } = attempt
  if (work?.version !== 1)
    return <p className="workflow-note">Work history was not recorded for this attempt.</p>
  return (
    <>
      <TurnWorkChain history={workflowNodeWorkHistory(attempt)} />
      {work.truncated && <p className="workflow-note">{truncated}</p>}
    </>
  )
}
