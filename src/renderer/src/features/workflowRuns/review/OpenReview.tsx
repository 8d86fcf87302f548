/*
 * Shows one wait of a workflow run: the work it is about, former waits, drafts left over, and the
 * form that answers it. The draft lives under a key of run, node and wait, while
 * createReviewAnswer holds what was sent and what became of it. canAnswer weighs the review
 * against that state and so picks the form or a status line. A choice goes from ReviewForm through
 * choose to answer.choose, which saves, clears the sent draft and reads the review again. The
 * answer state lasts as long as the component is mounted, so another wait needs another key from
 * the caller.
 */
import { useEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { useDraft } from '@renderer/services/drafts/useDraft'
import { Button } from '@renderer/kit/controls/Button'
import { Disclosure } from '@renderer/kit/controls/Disclosure'
import { recoverFocus } from '@renderer/kit/controls/recoverFocus'
import { useSaving } from '@renderer/kit/lib/useSaving'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import type {
  WorkflowReview,
  WorkflowReviewChoice,
  WorkflowReviewRecord,
} from '@renderer/services/loomwell/workflows/runRecords'
import { usePlatform } from '@renderer/services/session/platform'
import { WorkflowMessage } from '../WorkflowMessage'
import {
  canAnswer,
  createReviewAnswer,
  hasArrived,
  pendingChoice,
  reviewDraftKey,
} from './createReviewAnswer'
import { ReviewContext } from './ReviewContext'
import { ReviewForm } from './ReviewForm'
import type { ReviewPanelProps } from './reviewedStep'

interface OpenReviewProps extends ReviewPanelProps {
  review: WorkflowReview
  /** The last reading went well. */
  isConfirmed: boolean
  refresh: () => Promise<void>
}

/** One wait of a run for its person. */
export function OpenReview(props: OpenReviewProps) {
  const { api, step, review, isConfirmed, refresh, onChanged, onOpenCurrentReview } = props
  // The first record is the current wait. There is none when the step has not been reached; the
  // draft key then uses 0.
  const latest = review.records[0]
  const [draft, writeDraft] = useDraft(reviewDraftKey(review, latest?.wait_seq ?? 0))
  const { clock } = usePlatform()
  // Made once per mount, because it holds the pending response and its idempotency keys. A new one
  // on a later render would forget that a response is still unconfirmed. It keeps the refresh and
  // writeDraft of the first render.
  const [answer] = useState(() =>
    createReviewAnswer({ api, clock, refresh, changeDraft: writeDraft }),
  )
  const state = useStore(answer.store)
  const { isSaving, error, setError } = useSaving({}, clock, answer.saving)
  const foot = useRef<HTMLElement>(null)
  // Failures of loading older records go to the same error line as those of the answer.
  const older = useOlderRecords(props, setError)

  const { submitted } = state
  const isOpen = canAnswer(review, state)
  // Starts equal to isOpen, so a review that is closed from the start does not pull the focus to
  // itself.
  const wasOpen = useRef(isOpen)
  useEffect(() => {
    // The pressed button has gone with the form.
    if (wasOpen.current && !isOpen) recoverFocus(foot.current)
    // Updated after the comparison; before it, the change from open to closed could not be
    // noticed.
    wasOpen.current = isOpen
  }, [isOpen])

  async function choose(choice: WorkflowReviewChoice) {
    // The owner hears of a change when the response was taken, not when it was refused or is still
    // unconfirmed.
    if (await answer.choose(choice, { review, isConfirmed, draft })) onChanged?.()
  }

  const body = useRef<HTMLDivElement>(null)
  // True from either source: the record may show the choice, or the response was taken here before
  // the review shows it.
  const isAnswered = Boolean(latest?.choice || submitted)
  useEffect(() => {
    // Brings the submitted response at the end of the body into view.
    if (isAnswered) body.current?.scrollTo({ top: body.current.scrollHeight })
  }, [isAnswered])

  // The rest of the review's own records comes first, then the pages loaded by hand, which reach
  // further back.
  const earlier = [...review.records.slice(1), ...older.records]
  // A draft is left over when the wait closed without a response from here, for instance because
  // the run moved on. One that equals the recorded response is not shown, since that text did
  // arrive.
  const isLeft = !isOpen && !submitted && draft !== '' && draft !== latest?.response_text
  // The panel was opened for a certain wait that can no longer be answered, yet the run waits for
  // a person. So another wait must be the current one, and a button can lead to it.
  const leadsOn =
    step.waitSeq !== undefined && !review.actionable && review.status === 'waiting_for_human'
  return (
    <>
      <div className="review-body" ref={body}>
        <p className="workflow-note">One response continues this Workflow Run</p>
        {latest ? (
          <ReviewContext record={latest} />
        ) : (
          <p className="workflow-note">This review step has not been reached.</p>
        )}
        {submitted && !latest?.choice && (
          <article aria-label="Submitted response">
            <h3>Submitted response</h3>
            <p className="review-words">{submitted.response_text || 'No text submitted.'}</p>
          </article>
        )}
        {isLeft && (
          <article aria-label="Unsent draft">
            <h3>Unsent draft · not submitted</h3>
            <p className="review-words">{draft}</p>
          </article>
        )}
        {earlier.map((record) => (
          <RetainedDraft key={record.wait_seq} review={review} record={record} />
        ))}
        {leadsOn && onOpenCurrentReview && (
          <Button onClick={onOpenCurrentReview}>Open current review</Button>
        )}
        {earlier.length > 0 && (
          <Disclosure label="Earlier reviews of this step">
            {earlier.map((record) => (
              <section key={record.wait_seq} className="review-earlier">
                <h3>{`Review ${record.pause_generation ?? ''}`}</h3>
                <ReviewContext record={record} />
              </section>
            ))}
          </Disclosure>
        )}
        {older.hasMore && (
          <Button waiting={older.isLoading} onClick={() => void older.load()}>
            {older.isLoading ? 'Loading…' : 'Load earlier reviews'}
          </Button>
        )}
      </div>
      <footer ref={foot} className="review-form" tabIndex={-1}>
        <div className="review-question" role="region" aria-label="Review question">
          <WorkflowMessage text={review.question ?? ''} />
        </div>
        {error && !hasArrived(review, state) && (
          <p className="review-error" role="alert">
            {error}
          </p>
        )}
        {isOpen ? (
          <ReviewForm
            review={review}
            draft={draft}
            onDraftChange={writeDraft}
            pendingChoice={pendingChoice(review, state)}
            isConfirmed={isConfirmed}
            isBusy={isSaving}
            onChoose={(choice) => void choose(choice)}
          />
        ) : (
          latest && (
            <p className="workflow-note" role="status">
              {stateLine(review, isAnswered)}
            </p>
          )
        )}
      </footer>
    </>
  )
}

/**
 * Joins up to three parts. An answered review with status running and current node "send" reads
 * "Response submitted · Workflow continuing · Current step: send". A status without wording of its
 * own is shown with its underscores as spaces.
 */
function stateLine({ status, current_node_id }: WorkflowReview, isAnswered: boolean): string {
  const state =
    status === 'queued' || status === 'running'
      ? 'Workflow continuing'
      : status === 'waiting_for_human'
        ? 'Review state changed · refresh to check the current step'
        : `Workflow ${status.replaceAll('_', ' ')}`
  const place = current_node_id ? ` · Current step: ${current_node_id}` : ''
  return `${isAnswered ? 'Response submitted · ' : ''}${state}${place}`
}

interface RetainedDraftProps {
  review: WorkflowReview
  record: WorkflowReviewRecord
}

/** What was written for a wait that ended meanwhile. */
function RetainedDraft({ review, record }: RetainedDraftProps) {
  // Read under the key of the earlier wait, not the current one, so the old words cannot slip into
  // the present answer.
  const [draft] = useDraft(reviewDraftKey(review, record.wait_seq))
  // Nothing to rescue when the draft is empty or is exactly what was sent.
  if (!draft || draft === record.response_text) return null
  return (
    <article aria-label="Retained draft">
      <h3>Earlier review draft · retained for copying, not sent to this step</h3>
      <p className="review-words">{draft}</p>
    </article>
  )
}

function useOlderRecords({ api, step, review }: OpenReviewProps, onError: (text: string) => void) {
  const [records, setRecords] = useState<readonly WorkflowReviewRecord[]>([])
  // Taken from the review at mount; later readings of the review do not move it. Null means that
  // nothing older is left, which also hides the button.
  const [cursor, setCursor] = useState(review.next_before_seq ?? null)
  const [isLoading, setIsLoading] = useState(false)

  async function load() {
    // A second call during a loading would ask with the same cursor and append the same page
    // twice.
    if (cursor === null || isLoading) return
    setIsLoading(true)
    try {
      const query = { nodeId: review.node_id, waitSeq: step.waitSeq, beforeSeq: cursor }
      const page = await api.review(step.runId, query)
      // Appended to the list held at that moment, so that pages stay in the order in which they
      // were loaded.
      setRecords((held) => [...held, ...page.records])
      setCursor(page.next_before_seq ?? null)
    } catch (failure) {
      // Records and cursor stay as they were, so the next press asks for the same page again.
      onError(formatLoomwellError(failure))
    } finally {
      setIsLoading(false)
    }
  }
  return { records, hasMore: cursor !== null, isLoading, load }
}
