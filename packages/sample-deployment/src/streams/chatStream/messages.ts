/*
 * Turns a client's command into the user message that the agent is to answer. A `start_turn` first
 * gets its conversation from `startConversation`; `placeMessage` then adds a message, or for
 * regenerating and editing goes back to an earlier one and cuts off what followed. Both change the
 * conversation's own message list in place.
 */
import type { ChatMessage, Conversation } from '../../data/chats.ts'
import type { Data } from '../../data/index.ts'
import type { Person } from '../../data/people.ts'
import { attachmentsOf } from '../../data/uploads.ts'
import { notFound } from '../../http/errors.ts'
import type { ClientFrame } from './frames.ts'

export type TurnFrame = ClientFrame<'start_turn' | 'append_turn' | 'regenerate_turn' | 'edit_turn'>

/** What a conversation is called that was prepared before anybody said something in it. */
const UNNAMED = 'New chat'
/**
 * The first line, cut to 60 UTF-16 units: a message of `Plan` and further lines below it is titled
 * `Plan`.
 */
const titleFor = (message: string) => message.split('\n', 1)[0]?.slice(0, 60) ?? ''

export function startConversation(
  frame: ClientFrame<'start_turn'>,
  user: Person,
  data: Data,
): Conversation {
  const { chats } = data
  const { approve_mode } = frame.conversation
  const title = titleFor(frame.message)
  if ('calendar_submission' in frame) {
    return chats.start({ title, approve_mode, calendar_context: { version: 1 } }, user)
  }
  const { project_id, scoped_loomwell_path, companyWideSearch = false } = frame.conversation
  // The result is unused. The call comes before the start, so that an error from it leaves no
  // conversation behind.
  if (project_id) chats.project(project_id, user)
  // Where the message is refused, no empty conversation stays.
  attachmentsOf(frame.conversation.attachments, user, data)
  return chats.start(
    {
      title: frame.conversation.title ?? title,
      project_id,
      scoped_loomwell_path,
      approve_mode,
      company_wide_search: companyWideSearch,
    },
    user,
  )
}

/** The message that a command puts before the agent. */
export function placeMessage(
  frame: TurnFrame,
  conversation: Conversation,
  user: Person,
  data: Data,
): ChatMessage {
  const { chats } = data
  if (frame.type === 'regenerate_turn') return askAgain(conversation, frame.assistant_message_id)
  if (frame.type === 'edit_turn') return edit(conversation, frame.user_message_id, frame.message)
  const content = frame.message
  if ('calendar_submission' in frame) {
    const origin_ref = { calendar_input_kind: frame.calendar_submission.input_kind }
    return chats.say(conversation, { role: 'user', content, origin: 'calendar', origin_ref })
  }
  // The first message names its attachments inside `conversation`, a later one on the frame
  // itself.
  const named = frame.type === 'start_turn' ? frame.conversation.attachments : frame.attachments
  const attachments = attachmentsOf(named, user, data)
  // Both conditions matter: a conversation that already has messages keeps its title, even if that
  // is `New chat`.
  if (conversation.messages.length === 0 && conversation.title === UNNAMED) {
    conversation.title = titleFor(content)
  }
  return chats.say(conversation, { role: 'user', content, attachments })
}

function askAgain({ messages }: Conversation, answerId: string): ChatMessage {
  const answer = messages.findIndex(({ id }) => id === answerId)
  // For question, answer, question, answer, regenerating the last one (index 3) looks through
  // indexes 0 to 2 and finds the question at 2. An unknown id gives -1, which becomes an empty
  // slice and so `notFound`, before `splice(-1)` could remove the last message.
  const asked = messages.slice(0, Math.max(0, answer)).findLast(({ role }) => role === 'user')
  if (!asked) throw notFound('Chat turn not found.')
  messages.splice(answer)
  return asked
}

function edit({ messages }: Conversation, messageId: string, content: string): ChatMessage {
  const position = messages.findIndex(({ id }) => id === messageId)
  const edited = messages[position]
  if (edited?.role !== 'user') throw notFound('No such message')
  // Reached only for a user message that was found. Everything after it goes, and the same object
  // is then changed, so its id and other fields stay.
  messages.splice(position + 1)
  return Object.assign(edited, { content })
}
