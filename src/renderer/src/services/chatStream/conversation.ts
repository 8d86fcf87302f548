import { isRecord } from '@shared/json/records'
import type { ChatConversation } from '../loomwell/chatConversation'

/** The least that a record needs to count as a conversation; its members are read leniently. */
export const isChatConversation = (value: unknown): value is ChatConversation =>
  isRecord(value) && typeof value.id === 'string'

export const runsTurn = (conversation: ChatConversation, turnId: string): boolean =>
  conversation.active_turn?.turn_id === turnId

/** Changes whenever the deployment moved the conversation's turn on. */
export const serverLifecycle = ({ active_turn: turn }: ChatConversation): string =>
  turn ? `${turn.turn_id}:${turn.status}` : 'inactive'
