/*
 * Builds the message for a turn from its state alone and keeps nothing between calls. The work is
 * painted once, and both the work items and the file changes are taken from that one list, so they
 * agree.
 */
import type { LiveAnswer } from '../chatMessage'
import type { TurnWorkItem } from '../turnWork/records'
import type { LiveTurnState } from './liveTurnState'
import { paintedWork } from './liveWork'
import { statusOf } from './waits'

/** The message that shows a turn as it stands. */
export function liveAnswer(turn: LiveTurnState): LiveAnswer {
  const { outcomes, proposals } = turn
  const liveWorkItems = paintedWork(turn.work)
  return {
    kind: 'live',
    id: turn.answerId,
    role: 'assistant',
    turnId: turn.turnId,
    ...statusOf(turn),
    scene: turn.scene,
    currentPhase: turn.phase,
    workStartedAtMs: turn.startedAtMs,
    workStoppedAtMs: turn.ending?.atMs,
    liveWorkItems,
    liveActivity: turn.liveActivity,
    ...outcomes,
    fileChanges: fileChangesOf(liveWorkItems),
    approvalProposalIds: proposals.size > 0 ? [...proposals.keys()] : undefined,
  }
}

function fileChangesOf(work: readonly TurnWorkItem[]): LiveAnswer['fileChanges'] {
  // An item without file changes adds nothing, and the order follows the work, with no merging of
  // repeats.
  const changes = work.flatMap((item) => item.fileChanges ?? [])
  return changes.length > 0 ? changes : undefined
}
