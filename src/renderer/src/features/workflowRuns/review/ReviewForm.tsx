/*
 * Offers the choices of a review as buttons, with a text field above them when the review requires
 * words. It keeps no state of its own: draft, pending choice and busy flag come from OpenReview,
 * and typing and choosing go back through callbacks. whyNotChosen gives the reason that blocks a
 * button, and createReviewAnswer applies the same function again before it sends. Each button is
 * tied to the preceding output, so that consent holds for the text that was on screen.
 */
import { ArrowRight } from 'lucide-react'
import { ConsentButton } from '@renderer/kit/controls/ConsentButton'
import { TextArea } from '@renderer/kit/controls/TextField'
import type { WorkflowReviewChoice } from '@renderer/services/loomwell/workflows/runRecords'
import { type SeenReview, whyNotChosen } from './createReviewAnswer'

/**
 * Limits what can be typed. A shorter response can still be refused as too large together with the
 * preceding work; refusedReview words that case.
 */
const LONGEST_RESPONSE = 65_536

interface ReviewFormProps extends SeenReview {
  onDraftChange: (draft: string) => void
  /** Nobody knows yet whether this one has arrived: only the same can be sent again. */
  pendingChoice: string | null
  isBusy: boolean
  onChoose: (choice: WorkflowReviewChoice) => void
}

/** The ways on from here. All look alike: a colour would recommend one. */
export function ReviewForm(props: ReviewFormProps) {
  const { review, draft, onDraftChange, pendingChoice, isBusy, onChoose } = props
  // While a response is unconfirmed the field is locked as well, because a retry sends the same
  // words again.
  const isWordsAsked = review.response_mode === 'required'

  return (
    <>
      {isWordsAsked && (
        <TextArea
          label="Your response"
          hideLabel
          placeholder="What would you like the next Agent to know?"
          rows={2}
          maxLength={LONGEST_RESPONSE}
          value={draft}
          disabled={isBusy || pendingChoice !== null}
          onChange={({ target }) => onDraftChange(target.value)}
        />
      )}
      <div className="review-choices">
        {review.choices.map((choice) => {
          const { value, label, target_label, available } = choice
          // A reason to show, or null when the way is open. With "send" pending, the "send" button
          // gets null and serves as the retry, while another available one is blocked until the
          // outcome is known.
          const obstacle = whyNotChosen(choice, props, pendingChoice)
          // Used for the visible text and the accessible name, so both announce a retry.
          const name = value === pendingChoice ? `Retry: ${label}` : label
          return (
            <ConsentButton
              key={value}
              variant="plain"
              className="review-choice"
              subject={review.records[0]?.predecessor?.output_message ?? ''}
              aria-label={name}
              disabled={obstacle}
              waiting={isBusy}
              onClick={() => onChoose(choice)}
            >
              <b>{name}</b>
              <span>{available === false ? obstacle : `Continues to: ${target_label ?? ''}`}</span>
              <ArrowRight />
            </ConsentButton>
          )
        })}
      </div>
      <p className="workflow-note">
        {isWordsAsked && 'Your response is input, not permission. '}
        Choose a route to continue this Run.
      </p>
    </>
  )
}
