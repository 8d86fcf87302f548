import type { JsonRecord } from '@shared/json/records'
import type { ChatConversation } from '../loomwell/chatConversation'
import type { ChatStreamActivity } from './activity'
import type { ChatStreamEventMeta } from './events'
import type { LocatedText } from './locatedText'

/** How far one turn stream has come: what was applied, and the texts that it gave so far. */
export interface ChatTurnProtocolState {
  /** The conversation whose events are applied; null until a new one has its id. */
  currentConversationId: string | null
  lastConversationSeq: number
  lastTurnSeqByTurnId: ReadonlyMap<string, number>
  /** The answer of the current attempt. */
  streamedAnswerText: string
  /** The reasoning of the current attempt. */
  streamedThinkingText: string
  /** The turn that this stream follows. */
  activeTurnId: string | null
  /** A live answer delta was shown whose durable form has not been accounted for. */
  pendingTransientAnswerDelta: boolean
  /** The live preview of the answer that is being followed, and the UTF-8 bytes of it received. */
  livePreviewId: string | null
  livePreviewByteLength: number
  /** The number of the last attempt reset; previews of earlier attempts are stale. */
  livePreviewResetSeq: number
  reasoningPhases: ReadonlyMap<string, LocatedText>
  /** A terminal event was applied. */
  turnSettled: boolean
}

export const initialChatTurnProtocolState = (
  conversationId: string | null,
): ChatTurnProtocolState => ({
  currentConversationId: conversationId,
  lastConversationSeq: 0,
  lastTurnSeqByTurnId: new Map(),
  streamedAnswerText: '',
  streamedThinkingText: '',
  activeTurnId: null,
  pendingTransientAnswerDelta: false,
  livePreviewId: null,
  livePreviewByteLength: 0,
  livePreviewResetSeq: 0,
  reasoningPhases: new Map(),
  turnSettled: false,
})

export interface ChatStreamWarning {
  message: string
  turnsRemaining: number | null
}

/** An entry of the conversation list as a title event carries it. */
export interface TitledConversation extends JsonRecord {
  id: string
}

export type ChatWaitReason = 'subagent' | 'local_operation'

interface ChatStreamActions {
  connected: unknown
  ack: { meta: ChatStreamEventMeta }
  'emit-delta': { delta: string; meta: ChatStreamEventMeta }
  'emit-thinking-delta': { delta: string; meta: ChatStreamEventMeta }
  'emit-warning': { warning: ChatStreamWarning; meta: ChatStreamEventMeta }
  'emit-approval-requested': { proposalId: string; meta: ChatStreamEventMeta }
  'emit-activity': { activity: ChatStreamActivity; meta: ChatStreamEventMeta }
  'emit-attempt-reset': { message: string; meta: ChatStreamEventMeta; attempt?: number }
  'emit-waiting': { meta: ChatStreamEventMeta; reason: ChatWaitReason }
  'emit-error': { message: string; meta: ChatStreamEventMeta }
  'emit-title': { conversation: TitledConversation; meta: ChatStreamEventMeta }
  'request-replay': { reason: string }
  'resolve-with': { conversation: ChatConversation }
  'resolve-by-fetch': { terminalStatus: string | null; assistantMessageId: string | null }
  reject: { message: string }
  'stream-error': { message: string }
  drop: { reason: string }
}

export type ChatStreamActionKind = keyof ChatStreamActions

/** What an event means for whoever shows the turn; carried out in order. */
export type ChatStreamAction<Kind extends ChatStreamActionKind = ChatStreamActionKind> = {
  [K in Kind]: { kind: K } & ChatStreamActions[K]
}[Kind]

export interface ChatStreamStep {
  state: ChatTurnProtocolState
  actions: ChatStreamAction[]
}

export const chatStep = (
  state: ChatTurnProtocolState,
  ...actions: ChatStreamAction[]
): ChatStreamStep => ({ state, actions })
