import type { ChatApprovalState } from '@renderer/services/chatStream'
import type { LiveActivity } from '../activities/liveActivity'
import type { LiveAnswer, LiveTurnPhase, SearchScene, TurnOutcomes, TurnWait } from '../chatMessage'
import { NO_WORK, type LiveWork } from './liveWork'

/** Everything that is known here of one turn; its answer is shown by nothing else. */
export interface LiveTurnState {
  readonly answerId: string
  readonly scene: SearchScene
  readonly startedAtMs: number
  /** Null until the deployment has taken the turn up. */
  readonly turnId: string | null
  /** Its stream has lost the deployment, and looks for it. */
  readonly isAway?: boolean
  readonly phase?: LiveTurnPhase
  readonly round: LiveRound
  readonly work: LiveWork
  readonly liveActivity?: LiveActivity
  readonly outcomes: TurnOutcomes
  /** The changes that it proposed tell of approvals by themselves. */
  readonly wait?: TurnWait
  /** The changes that the agent proposed, and where each of them stands. */
  readonly proposals: ReadonlyMap<string, Proposal>
  /** Why the answer begins anew, until it does. */
  readonly retryNote?: string
  /** Where the confirmed preambles of each ended attempt belong. */
  readonly preambleAnchors: ReadonlyMap<number, PreambleAnchor>
  readonly ending?: TurnEnding
}

/** Reasoning followed by answer text. Numbers go on from one attempt to the next. */
export interface LiveRound {
  readonly number: number
  readonly hasText: boolean
  /** An activity came: reasoning that resumes opens the next round. */
  readonly isBreakPending: boolean
}

interface Proposal {
  state: ChatApprovalState
  sequence: number | null
}

export interface PreambleAnchor {
  /** Null for the front. */
  afterId: string | null
  round: number
}

/** A turn that is over for this window, or soon will be. */
export interface TurnEnding {
  state: Extract<LiveAnswer['state'], 'stopping' | 'unread' | 'stopped' | 'failed' | 'unstored'>
  note?: string
  /** When it failed, or a person stopped it. */
  atMs?: number
}

export const createLiveTurnState = (
  turn: Pick<LiveTurnState, 'answerId' | 'scene' | 'startedAtMs'> &
    Partial<Pick<LiveTurnState, 'turnId' | 'wait'>>,
): LiveTurnState => ({
  turnId: null,
  ...turn,
  round: { number: 0, hasText: false, isBreakPending: false },
  work: NO_WORK,
  outcomes: {},
  proposals: new Map(),
  preambleAnchors: new Map(),
})
