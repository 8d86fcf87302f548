/*
 * Works out from approval events whether a turn waits for a person, for the automatic review or
 * for neither. The projector keeps the latest state of each proposal across calls and returns an
 * update function, which the caller applies to the message. withProposal then lists the id and
 * asks approvalWait for the state and note. Events must go through the same projector, since order
 * and turn are judged by what it has seen before.
 */
import { safeInteger } from '@shared/json/checks'
import type { ChatApprovalState, ChatStreamEventMeta } from '@renderer/services/chatStream'
import type { ChatMessage } from '../chatMessage'
import { isWaitingChatTurnStatus, markLiveTurnWaiting } from './waiting'

export const APPROVAL_WAITING_MESSAGE = 'Waiting for approval...'
export const AUTO_REVIEW_MESSAGE = 'Reviewing action...'

type UpdateMessage = (message: ChatMessage) => ChatMessage

/** Projects the approval events of one turn onto its pending message. */
export type ApprovalEventProjector = (
  proposalId: string,
  meta: ChatStreamEventMeta,
  expectedTurnId?: string | null,
) => UpdateMessage

interface Proposal {
  state: ChatApprovalState
  sequence: number | null
}

const ENDED: ReadonlySet<string | undefined> = new Set([
  'succeeded',
  'failed',
  'cancelled',
  'stopped',
])

const isSequence = safeInteger()
/**
 * A missing id on either side doesn't count as a difference, so events and messages without a turn
 * id are let through.
 */
const differ = (one: string | null | undefined, other: string | null | undefined): boolean =>
  Boolean(one && other) && one !== other
const unchanged: UpdateMessage = (message) => message

export function createApprovalEventProjector(): ApprovalEventProjector {
  const proposals = new Map<string, Proposal>()
  /** The turn of the first event; later ones of another turn don't count. */
  let boundTurnId: string | null = null

  return (proposalId, meta, expectedTurnId) => {
    // The turn that the caller expects takes precedence over the one bound by an earlier event.
    const turnId = expectedTurnId ?? boundTurnId
    if (differ(turnId, meta.turnId)) return unchanged
    const sequence = isSequence(meta.turnSeq) ? meta.turnSeq : null
    const last = proposals.get(proposalId)?.sequence ?? null
    // Once a proposal has a numbered event, later ones need a higher number: after 7, both 5 and
    // an unnumbered event are ignored. While it has none, unnumbered events apply in the order
    // they arrive.
    if (last !== null && (sequence === null || sequence <= last)) return unchanged
    boundTurnId ??= turnId ?? meta.turnId
    // An event without a state is taken for a wait for a person.
    proposals.set(proposalId, { state: meta.approvalState ?? 'pending_human', sequence })

    // The update may be applied after further events have come in, so it gets a copy of the
    // proposals as they stand now.
    const known = new Map(proposals)
    // The message is checked again here, as it may belong to another turn or have ended. The
    // proposal stays recorded even if this message refuses it.
    return (message) =>
      differ(message.turnId, meta.turnId) || ENDED.has(message.completionStatus)
        ? message
        : withProposal(message, proposalId, known)
  }
}

function withProposal(
  message: ChatMessage,
  proposalId: string,
  proposals: ReadonlyMap<string, Proposal>,
): ChatMessage {
  const held = message.approvalProposalIds ?? []
  const approvalProposalIds = held.includes(proposalId) ? held : [...held, proposalId]
  const listed = { ...message, approvalProposalIds }
  const { state, statusNote } = message
  // A wait for something else outranks approvals: the proposal is listed, but state and note stay.
  const hasOtherWait = state === 'waiting' && !isApprovalNote(statusNote)
  if (hasOtherWait) return listed
  const wait = approvalWait(held, proposals)
  if (wait) return { ...listed, ...wait }
  // With no approval left to wait for, the message goes back to work, but only if its note came
  // from an approval. Other notes are not cleared.
  return isApprovalNote(statusNote)
    ? { ...listed, state: 'working', statusNote: undefined }
    : listed
}

const isApprovalNote = (note: string | undefined): boolean =>
  note === APPROVAL_WAITING_MESSAGE || note === AUTO_REVIEW_MESSAGE

const FOR_A_PERSON = { state: 'waiting', statusNote: APPROVAL_WAITING_MESSAGE } as const
const FOR_THE_REVIEWER = { state: 'working', statusNote: AUTO_REVIEW_MESSAGE } as const

/** Whom the turn waits for. A proposal that only the message knows may still wait for a person. */
function approvalWait(held: readonly string[], proposals: ReadonlyMap<string, Proposal>) {
  const states = [...proposals.values()].map(({ state }) => state)
  // A person comes before the reviewer: with P at 'pending_human' and Q at 'pending_auto_review'
  // the turn waits for a person, and when P moves on, it shows the review.
  if (states.includes('pending_human') || held.some((id) => !proposals.has(id))) return FOR_A_PERSON
  return states.includes('pending_auto_review') ? FOR_THE_REVIEWER : undefined
}

export const markLiveTurnAwaitingApproval = (message: ChatMessage): ChatMessage => ({
  ...message,
  ...FOR_A_PERSON,
})

/** The message of a turn that runs already, by the turn's status on the deployment. */
export function projectActiveTurnWait(message: ChatMessage, status: string): ChatMessage {
  // This status is handled before the general test, so that it gets the approval note whatever
  // that test says about it.
  if (status === 'awaiting_approval') return markLiveTurnAwaitingApproval(message)
  return isWaitingChatTurnStatus(status)
    ? markLiveTurnWaiting(message, status)
    : { ...message, state: 'working', statusNote: undefined }
}
