import { TurnWorkChain } from '@renderer/features/transcript'
import { Disclosure } from '@renderer/kit/controls/Disclosure'
import { dateAndTime } from '@renderer/kit/lib/dateAndTime'
import type {
  WorkflowNodeAttempt,
  WorkflowReviewRecord,
} from '@renderer/services/loomwell/workflows/runRecords'
import { workflowNodeWorkHistory } from '../recordedWork'
import { WorkflowMessage } from '../WorkflowMessage'

/** What the step before has brought, and what the person said to it. */
export function ReviewContext({ record }: { record: WorkflowReviewRecord }) {
  const { predecessor, choice, response_text, submitted_at } = record
  const time = submitted_at ? ` · ${dateAndTime.format(new Date(submitted_at))}` : ''
  return (
    <>
      <article aria-label="Preceding Agent output">
        <h3>Preceding Agent output</h3>
        <WorkflowMessage text={predecessor?.output_message ?? ''} />
      </article>
      <Disclosure label="Recorded work">
        <RecordedWork attempt={predecessor ?? {}} />
      </Disclosure>
      {choice && (
        <article aria-label="Submitted response">
          <h3>{`Owner response · ${choice}${time}`}</h3>
          <p className="review-words">{response_text || 'No text submitted.'}</p>
        </article>
      )}
    </>
  )
}

function RecordedWork({ attempt }: { attempt: WorkflowNodeAttempt }) {
  const { work_history: work } = attempt
  if (work?.version !== 1)
    return <p className="workflow-note">Work history was not recorded for this attempt.</p>
  return (
    <>
      <TurnWorkChain history={workflowNodeWorkHistory(attempt)} />
      {work.truncated && <p className="workflow-note">Some recorded work is unavailable.</p>}
    </>
  )
}
