import { isoTime } from '../../clock.ts'
import {
  conversationSummary,
  type ChatMessage,
  type Conversation,
  type TurnPresentation,
} from '../../data/chats.ts'
import type { Person } from '../../data/people.ts'
import { conflict } from '../../http/errors.ts'
import { newId } from '../../ids.ts'
import type { World } from '../../world.ts'
import { createAgent, TurnFailed } from './agent.ts'
import { createChatLog, type ChatLog } from './log.ts'
import { patienceFor, storyFor, takeUp } from './stories.ts'
import type { Workbook } from './workbook.ts'

class TurnStopped extends Error {
  override readonly name = 'TurnStopped'
}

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
  readonly stopped: AbortSignal
  /** How many times longer than usual everything takes. */
  readonly patience: number
}

/** The agent's turns in every conversation. */
export interface ChatTurns {
  log(conversationId: string): ChatLog
  /** Has the agent answer a message that stands in the conversation. */
  begin(conversation: Conversation, user: Person, message: ChatMessage): Turn
  turn(turnId: string): Turn | undefined
  /** Hands a running turn another message. */
  steer(turnId: string, message: string): void
  stop(turnId: string): void
}

type Outcome = 'succeeded' | 'failed' | 'stopped'

export function createChatTurns(world: World): ChatTurns {
  const { clock, data } = world
  const logs = new Map<string, ChatLog>()
  const begun = new Map<string, Turn>()
  const running = new Map<string, AbortController>()

  function logOf(conversationId: string): ChatLog {
    const log = logs.get(conversationId) ?? createChatLog(conversationId)
    logs.set(conversationId, log)
    return log
  }

  function present(turnId: string, conversation: Conversation, message: ChatMessage) {
    const presentation: TurnPresentation = {
      presentation_id: newId(),
      presentation_kind: 'executed',
      generation_id: newId(),
      conversation_id: conversation.id,
      chat_turn_id: turnId,
      user_message_id: message.id,
      assistant_message_id: null,
      status: 'running',
      started_at: isoTime(clock.now()),
      finished_at: null,
      active_duration_ms: null,
      latest_work_sequence: 0,
      failure_kind: null,
      final_answer_text: null,
    }
    conversation.presentations.push(presentation)
    return presentation
  }

  async function work(turn: Turn) {
    const log = logOf(turn.conversation.id)
    const { agent, workbook } = createAgent(turn, world, log)
    try {
      // The acknowledgement is on its way before anything happens.
      await agent.pause(300)
      if (turn.conversation.messages.length === 1) {
        const conversation = conversationSummary(turn.conversation)
        log.mention(turn.id, 'title', { conversation })
      }
      await storyFor(turn)(agent)
      for (let wish = turn.steering.shift(); wish; wish = turn.steering.shift()) {
        await takeUp(agent, wish)
      }
      finish(turn, 'succeeded', workbook)
    } catch (error) {
      if (error instanceof TurnStopped) finish(turn, 'stopped', workbook)
      else if (error instanceof TurnFailed) finish(turn, 'failed', workbook, error.message)
      else throw error
    }
  }

  function finish(
    turn: Turn,
    outcome: Outcome,
    { activities, answer, citations }: Workbook,
    error_details?: string,
  ) {
    const { conversation, presentation } = turn
    const content = answer()
    running.delete(turn.id)
    const message = data.chats.say(conversation, {
      role: 'assistant',
      turn_id: turn.id,
      content,
      completion_status: outcome,
      error_details: error_details ?? null,
      activities,
      citations,
      quick_actions: outcome === 'succeeded' ? ['Make it shorter', 'Send it to Tomás'] : [],
      quick_actions_status: 'complete',
    })
    const finished = clock.now()
    Object.assign(presentation, {
      assistant_message_id: message.id,
      status: outcome,
      finished_at: isoTime(finished),
      active_duration_ms: finished - Date.parse(presentation.started_at),
      failure_kind: error_details ? 'internal_error' : null,
      final_answer_text: content || null,
    })
    conversation.active_turn = null
    conversation.pending_proposals = []
    const type = outcome === 'stopped' ? 'cancelled' : 'done'
    const end = { status: outcome, assistant_message_id: message.id }
    logOf(conversation.id).end(turn.id, type, end)
  }

  return {
    log: logOf,
    begin(conversation, user, message) {
      if (conversation.active_turn) {
        throw conflict('The agent still works on the last message', { code: 'turn_running' })
      }
      const stopper = new AbortController()
      const id = newId()
      const turn: Turn = {
        id,
        conversation,
        user,
        prompt: message.content,
        presentation: present(id, conversation, message),
        startsAfter: logOf(conversation.id).head,
        steering: [],
        stopped: stopper.signal,
        patience: patienceFor(message.content),
      }
      message.turn_id = id
      conversation.active_turn = {
        turn_id: id,
        status: 'running',
        resume_from_seq: turn.startsAfter,
        presentation_id: turn.presentation.presentation_id,
      }
      begun.set(id, turn)
      running.set(id, stopper)
      void work(turn)
      return turn
    },
    turn: (turnId) => begun.get(turnId),
    steer: (turnId, message) => void begun.get(turnId)?.steering.push(message),
    stop: (turnId) => running.get(turnId)?.abort(new TurnStopped()),
  }
}
