/*
 * Puts a chat message into the waiting state with a note on what it waits for, and makes a short
 * label from that note. A local reason selects the local command note; otherwise an earlier note
 * may stay, with the sub-agent note as the fallback.
 */
import { oneOf } from '@shared/json/checks'
import type { ChatMessage } from '../chatMessage'

export const SUBAGENT_WAITING_MESSAGE = 'Waiting for sub-agents...'
export const LOCAL_OPERATION_WAITING_MESSAGE = 'Waiting for local command...'

export const isWaitingChatTurnStatus = oneOf([
  'waiting',
  'waiting_for_subagents',
  'waiting_for_sub_agents',
  'waiting_subagents',
  'delegation_wait',
  'awaiting_local_tool',
  'delegation_waiting',
])

const isLocalWait = oneOf(['local_operation', 'awaiting_local_tool'])

function waitingNote({ state, statusNote }: ChatMessage, reason: string | undefined): string {
  if (isLocalWait(reason)) return LOCAL_OPERATION_WAITING_MESSAGE
  // Without a reason, a message that already waits keeps its note. A reason such as
  // 'delegation_wait' replaces it with the sub-agent note.
  const isKnown = !reason && state === 'waiting'
  return (isKnown && statusNote) || SUBAGENT_WAITING_MESSAGE
}

/** Takes the reason that the stream gives, or the turn's status. */
export const markLiveTurnWaiting = (message: ChatMessage, reason?: string): ChatMessage => ({
  ...message,
  state: 'waiting',
  statusNote: waitingNote(message, reason),
})

/** What the turn waits for, without the dots of a note. */
export const liveTurnWaitingLabel = ({ statusNote }: ChatMessage): string =>
  (statusNote || SUBAGENT_WAITING_MESSAGE).replace(/\.\.\.$/, '')
