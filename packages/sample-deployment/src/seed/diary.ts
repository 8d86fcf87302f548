/*
 * Builds one long conversation of 500 turns, but writes its content only when somebody first reads
 * it. seedDiary sets the id and the dates at once and puts getters in front of the three lists.
 * The first read of any of them runs writeDiary, which fills all three together from the entries
 * of a text file.
 */
import { DAY, isoTime, MINUTE, SECOND } from '../clock.ts'
import type { ChatStore, Conversation, WorkItem } from '../data/chats.ts'
import type { Person } from '../data/people.ts'
import { newId, stableId } from '../ids.ts'
import type { World } from '../world.ts'
import diary from './diary.txt?raw'

const TURNS = 500
const SHOPS = [
  'Lumen Porto',
  'Ljusbutiken',
  'Haus Nord',
  'Casa Clara',
  'Atelier Lyon',
  'Studio Vasa',
]

/** A conversation of a thousand messages, for measuring. Nobody could wait until it happened again. */
export function seedDiary({ clock, data: { chats } }: World, user: Person) {
  const end = clock.now() - 13 * DAY
  const conversation = chats.start({ title: 'Questions from shops, all year' }, user)
  conversation.id = stableId('conversation diary')
  // A turn takes 90 minutes, so 500 of them begin 31.25 days before the end. The last one starts
  // 90 minutes before it, and its answer comes 8 seconds later, as in writeDiary.
  conversation.created_at = isoTime(end - TURNS * 90 * MINUTE)
  const last = end - 90 * MINUTE
  conversation.last_accepted_user_message_at = isoTime(last)
  conversation.updated_at = isoTime(last + 8 * SECOND)
  // Half of the work of a deployment, and hardly anybody opens it.
  const { messages, presentations, work } = conversation
  // Shared by the three getters and set before the writing starts. writeDiary reads these lists
  // itself, and without the flag it would call itself again without end.
  let isWritten = false
  for (const [name, list] of Object.entries({ messages, presentations, work })) {
    Object.defineProperty(conversation, name, {
      get() {
        if (!isWritten) {
          isWritten = true
          // Kept aside and put back after the writing, so that reading old messages can't change
          // the dates of the conversation.
          const { last_accepted_user_message_at, updated_at } = conversation
          writeDiary(chats, conversation, end)
          Object.assign(conversation, { last_accepted_user_message_at, updated_at })
        }
        return list
      },
    })
  }
}

function writeDiary(chats: ChatStore, conversation: Conversation, end: number) {
  const entries = diary.split('\n===\n').map((entry) => entry.trim())
  for (let turn = 0; turn < TURNS; turn += 1) {
    const from = end - (TURNS - turn) * 90 * MINUTE
    // Entries and shops repeat, each in its own rhythm, while the order number grows by 7: turn 2
    // gives 10214.
    const text = (entries[turn % entries.length] ?? '')
      .replaceAll('{shop}', SHOPS[turn % SHOPS.length] ?? '')
      .replaceAll('{number}', String(10_200 + turn * 7))
    // The first line of an entry is the question, the rest is the answer.
    const [question = ''] = text.split('\n', 1)
    const answer = text.slice(question.length).trim()
    const turn_id = newId()
    const ids = {
      presentation_id: newId(),
      conversation_id: conversation.id,
      generation_id: newId(),
    }
    const asked = chats.say(conversation, {
      role: 'user',
      content: question,
      turn_id,
      created_at: isoTime(from),
    })
    const said = chats.say(conversation, {
      role: 'assistant',
      content: answer,
      turn_id,
      created_at: isoTime(from + 8 * SECOND),
    })
    // Work items share their ids with the presentation below, whose latest_work_sequence of 2 has
    // to match the number of steps.
    const step = (work_sequence: number, item: Pick<WorkItem, 'kind' | 'text' | 'display_state'>) =>
      conversation.work.push({
        ...ids,
        ...item,
        work_item_id: newId(),
        work_sequence,
        attempt: 1,
        round: 1,
        created_at: said.created_at,
      })
    step(1, {
      kind: 'reasoning_summary',
      text: 'The list of orders has this.',
      display_state: null,
    })
    step(2, { kind: 'assistant_text', text: answer, display_state: 'final' })
    conversation.presentations.push({
      ...ids,
      presentation_kind: 'executed',
      chat_turn_id: turn_id,
      user_message_id: asked.id,
      assistant_message_id: said.id,
      status: 'succeeded',
      started_at: asked.created_at,
      finished_at: said.created_at,
      active_duration_ms: 8 * SECOND,
      latest_work_sequence: 2,
      failure_kind: null,
      final_answer_text: answer,
      workflow_outputs: [],
    })
  }
}
