import { HOUR, isoTime, SECOND } from '../clock.ts'
import type { ChatMessage, Conversation, WorkItem } from '../data/chats.ts'
import type { Person } from '../data/people.ts'
import { newId, stableId } from '../ids.ts'
import type { World } from '../world.ts'
import { projects, stories, type Turn } from './conversations.ts'
import { fillDates } from '../dates.ts'
import { createSteps } from './steps.ts'
import { tellErrand } from './errands.ts'
import type { Team } from './people.ts'

export function seedChats(world: World, team: Team) {
  const { clock, data } = world
  const { chats } = data
  const now = clock.now()
  const tellTurn = createTeller(world)

  const created_at = isoTime(now - 400 * HOUR)
  for (const [name, instructions] of Object.entries(projects)) {
    const id = stableId(`project ${name}`)
    const times = { created_at, updated_at: created_at }
    chats.projects.push({ id, user_id: team.maria.id, name, instructions, ...times })
  }
  for (const { hoursAgo, project, title, turns, who } of stories) {
    const user = team[who]
    const conversation = chats.start({ title: fillDates(title, now) }, user)
    const endedAt = now - hoursAgo * HOUR
    conversation.id = stableId(`conversation ${title}`)
    conversation.project_id = project ? stableId(`project ${project}`) : null
    conversation.created_at = isoTime(endedAt - turns.length * 120 * SECOND)
    turns.forEach((turn, position) =>
      tellTurn(conversation, user, turn, endedAt - (turns.length - 1 - position) * 120 * SECOND),
    )
  }
}

/** Tells turns as if an agent had just worked on them. */
export function createTeller(world: World) {
  const { clock, data } = world
  const { chats } = data
  const now = clock.now()
  const { activity, citationsOf } = createSteps(world)

  return function tellTurn(
    conversation: Conversation,
    user: Person,
    turn: Turn,
    endedAt: number,
    asked: Partial<ChatMessage> = {},
  ) {
    const turn_id = newId()
    const startedAt = endedAt - turn.seconds * SECOND
    const citations = citationsOf(turn, user)
    const answer = fillDates(turn.answer, now).replace(/\[(\d)\]/g, (_all, index: string) => {
      const { reference_id = '' } = citations[Number(index) - 1] ?? {}
      return `[cite:${reference_id}]`
    })
    const ids = {
      presentation_id: newId(),
      conversation_id: conversation.id,
      generation_id: newId(),
    }
    const items = turn.steps.map((step, position): WorkItem => {
      const at = startedAt + ((position + 1) / (turn.steps.length + 1)) * (endedAt - startedAt)
      return {
        ...ids,
        work_item_id: newId(),
        work_sequence: position + 1,
        attempt: 1,
        round: 1,
        display_state: null,
        created_at: isoTime(at),
        ...('think' in step
          ? { kind: 'reasoning_summary', text: step.think }
          : { kind: 'activity', payload: activity(step, user, at) }),
      }
    })
    const question = chats.say(conversation, {
      turn_id,
      role: 'user',
      content: fillDates(turn.ask, now),
      created_at: isoTime(startedAt),
      ...asked,
    })
    const reply: Partial<ChatMessage> = {
      turn_id,
      created_at: isoTime(endedAt),
      citations,
      activities: items.flatMap(({ payload }) => (payload ? [payload] : [])),
      quick_actions: turn.quickActions ?? [],
      quick_actions_status: 'complete',
    }
    const said = chats.say(conversation, { role: 'assistant', content: answer, ...reply })
    conversation.work.push(...items, {
      ...ids,
      work_item_id: newId(),
      work_sequence: items.length + 1,
      attempt: 1,
      round: 1,
      kind: 'assistant_text',
      display_state: 'final',
      text: answer,
      created_at: isoTime(endedAt),
    })
    conversation.presentations.push({
      ...ids,
      presentation_kind: 'executed',
      chat_turn_id: turn_id,
      user_message_id: question.id,
      assistant_message_id: said.id,
      status: 'succeeded',
      started_at: isoTime(startedAt),
      finished_at: isoTime(endedAt),
      active_duration_ms: turn.seconds * SECOND,
      latest_work_sequence: items.length + 1,
      failure_kind: null,
      final_answer_text: answer,
      workflow_outputs: [],
    })
    for (const errand of turn.errands ?? []) {
      tellErrand(world, user, errand, {
        conversation_id: conversation.id,
        turn_id,
        startedAt,
        endedAt,
      })
    }
  }
}
