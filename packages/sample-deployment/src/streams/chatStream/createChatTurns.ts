/*
 * Runs the agent's turns, one at a time in a conversation, from the message that starts them to
 * the stored answer. Beginning a turn registers it and starts its work without waiting for it; the
 * work plays a story on a fresh stage, and finishing stores the answer, completes the presentation
 * and closes the turn in the log. Logs are kept by conversation, while turns, their stoppers and
 * their endings are kept by turn id. Stopping and concluding both abort the same signal and differ
 * in the reason they give.
 */
import { isoTime, SECOND } from '../../clock.ts'
import {
  conversationSummary,
  type ChatMessage,
  type Conversation,
  type TurnPresentation,
} from '../../data/chats.ts'
import { conflict } from '../../http/errors.ts'
import { newId } from '../../ids.ts'
import type { World } from '../../world.ts'
import type { ChatStory } from '../../stories/chat/chatAgent.ts'
import { chatStoryFor } from '../../stories/chat/words.ts'
import { createAgent, type Ending } from '../../stories/createAgent.ts'
import { createChatAgent } from './createChatAgent.ts'
import { createChatStage, type ChatStage } from './chatStage.ts'
import type { ChatTurns, Turn } from './chatTurns.ts'
import { createChatLog, type ChatLog } from './log.ts'

/**
 * Given as the abort reason, it lets work tell a concluded turn from a stopped one.
 */
const CONCLUDED = 'concluded'
const SUGGESTION_TIME = 2 * SECOND
const SUGGESTIONS = ['Make it shorter', 'Send it to Tomás']

/** Everything that turns work with is there before them. */
export function createChatTurns(world: Omit<World, 'turns'>): ChatTurns {
  const { clock, data } = world
  const logs = new Map<string, ChatLog>()
  const begun = new Map<string, Turn>()
  const running = new Map<string, AbortController>()
  const endings = new Map<string, Promise<void>>()

  // Makes the log on first use and hands out the same one afterwards, so turns of a conversation
  // share one sequence of events.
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
      workflow_outputs: [],
    }
    conversation.presentations.push(presentation)
    return presentation
  }

  async function work(turn: Turn, tell: ChatStory, stopped: AbortSignal) {
    const { conversation, prompt, steering, user } = turn
    const log = logOf(conversation.id)
    const stage = createChatStage(turn, log, world)
    const { agent, play } = createAgent(stage, { task: prompt, user, stopped }, world)
    const chatAgent = createChatAgent(agent, stage, turn, world)
    const ending = await play(async () => {
      // True for the conversation's first message alone, so later turns do not announce the title
      // again.
      if (conversation.messages.length === 1) {
        log.mention(turn.id, 'title', { conversation: conversationSummary(conversation) })
      }
      await tell(chatAgent)
      // Messages wait until the story has been told. The queue is looked at again after each one,
      // so what arrives during a reply is still heard.
      for (let wish = steering.shift(); wish; wish = steering.shift()) await chatAgent.hear(wish)
    })
    // A concluded turn counts as succeeded, whatever ending the aborted play reports.
    finish(turn, stopped.reason === CONCLUDED ? { outcome: 'succeeded' } : ending, stage)
  }

  function finish(turn: Turn, ending: Ending, stage: ChatStage) {
    const { conversation, presentation, steering, user } = turn
    // What a turn has accepted belongs to its work, also when it was stopped before it could listen.
    for (const text of steering.splice(0)) stage.note({ kind: 'steering', text })
    const { extras, text } = stage
    const { outcome } = ending
    const failure = outcome === 'failed' ? ending : null
    // Suggestions are held back from the message here, because suggest adds them later.
    const { quick_actions, ...kept } = extras
    // From here on, stop and conclude find no controller and do nothing.
    running.delete(turn.id)
    const message = data.chats.say(conversation, {
      role: 'assistant',
      turn_id: turn.id,
      content: text,
      completion_status: outcome,
      error_details: failure?.message ?? null,
      ...kept,
    })
    if (outcome === 'succeeded' && user.chat_suggestions_enabled) suggest(message, quick_actions)
    const finished = clock.now()
    Object.assign(presentation, {
      assistant_message_id: message.id,
      status: outcome,
      finished_at: isoTime(finished),
      active_duration_ms: finished - Date.parse(presentation.started_at),
      failure_kind: failure?.kind ?? null,
      final_answer_text: text || null,
    })
    for (const run of data.runs.runs) if (run.parent_turn_id === turn.id) run.parent_active = false
    // Cleared before the closing event is logged, so whoever reacts to that event can begin the
    // next turn without a conflict.
    conversation.active_turn = null
    conversation.pending_proposals = []
    // A failed turn also closes with 'done'; its status tells it apart from one that succeeded.
    const type = outcome === 'stopped' ? 'cancelled' : 'done'
    const end = { status: outcome, assistant_message_id: message.id }
    logOf(conversation.id).end(turn.id, type, end)
  }

  /** Suggestions for the next question take a moment longer than the answer. */
  function suggest(message: ChatMessage, quick_actions: string[]) {
    Object.assign(message, { quick_actions: [], quick_actions_status: 'generating' })
    // Nobody waits for this timer: the turn has ended by the time the message, changed in place,
    // gets its suggestions. A story that left none gets the two standard ones.
    clock.after(SUGGESTION_TIME, () => {
      message.quick_actions = quick_actions.length > 0 ? quick_actions : SUGGESTIONS
      message.quick_actions_status = 'complete'
    })
  }

  return {
    log: logOf,
    begin(conversation, user, message, story) {
      // Checked before anything is created, so a refused message leaves no presentation and no
      // turn behind.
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
      conversation.active_turn = {
        turn_id: id,
        status: 'running',
        resume_from_seq: turn.startsAfter,
        presentation_id: turn.presentation.presentation_id,
      }
      begun.set(id, turn)
      running.set(id, stopper)
      const isCalendar = conversation.calendar_context !== null
      const tell = story ?? chatStoryFor(message.content, isCalendar)
      // Comes last because work runs at once up to its first await and needs the turn in place.
      endings.set(id, work(turn, tell, stopper.signal))
      return turn
    },
    turn: (turnId) => begun.get(turnId),
    // An unknown turn counts as ended, so waiting for it does not hang.
    ended: (turnId) => endings.get(turnId) ?? Promise.resolve(),
    steer: (turnId, message) => void begun.get(turnId)?.steering.push(message),
    stop: (turnId) => running.get(turnId)?.abort(),
    conclude: (turnId) => running.get(turnId)?.abort(CONCLUDED),
  }
}
