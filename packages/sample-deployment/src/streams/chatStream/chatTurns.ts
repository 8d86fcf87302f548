import type { ChatMessage, Conversation, TurnPresentation } from '../../data/chats.ts'
import type { Person } from '../../data/people.ts'
import type { ChatStory } from '../../stories/chat/chatAgent.ts'
import type { ChatLog } from './log.ts'

export interface Turn {
  readonly id: string
  readonly conversation: Conversation
  readonly user: Person
  readonly prompt: string
  readonly presentation: TurnPresentation
  /** The number of the last event before its own. */
  readonly startsAfter: number
  /** What people said meanwhile and the agent has not taken up yet. */
  readonly steering: string[]
}

/** The agent's turns in every conversation. */
export interface ChatTurns {
  log(conversationId: string): ChatLog
  /** Has the agent answer a message that stands in the conversation; its words choose how, unless a story is given. */
  begin(conversation: Conversation, user: Person, message: ChatMessage, story?: ChatStory): Turn
  turn(turnId: string): Turn | undefined
  /** Settled once the turn's answer is stored. */
  ended(turnId: string): Promise<void>
  /** Hands a running turn another message. */
  steer(turnId: string, message: string): void
  stop(turnId: string): void
  /** Ends a turn well, with what its answer says by then. */
  conclude(turnId: string): void
}
