/*
 * Shows one record of a review: the preceding output, its recorded work behind a disclosure, and
 * the response if one was given. OpenReview uses it for the current wait and for earlier ones
 * alike.
 */
import { Disclosure } from '@renderer/kit/controls/Disclosure'
import { dateAndTime } from '@renderer/kit/lib/dateAndTime'
import type { WorkflowReviewRecord } from '@renderer/services/loomwell/workflows/runRecords'
import { AttemptWork } from '../AttemptWork'
import { WorkflowMessage } from '../WorkflowMessage'

/** What the step before has brought, and what the person said to it. */
export function ReviewContext({ record }: { record: WorkflowReviewRecord }) {
  // The predecessor may be missing; an empty text and an empty attempt then stand in for it. A
  // choice marks the record as answered, even when the response text is empty.
  const { predecessor, choice, response_text, submitted_at } = record
  // Without a submission time the heading ends after the choice, with no dangling separator.
  const time = submitted_at ? ` · ${dateAndTime.format(new Date(submitted_at))}` : ''
  return (
    <>
      <article aria-label="Preceding Agent output">
        <h3>Preceding Agent output</h3>
        <WorkflowMessage text={predecessor?.output_message ?? ''} />
      </article>
      <Disclosure label="Recorded work">
        <AttemptWork attempt={predecessor ?? {}} truncated="Some recorded work is unavailable." />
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
