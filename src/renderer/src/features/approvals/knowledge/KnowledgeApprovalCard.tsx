/*
 * Shows the plan of a knowledge change and lets a person decide on it. The proposal is frozen as a
 * text, parsed into a review by the parser of its owner, and verified; the answer, the expiry and
 * the proposal's state together decide whether it can be allowed. On a decision the current
 * proposal is parsed and verified once more, and the binding from that second check goes with the
 * decision. The plan stays readable while its check is running or has failed.
 */
import { counted } from '@shared/text/counted'
import { useMemo } from 'react'
import { isRecord, textOf } from '@shared/json/records'
import { ExactText } from '@renderer/kit/controls/ExactText'
import { useHasPassed } from '@renderer/kit/controls/useHasPassed'
import type { ChangeProposal, OnProposalDecision } from '../changeProposal'
import { ApprovalActions } from '../decision/ApprovalActions'
import { ApprovalAlert } from '../decision/ApprovalAlert'
import { useAnswerAbout } from '../decision/useAnswerAbout'
import { useDecision } from '../decision/useDecision'
import { useSnapshot } from '../decision/useSnapshot'
import '../exactReview/exactReview.css'
import { parseChildKnowledgeReview } from './childKnowledgeReview'
import { EffectItem } from './EffectItem'
import { ExactRecord } from '../exactReview/ExactValue'
import type { KnowledgeReview } from './knowledgeReview'
import { parseMainKnowledgeReview } from './mainKnowledgeReview'

/**
 * The parser differs by owner, while the rest of the card is shared. The name stands in for a
 * requester that isn't named, and the word goes into the messages.
 */
const OWNERS = {
  child: { name: 'Child', word: 'child', parse: parseChildKnowledgeReview },
  main: { name: 'Main', word: 'Main', parse: parseMainKnowledgeReview },
}

interface KnowledgeApprovalCardProps {
  /** Whose plan it is: that of a sub-agent, or of the chat's own agent. */
  owner: keyof typeof OWNERS
  proposal: ChangeProposal
  onDecision: OnProposalDecision
}

/** The complete plan of a change to the knowledge store. Yes is on only while the plan is proved. */
export function KnowledgeApprovalCard({ owner, proposal, onDecision }: KnowledgeApprovalCardProps) {
  // The parser is a constant of the module, so it changes only with the owner and doesn't cause
  // the review to be parsed again on each render.
  const { name, word, parse } = OWNERS[owner]
  const snapshot = useSnapshot(proposal)
  const review = useMemo(
    // The text stands for the proposal: one that says the same is not read again.
    () => parse(JSON.parse(snapshot.text) as ChangeProposal),
    [parse, snapshot.text],
  )
  // No review, or one that doesn't verify, gives null. That differs from undefined, which the
  // alert below takes as a check still running.
  const proved = useAnswerAbout(snapshot.text, async () => (await review?.verify()) ?? null)
  const isOver = useHasPassed(review?.expires ?? null)

  // All of these have to hold at once; a plan that was proved loses Yes as soon as it expires or
  // its proposal is no longer pending.
  const isProved = Boolean(review && proved && !isOver && proposal.state === 'pending_human')

  // Doesn't reuse the earlier answer but verifies the proposal as it is now, and hands over a
  // binding only from this check.
  const decision = useDecision(proposal, onDecision, async () => {
    const binding = isProved ? await parse(proposal)?.verify() : null
    // Has to come after the await: the plan can expire or the proposal can change while it is
    // being verified.
    const isStillTrue = review && review.expires > Date.now() && snapshot.isCurrent()
    return binding && isStillTrue ? { binding } : null
  })
  // Compared by text, so the alert stays when the same proposal arrives again as a new object. The
  // comparison below is by identity, so that same arrival can bring Yes back.
  const hasFailed = useMemo(
    () => decision.failed !== null && JSON.stringify(decision.failed) === snapshot.text,
    [decision.failed, snapshot.text],
  )
  // The deployment may have it although it did not say so. Yes is back once it lists the proposal again.
  const isAvailable = isProved && decision.failed !== proposal
  // Stands below the hooks, since React needs them to run in the same order on each render.
  if (decision.phase === 'sent') return null

  const requester = isRecord(proposal.intent_json)
    ? textOf(proposal.intent_json.requester_display_name)
    : undefined
  return (
    <article
      className="approval-proposal-card"
      aria-label="Approval proposal"
      data-proposal-id={proposal.id}
    >
      <h3>
        <span>
          <ExactText isName text={requester ?? name} /> needs approval
        </span>
      </h3>
      {review && <PlanReview word={word} tool={proposal.tool_name} review={review} />}
      {hasFailed && (
        <ApprovalAlert hasFailed>
          The decision was not confirmed. Refresh the original {word} review before trying again.
        </ApprovalAlert>
      )}
      {!isAvailable && (
        <ApprovalAlert isBrief={review !== null && proved === undefined}>
          The complete current {word} review is unavailable, expired or still being checked. This
          action cannot be approved.
        </ApprovalAlert>
      )}
      <ApprovalActions
        help={`Review the complete original ${word} knowledge action. Later failure can leave confirmed earlier changes; unconfirmed effects must not be repeated.`}
        decision={decision}
        canAllow={isAvailable}
        subject={snapshot.text}
      />
    </article>
  )
}

interface PlanReviewProps {
  word: string
  tool: string
  review: KnowledgeReview
}

/**
 * Lists the effects in the order of the plan and puts the whole preview record after them, even
 * when there are no effects, so that the plan can be compared with its source.
 */
const PlanReview = ({ word, tool, review: { effects, preview } }: PlanReviewProps) => (
  <section className="exact-review" aria-label={`Complete ${word} knowledge review`} tabIndex={0}>
    <header>
      <b>{tool}</b>
      <span>{counted(effects.length, 'complete effect set')}. Nothing is omitted.</span>
    </header>
    {effects.length === 0 ? (
      <p>No effects. This plan does not change knowledge.</p>
    ) : (
      <ol className="effect-list">
        {effects.map((effect, index) => (
          <EffectItem key={index} effect={effect} />
        ))}
      </ol>
    )}
    <ExactRecord record={preview} />
  </section>
)
