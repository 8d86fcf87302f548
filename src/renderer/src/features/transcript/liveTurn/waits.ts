/*
 * Derives what a live turn says of itself. An ending comes first, then a wait, then proposals
 * under review, then signs of work. The reducer folds approval reports into a new turn state, from
 * which the status is worked out afresh.
 */
import { oneOf, safeInteger } from '@shared/json/checks'
import type { ChatStreamEventMeta } from '@renderer/services/chatStream'
import type { LiveAnswer, TurnWait } from '../chatMessage'
import type { LiveTurnState } from './liveTurnState'

const NOTES: Record<TurnWait, string> = {
  approval: 'Waiting for approval...',
  agents: 'Waiting for sub-agents...',
  computer: 'Waiting for local command...',
}
const REVIEW_NOTE = 'Reviewing action...'
export const AWAY_NOTE = 'Waiting for the connection'

const isForAgents = oneOf([
  'waiting',
  'waiting_for_subagents',
  'waiting_for_sub_agents',
  'waiting_subagents',
  'delegation_wait',
  'delegation_waiting',
])

/** What a turn with this status on the deployment waits for. */
export function waitOfStatus(status: string): TurnWait | undefined {
  if (status === 'awaiting_approval') return 'approval'
  if (status === 'awaiting_local_tool') return 'computer'
  return isForAgents(status) ? 'agents' : undefined
}

/** What the answer of a turn says of itself besides its work. */
export function statusOf(
  turn: LiveTurnState,
): Pick<LiveAnswer, 'state' | 'waitsFor' | 'statusNote'> {
  const { ending, wait, work, liveActivity } = turn
  if (ending) return { state: ending.state, statusNote: ending.note }
  const proposals = [...turn.proposals.values()].map(({ state }) => state)
  // An explicit wait wins: with 'computer' set and a 'pending_human' proposal, the note is still
  // about the local command.
  const current = wait ?? (proposals.includes('pending_human') ? 'approval' : undefined)
  if (current) return { state: 'waiting', waitsFor: current, statusNote: NOTES[current] }
  if (proposals.includes('pending_auto_review'))
    return { state: 'working', statusNote: REVIEW_NOTE }
  const isTakenUp = turn.turnId !== null || work.made > 0 || liveActivity !== undefined
  if (isTakenUp) return { state: 'working', statusNote: turn.retryNote }
  return { state: 'searching', statusNote: turn.isAway ? AWAY_NOTE : undefined }
}

const isSequence = safeInteger()

/** Reports of one proposal may overtake one another; only a newer one counts. */
export function reduceLiveTurnApproval(
  turn: LiveTurnState,
  proposalId: string,
  { approvalState, turnSeq }: Pick<ChatStreamEventMeta, 'approvalState' | 'turnSeq'>,
): LiveTurnState {
  const sequence = isSequence(turnSeq) ? turnSeq : null
  const last = turn.proposals.get(proposalId)?.sequence ?? null
  // After sequence 5, a report with 5, 4 or no valid number returns the turn unchanged. If the
  // last report had no number, the next one replaces it.
  if (last !== null && (sequence === null || sequence <= last)) return turn
  // A missing state counts as needing a person. An accepted report also clears an approval wait,
  // because the proposals then tell whether one is still pending.
  const proposal = { state: approvalState ?? 'pending_human', sequence }
  return {
    ...turn,
    wait: turn.wait === 'approval' ? undefined : turn.wait,
    proposals: new Map(turn.proposals).set(proposalId, proposal),
  }
}
