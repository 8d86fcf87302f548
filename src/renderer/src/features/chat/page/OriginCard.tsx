/*
 * Shows a card in place of a typed question, for a schedule that fired or a workflow that returned
 * its result.
 */
import type { StoredMessage } from '@renderer/features/transcript'
import { ScheduleFireCard } from '../outputs/ScheduleCards'
import { WorkflowResultOriginCard } from '../outputs/WorkflowResultOriginCard'

/** What has asked an agent when no person did. */
export function OriginCard({ message }: { message: StoredMessage }) {
  const { origin, originRef, createdAt } = message
  if (origin === 'schedule') {
    // The reference may be missing or of the other shape, so the field is tested before it is
    // read.
    const scheduleId = originRef && 'scheduleId' in originRef ? originRef.scheduleId : undefined
    return (
      <ScheduleFireCard
        title={originRef?.title ?? 'Schedule'}
        scheduleId={scheduleId}
        createdAt={createdAt}
      />
    )
  }
  // Whatever is no schedule ends here; without a workflow reference the card gets its title alone.
  const run = originRef && 'workflowId' in originRef ? originRef : undefined
  return (
    <WorkflowResultOriginCard
      title={originRef?.title || 'Workflow'}
      workflowId={run?.workflowId}
      runId={run?.workflowRunId}
      versionNumber={run?.versionNumber}
    />
  )
}
