import type { ChatMessage, LiveTurnPhase, SearchScene, ThinkingRound } from '../chatMessage'
import { appendStreamDelta, NO_TEXT, paintedText, type StreamedText } from '../streamedText'
import type { TurnWorkItem } from '../turnWork/records'
import {
  appendAnswerToRounds,
  appendThinkingToRounds,
  firstRound,
  paintedRounds,
  roundNumber,
  type LiveRounds,
} from './liveRounds'
import { appendTextWork, NO_WORK, paintedWork, type LiveWork } from './liveWork'

/** What the stream has delivered for one running turn. */
export interface LiveTurnState {
  readonly pendingId: string
  readonly scene: SearchScene
  readonly startedAtMs: number
  /** The answer of the current attempt. */
  readonly streamedText: StreamedText
  readonly currentPhase?: LiveTurnPhase
  readonly rounds: LiveRounds
  readonly work: LiveWork
  /** Where the confirmed preambles of each ended attempt belong. */
  readonly preambleAnchors: ReadonlyMap<number, PreambleAnchor>
}

export interface PreambleAnchor {
  /** Null for the front. */
  afterId: string | null
  round: number
}

/** A new state of a turn, and the message that shows it. */
export interface LiveTurnUpdate {
  state: LiveTurnState
  message: ChatMessage
}

/** The text of an answer that has not begun. */
export const SEARCHING_MESSAGE = 'Searching in Loomwell...'

export const createLiveTurnState = (
  turn: Pick<LiveTurnState, 'pendingId' | 'scene' | 'startedAtMs'>,
): LiveTurnState => ({
  ...turn,
  streamedText: NO_TEXT,
  rounds: firstRound(),
  work: NO_WORK,
  preambleAnchors: new Map(),
})

export const initialLiveTurnMessage = (
  state: Pick<LiveTurnState, 'pendingId' | 'scene' | 'startedAtMs'>,
): ChatMessage => ({
  id: state.pendingId,
  role: 'assistant',
  workStartedAtMs: state.startedAtMs,
  state: 'working',
  text: SEARCHING_MESSAGE,
  scene: state.scene,
})

/** Shows the turn as it stands; what its activities told besides is taken from the message so far. */
export function liveTurnMessage(
  state: LiveTurnState,
  current: Partial<ChatMessage> = {},
): ChatMessage {
  const answer = paintedText(state.streamedText)
  const rounds = paintedRounds(state.rounds)
  const work = paintedWork(state.work)
  return {
    id: state.pendingId,
    turnId: current.turnId,
    role: 'assistant',
    text: answer || SEARCHING_MESSAGE,
    state: answer ? undefined : 'working',
    currentPhase: state.currentPhase,
    workStartedAtMs: current.workStartedAtMs ?? state.startedAtMs,
    scene: state.scene,
    thinkingText: thinkingText(rounds),
    thinkingRounds: rounds.length > 0 ? rounds : undefined,
    liveWorkItems: work,
    fileChanges: fileChangesOf(work) ?? current.fileChanges,
    statusNote: current.statusNote,
    liveActivity: current.liveActivity,
    liveActivities: current.liveActivities,
    ...turnOutcomes(current),
    approvalProposalIds: current.approvalProposalIds,
  }
}

/** What the activities of a turn have left behind; another attempt keeps it. */
export const turnOutcomes = (message: Partial<ChatMessage>): Partial<ChatMessage> => ({
  fileReadCount: message.fileReadCount,
  readActivities: message.readActivities,
  notificationSents: message.notificationSents,
  scheduleChanges: message.scheduleChanges,
  documentVersionRestoreRequests: message.documentVersionRestoreRequests,
  connectorConnectionRequests: message.connectorConnectionRequests,
})

const thinkingText = (rounds: readonly ThinkingRound[]): string | undefined =>
  rounds
    .map(({ thinking }) => thinking)
    .filter(Boolean)
    .join('\n\n') || undefined

function fileChangesOf(work: readonly TurnWorkItem[]): ChatMessage['fileChanges'] {
  const changes = work.flatMap((item) => item.fileChanges ?? [])
  return changes.length > 0 ? changes : undefined
}

/** Only the state: the message is painted once for each frame of the display. */
export const reduceLiveTurnAnswerDelta = (state: LiveTurnState, delta: string): LiveTurnState => ({
  ...state,
  currentPhase: 'responding',
  streamedText: appendStreamDelta(state.streamedText, delta),
  rounds: appendAnswerToRounds(state.rounds, delta),
  work: appendTextWork(state.work, 'assistant_text', delta, roundNumber(state.rounds)),
})

export function reduceLiveTurnThinkingDelta(
  state: LiveTurnState,
  current: ChatMessage | undefined,
  delta: string,
): LiveTurnUpdate {
  const rounds = appendThinkingToRounds(state.rounds, delta)
  const next: LiveTurnState = {
    ...state,
    currentPhase: 'thinking',
    rounds,
    work: appendTextWork(state.work, 'reasoning_summary', delta, roundNumber(rounds)),
  }
  return { state: next, message: liveTurnMessage(next, current) }
}
