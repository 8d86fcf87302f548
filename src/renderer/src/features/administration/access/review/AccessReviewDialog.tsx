/*
 * Renders the pending change as rows of before and after, a status line and the actions that go
 * with its phase. AccessReviewDialog takes the review from the shared state and shows nothing
 * while there is none; ReviewDialog spreads it over the helpers below. The dialog keeps no state
 * of its own: its buttons call the access changes, and what they do comes back as a new review.
 */
import { AppModal } from '@renderer/kit/controls/AppModal'
import { Button } from '@renderer/kit/controls/Button'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { useAccessChanges, useAccessChangesState } from '../accessChangesContext'
import { type AccessReview, canConfirm, canReviewAgain } from '../createAccessChanges'
import './AccessReviewDialog.css'
import { nameWith } from './draftPreview'
import { previewRows } from './previewRows'
import { needsContext } from './reviewContext'

/** Shows what a change of access does, until it is confirmed or dropped. */
export function AccessReviewDialog() {
  const review = useAccessChangesState((state) => state.review)
  // The key holds the version too: when a draft goes from version 1 to 2, the dialog is mounted
  // anew and carries nothing over from the earlier proposal.
  return review && <ReviewDialog key={`${review.draft.id}:${review.draft.version}`} {...review} />
}

function ReviewDialog(review: AccessReview) {
  const { cancel, checkImpact, confirm, reviewAgain } = useAccessChanges()
  const { error, phase, preview, role, subject } = review
  // While the confirmation is under way, closing does nothing, so the dialog stays until the
  // answer is known.
  const isConfirming = phase === 'confirming'
  // In these phases a Role that is still null is not on its way, so the rows say "Unavailable"
  // where they would otherwise say that it is loading.
  const isMissing = phase === 'blocked' || phase === 'refused'
  return (
    <AppModal
      ariaLabel="Review access changes"
      title="Review access changes"
      closeLabel="Close review"
      className="access-review"
      onClose={isConfirming ? () => {} : cancel}
    >
      <dl>
        {previewRows({
          preview,
          role,
          isMissing,
          person: nameWith(subject.person?.full_name, subject.person?.email),
          spaceNames: subject.spaceNames,
        }).map(({ label, from, value, detail }, index) => (
          <div key={`${index} ${label}`}>
            <dt>{label}</dt>
            <dd>
              {from !== undefined && <span>{from} → </span>}
              {from === undefined ? value || '—' : <b>{value}</b>}
              {detail && <small>{detail}</small>}
            </dd>
          </div>
        ))}
      </dl>
      <ReviewStatus {...review} />
      <div className="app-modal-actions">
        <p>{!error && 'Nothing changes until you confirm.'}</p>
        {phase === 'blocked' && needsContext(preview) && (
          <Button onClick={() => void checkImpact()}>Retry impact check</Button>
        )}
        {canReviewAgain(review) && <Button onClick={() => void reviewAgain()}>Review again</Button>}
        <Button waiting={isConfirming} onClick={cancel}>
          Cancel
        </Button>
        <Button
          variant={preview.operation === 'role_delete' ? 'danger' : 'primary'}
          loading={isConfirming}
          disabled={whyNotConfirmed(review)}
          waiting={!canConfirm(review)}
          onClick={() => void confirm()}
        >
          Confirm change
        </Button>
      </div>
    </AppModal>
  )
}

/**
 * The first reason that applies is the one shown, so a step that can still help comes before the
 * advice to start over. False gives no reason to disable the button.
 */
function whyNotConfirmed(review: AccessReview): string | false {
  if (review.phase === 'blocked') return 'Retry the impact check first.'
  if (canReviewAgain(review)) return 'Review it again first.'
  // canConfirm counts here only in the ready phase; while checking or confirming, a change that
  // cannot be confirmed yet is not called over.
  const isOver = review.phase === 'refused' || (review.phase === 'ready' && !canConfirm(review))
  return isOver && 'This change can no longer be confirmed. Prepare it anew.'
}

/**
 * The order matters: an error hides the other messages, and a draft that is no longer prepared is
 * reported by its status even if it has expired as well.
 */
function ReviewStatus({ draft, error, isExpired, phase }: AccessReview) {
  if (error) return <FormMessage>{error}</FormMessage>
  if (draft.status !== 'prepared') {
    return <p role="status">This proposal is {draft.status}. It cannot be confirmed again here.</p>
  }
  if (isExpired) {
    return <FormMessage>This proposal has expired. Cancel and prepare a new review.</FormMessage>
  }
  // The paragraph is there even when it is empty, because screen readers announce text that
  // changes inside a status region more reliably than a region that appears with its text.
  return (
    <p role="status" className="access-review-status">
      {phase === 'checking' && 'Checking authorized Role impact…'}
    </p>
  )
}
