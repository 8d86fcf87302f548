/*
 * Runs the turns of the chat from the user's message to the stored answer. Beginning a turn marks
 * the conversation as busy, registers the turn and starts the work without waiting for it. The
 * work plays a story on a stage that writes to the conversation's log, then finishing stores the
 * answer, frees the conversation and closes the turn in the log. Steering and stopping reach a
 * turn by its id through the maps that all these functions share.
 */
import { isoTime } from '../../clock.ts'
import {
  conversationSummary,
  type ChatMessage,
  type Conversation,
  type TurnPresentation,
} from '../../data/chats.ts'
import { conflict } from '../../http/errors.ts'
import { newId } from '../../ids.ts'
import type { World } from '../../world.ts'
import { createAgent, type Ending } from '../../stories/createAgent.ts'
import { createChatAgent } from './chatAgent.ts'
import { createChatStage, type ChatStage } from './chatStage.ts'
import type { ChatTurns, Turn } from './chatTurns.ts'
import { createChatLog, type ChatLog } from './log.ts'
import { storyFor } from './stories.ts'

export function createChatTurns(world: World): ChatTurns {
  const { clock, data } = world
  const logs = new Map<string, ChatLog>()
  // Turns stay here after they have ended, so they can still be looked up by id.
  const begun = new Map<string, Turn>()
  // Holds a turn only until it finishes; stopping it later finds nothing and does nothing.
  const running = new Map<string, AbortController>()

  function logOf(conversationId: string): ChatLog {
    const log = logs.get(conversationId) ?? createChatLog(conversationId)
    logs.set(conversationId, log)
    return log
  }

  // The record is pushed as running, with its results still null. The turn keeps the same object,
  // which finish later fills in place.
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

  async function work(turn: Turn, stopped: AbortSignal) {
    const log = logOf(turn.conversation.id)
    const stage = createChatStage(turn, log, world)
    const { agent, play } = createAgent(
      stage,
      { task: turn.prompt, user: turn.user, stopped },
      world,
    )
    const chatAgent = createChatAgent(agent, stage, turn, world)
    const ending = await play(async () => {
      // A single message means that no answer is stored yet, so the title is told in the first
      // turn and not again once finish has added an answer.
      if (turn.conversation.messages.length === 1) {
        const conversation = conversationSummary(turn.conversation)
        log.mention(turn.id, 'title', { conversation })
      }
      await storyFor(turn)(chatAgent)
      // The queue is read anew after each wish, so one that arrives while another is being heard
      // still gets its turn. With two waiting and a third coming in meanwhile, three are heard, in
      // order of arrival.
      for (let wish = turn.steering.shift(); wish; wish = turn.steering.shift()) {
        await chatAgent.hear(wish)
      }
    })
    finish(turn, ending, stage)
  }

  function finish(turn: Turn, ending: Ending, { answer }: ChatStage) {
    const { conversation, presentation } = turn
    const { outcome } = ending
    // Stays null for a stopped turn, so that stopping leaves no error in the message or the
    // presentation.
    const failure = outcome === 'failed' ? ending : null
    running.delete(turn.id)
    const message = data.chats.say(conversation, {
      role: 'assistant',
      turn_id: turn.id,
      content: answer.text,
      completion_status: outcome,
      error_details: failure?.message ?? null,
      activities: answer.activities,
      citations: answer.citations,
      quick_actions: outcome === 'succeeded' ? ['Make it shorter', 'Send it to Tomás'] : [],
      quick_actions_status: 'complete',
    })
    // The clock is read once so that the end and the duration agree: a start at 12:00:00 and an
    // end at 12:00:04.5 give 4500 ms.
    const finished = clock.now()
    Object.assign(presentation, {
      assistant_message_id: message.id,
      status: outcome,
      finished_at: isoTime(finished),
      active_duration_ms: finished - Date.parse(presentation.started_at),
      failure_kind: failure?.kind ?? null,
      final_answer_text: answer.text || null,
    })
    // The conversation is freed before the log tells of the end, so whoever reacts to that event
    // can begin the next turn at once.
    conversation.active_turn = null
    conversation.pending_proposals = []
    // A failed turn also ends as done; its status in the event tells it from one that succeeded.
    const type = outcome === 'stopped' ? 'cancelled' : 'done'
    const end = { status: outcome, assistant_message_id: message.id }
    logOf(conversation.id).end(turn.id, type, end)
  }

  return {
    log: logOf,
    begin(conversation, user, message) {
      // The check comes before anything is created, so a refused message leaves no turn or
      // presentation behind.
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
      }
      message.turn_id = id
      // The log's head was read before the turn wrote anything. If it was 12, a reader who resumes
      // after 12 gets the turn from its first event.
      conversation.active_turn = {
        turn_id: id,
        status: 'running',
        resume_from_seq: turn.startsAfter,
        presentation_id: turn.presentation.presentation_id,
      }
      // Both maps are filled before the work starts, because work runs at once up to its first
      // await and finish removes the turn from running.
      begun.set(id, turn)
      running.set(id, stopper)
      void work(turn, stopper.signal)
      return turn
    },
    turn: (turnId) => begun.get(turnId),
    steer: (turnId, message) => void begun.get(turnId)?.steering.push(message),
    stop: (turnId) => running.get(turnId)?.abort(),
  }
}
