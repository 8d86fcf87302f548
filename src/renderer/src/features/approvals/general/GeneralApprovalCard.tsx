/*
 * Reads a proposal into sentences, previews and target reviews, shows them, and lets a person
 * answer Yes or No. The proposal's JSON text ties the parts together: it decides when the card is
 * read again, which proof still counts, and whether a Yes still refers to what is on screen. Yes
 * needs a complete preview, a complete proposal and, where there are target reviews, their proof;
 * No needs none of this. The foot keeps its own state for the one edit panel that may be open.
 */
import { ArrowRight } from 'lucide-react'
import { useMemo, useRef, useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { ExactText, PathText } from '@renderer/kit/controls/ExactText'
import { useHasPassed } from '@renderer/kit/controls/useHasPassed'
import type { ChangeProposal, OnProposalDecision } from '../changeProposal'
import { ApprovalActions } from '../decision/ApprovalActions'
import { ApprovalAlert } from '../decision/ApprovalAlert'
import { useAnswerAbout } from '../decision/useAnswerAbout'
import { useDecision } from '../decision/useDecision'
import { useSnapshot } from '../decision/useSnapshot'
import { readInstant } from '../exactReview/instants'
import { EditPanel } from './EditPanel'
import { isWholeEffectShown, readExactPreview, type ExactPreview } from './exactPreview'
import './GeneralApprovalCard.css'
import { GoogleDocChanges } from './GoogleDocChanges'
import { OutsideCall, readOutsideCall } from './OutsideCall'
import { readProposal, sentenceFor, type ReadProposal } from './proposalWording'
import { areAllProved, targetReviewsOf, type TargetReview } from './targetReviews'

interface GeneralApprovalCardProps {
  proposal: ChangeProposal
  isPartial?: boolean
  onDecision: OnProposalDecision
}

function readCard(proposal: ChangeProposal) {
  const read = readProposal(proposal)
  const shown = readExactPreview(read, proposal.preview_kind)
  const reviews = targetReviewsOf(proposal)
  // A proposal that fits any of these has its own way of being shown. Only the rest are read as a
  // call to something outside, so `call` is null whenever one of them applies.
  const hasForm =
    read.isKnowledgeChange ||
    shown.isLocal ||
    shown.googleDoc ||
    read.launched ||
    read.operation === 'deleteWorkflow' ||
    reviews.length > 0
  return { read, shown, reviews, call: hasForm ? null : readOutsideCall(read) }
}

/** Any action that has no card of its own. Yes is on only while all that would happen is on screen. */
export function GeneralApprovalCard({
  proposal,
  isPartial = false,
  onDecision,
}: GeneralApprovalCardProps) {
  // All hooks of the card stand before its early return, because React needs them in the same
  // order on every render, also while the card is hidden.
  const snapshot = useSnapshot(proposal)
  const { read, shown, reviews, call } = useMemo(
    // The text stands for the proposal: one that says the same is not read again.
    () => readCard(JSON.parse(snapshot.text) as ChangeProposal),
    [snapshot.text],
  )
  // Goes back to undefined as soon as the text changes, so a proof for the previous proposal never
  // counts for the present one.
  const isProved = useAnswerAbout(snapshot.text, () => areAllProved(reviews))
  const isOver = useHasPassed(readInstant(proposal.expires_at))
  // Target reviews take the place of the general test of the effect, but the preview must be exact
  // in either case.
  const isWhole = shown.isExact && (reviews.length > 0 || isWholeEffectShown(read, shown))
  // Compared with true because undefined means that the check is still running, and Yes has to
  // wait for it.
  const canAllow = isWhole && !isPartial && (reviews.length === 0 || isProved === true)

  const decision = useDecision(proposal, onDecision, async () => {
    // Runs after Yes is pressed and before anything is sent. The proof is made again, and because
    // that takes time the snapshot is compared last: if the proposal was replaced meanwhile, the
    // answer is null and nothing goes out. An empty object permits the Yes without a binding.
    const isStillProved = canAllow && (await areAllProved(targetReviewsOf(proposal)))
    return isStillProved && snapshot.isCurrent() ? {} : null
  })
  // Hidden as soon as it is decided. It comes back if the decision has not arrived.
  if (proposal.state !== 'pending_human' || isOver || decision.phase !== 'open') return null

  const { command, googleDoc } = shown
  const isFileAction = shown.isLocal && command === undefined
  // Where there are target reviews, they stand for the paths, which are then not listed a second
  // time.
  const paths = read.isKnowledgeChange && reviews.length === 0 ? read.paths : []
  // A local file action without an exact preview brings its own alert, so the general one about an
  // incomplete change is held back there. If its preview is exact but the effect is not whole, the
  // general alert does appear.
  return (
    <article
      className="approval-proposal-card"
      aria-label="Approval proposal"
      data-proposal-id={proposal.id}
    >
      <CardTitle read={read} />
      <p>
        <ExactText text={reviews[0]?.lead ?? sentenceFor(read)} />
      </p>
      {read.launched &&
        read.tasks.map((task) => (
          <p key={task} className="exact-task" tabIndex={0}>
            <ExactText text={task} />
          </p>
        ))}
      {reviews.map((review) => (
        <ReviewedTargets key={review.lead} review={review} isProved={isProved} />
      ))}
      {command !== undefined && (
        <>
          <h4>Exact command (full host access)</h4>
          <pre className="exact-command" tabIndex={0}>
            <ExactText text={command} />
          </pre>
        </>
      )}
      {isFileAction && <LocalFileAction shown={shown} />}
      {googleDoc && googleDoc.replacements.length > 0 && <GoogleDocChanges edit={googleDoc} />}
      {call && isWhole && <OutsideCall call={call} />}
      {paths.map((path, index) => (
        <code key={index} className="approval-path">
          <PathText path={path} />
        </code>
      ))}
      {!isWhole && !(isFileAction && !shown.isExact) && (
        <ApprovalAlert>
          The complete change cannot be shown. This action cannot be approved.
        </ApprovalAlert>
      )}
      {isPartial && (
        <ApprovalAlert>
          The complete action could not be read yet. It can be approved as soon as it is here.
        </ApprovalAlert>
      )}
      {decision.failed !== null && (
        <ApprovalAlert hasFailed>The decision was not confirmed. Try again.</ApprovalAlert>
      )}
      <CardFoot shown={shown}>
        {(toggles) => (
          <ApprovalActions
            help={`Yes permits this exact ${read.isKnowledgeChange ? 'change' : 'one-time action'}. No prevents it.`}
            decision={decision}
            canAllow={canAllow}
            subject={snapshot.text}
          >
            {toggles}
          </ApprovalActions>
        )}
      </CardFoot>
    </article>
  )
}

function CardTitle({ read: { launched, requester } }: { read: ReadProposal }) {
  if (!launched)
    return (
      <h3>
        <span>
          <ExactText isName text={requester ?? 'Agent action'} /> needs approval
        </span>
      </h3>
    )
  return (
    <h3>
      Main Agent <ArrowRight role="img" aria-label="launches" />
      <span>
        <ExactText isName text={launched} />
      </span>
    </h3>
  )
}

interface ReviewedTargetsProps {
  review: TargetReview
  /** Undefined while that is being checked. */
  isProved: boolean | undefined
}

function ReviewedTargets({ review, isProved }: ReviewedTargetsProps) {
  // A missing list is reported at once, without waiting for the proof; a list that fails the proof
  // is replaced by the same message.
  if (!review.list || isProved === false) return <ApprovalAlert>{review.unavailable}</ApprovalAlert>
  // A review without a text for the waiting time shows its list straight away, even while the
  // proof is open. Yes stays off until then all the same.
  if (isProved || !review.checking) return review.list
  return <p role="status">{review.checking}</p>
}

function LocalFileAction({ shown: { isExact, localFacts } }: { shown: ExactPreview }) {
  // The known facts stay visible even when the preview is not exact, and the alert then follows
  // them.
  return (
    <>
      <h4>Local file action</h4>
      {localFacts.length > 0 && (
        <ul className="local-facts">
          {localFacts.map(([name, value]) => (
            <li key={name}>
              {name.replaceAll('_', ' ')}:{' '}
              <code>
                <PathText path={value} />
              </code>
            </li>
          ))}
        </ul>
      )}
      {!isExact && (
        <ApprovalAlert>
          An exact file preview is unavailable. This action cannot be approved yet.
        </ApprovalAlert>
      )}
    </>
  )
}

interface CardFootProps {
  shown: ExactPreview
  /**
   * A function, so that the foot can own the toggle buttons while the card places them in the same
   * row as Yes and No.
   */
  children(toggles: React.ReactNode): React.ReactNode
}

/** The buttons, and above them the edit that one of them opens: so Yes stays where it is. */
function CardFoot({ shown: { content, replacements, localEdit }, children }: CardFootProps) {
  // Holds the title of the open panel, not the panel. If a new proposal no longer has that edit,
  // the lookup finds nothing and the panel goes away.
  const [open, setOpen] = useState<string | null>(null)
  const row = useRef<HTMLDivElement>(null)
  // Content is tested against undefined, so an edit that leaves an empty document still gets its
  // button. The local edit passes no content, and its panel therefore shows only the replacement.
  const panels = [
    ...(content === undefined
      ? []
      : [{ button: 'View Edit', title: 'Read-only edit', replacements, content }]),
    ...(localEdit
      ? [{ button: 'View local edit', title: 'Exact local edit', replacements: [localEdit] }]
      : []),
  ]
  const panel = panels.find(({ title }) => title === open)

  function close() {
    // Closing removes the panel and the close button in it, so focus returns to the toggle that
    // opened it. That toggle is found by its expanded state, which lasts only until the change
    // below is rendered.
    row.current?.querySelector<HTMLButtonElement>('[aria-expanded="true"]')?.focus()
    setOpen(null)
  }
  return (
    <div ref={row} className="approval-foot">
      {panel && <EditPanel {...panel} onClose={close} />}
      {children(
        panels.map(({ button, title }) => (
          <Button
            key={title}
            variant="ghost"
            aria-expanded={title === open}
            onClick={() => setOpen(title === open ? null : title)}
          >
            {title === open ? 'Close Edit' : button}
          </Button>
        )),
      )}
    </div>
  )
}
