import { createHash } from 'node:crypto'
import { HOUR, isoTime, SECOND } from '../clock.ts'
import type { ChatMessage, Citation, Conversation, WorkItem } from '../data/chats.ts'
import { nameOf } from '../data/knowledge/nodes.ts'
import { actorOf } from '../data/knowledge/store.ts'
import type { Person } from '../data/people.ts'
import { newId, stableId } from '../ids.ts'
import type { World } from '../world.ts'
import { projects, stories, type Step, type Turn } from './conversations.ts'
import { fillDates } from './dates.ts'
import { backdate } from './knowledge.ts'
import { tellErrand } from './errands.ts'
import type { Team } from './people.ts'

const operationId = (name: string) => createHash('sha256').update(name).digest('hex')

export function seedChats(world: World, team: Team) {
  const { clock, data } = world
  const { chats, knowledge } = data
  const now = clock.now()

  /** What a step left in the work history, as the deployment writes it. */
  function activity(step: Exclude<Step, { think: string }>, user: Person, at: number) {
    const operation_id = operationId(`${JSON.stringify(step)} ${at}`)
    if ('search' in step) {
      return {
        type: 'search',
        tool: 'searchDocuments',
        state: 'succeeded',
        message: `Searching for ${fillDates(step.search, now)}`,
        operation_id,
      }
    }
    const path = 'read' in step ? step.read : step.edited
    const file = { path, filename: nameOf(path), operation_id }
    if ('read' in step) {
      return {
        type: 'file_read',
        tool: 'readDocumentByPath',
        message: 'Read file.',
        call_id: newId(),
        ...file,
      }
    }
    return {
      type: 'file_change',
      tool: 'editDocument',
      action: 'edited',
      message: `Edited ${nameOf(path)}`,
      entity_type: 'document',
      content_type: 'text/markdown',
      comparison_ref: editByAgent(path, user, at),
      ...file,
    }
  }

  /** Writes the document as it stands once more, over a version that lacked its open points. */
  function editByAgent(path: string, user: Person, at: number) {
    const { node } = knowledge.open(path, user)
    const after = node.content
    node.content = after.replace(/(\| -+ \|.*\n)(\|.*\n)+/, '$1| Certificate | Ines | soon |\n')
    node.revisions[node.revision] = node.content
    const before_revision = node.revision
    knowledge.commit(node, after, actorOf(user), { source: 'agent' })
    backdate(node, at)
    return { node_id: node.id, before_revision, after_revision: node.revision }
  }

  function citationsOf({ quotes = [] }: Turn, user: Person): Citation[] {
    return quotes.map(([path, quote], position) => {
      const { node } = knowledge.open(path, user)
      const line = node.content.split('\n').findIndex((text) => text.includes(quote)) + 1
      return {
        type: 'loomwell_document',
        index: position + 1,
        reference_id: node.id.replaceAll('-', '').slice(0, 10),
        document: { id: node.id, path, title: /^# (.+)$/m.exec(node.content)?.[1] ?? nameOf(path) },
        locator: { quote, line_start: line, line_end: line },
      }
    })
  }

  function tellTurn(conversation: Conversation, user: Person, turn: Turn, endedAt: number) {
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
