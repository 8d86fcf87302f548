/*
 * Holds builder chats, their messages and their events in memory, in one list of each for all
 * people, and filters them by owner or chat when read. Messages and events are numbered separately
 * by two counters on the chat, which saying and appending move on. Appending also calls the
 * listeners, before it returns. Saying something tells nobody, so a caller that wants listeners to
 * hear of a message has to append an event as well.
 */
import { isoTime, type DeploymentClock } from '../clock.ts'
import { conflict, notFound } from '../http/errors.ts'
import { newId } from '../ids.ts'
import type { Person } from './people.ts'

export interface BuilderChat {
  chat_id: string
  owner_id: string
  profile: 'agent_builder'
  title: string
  status: 'active' | 'archived'
  /**
   * The last number given, 0 before the first. A chat can be at message 2 and event 7.
   */
  last_message_seq: number
  last_event_seq: number
  created_at: string
  updated_at: string
}

/** One numbered step of a builder chat, in the one envelope that every step has. */
interface BuilderEvent {
  v: 2
  id: string
  chat_id: string
  job_id: string | null
  seq: number
  type: string
  at: string
  payload: Record<string, unknown>
}

interface BuilderMessage {
  message_id: string
  chat_id: string
  sequence: number
  role: 'user' | 'builder'
  content: string
  created_at: string
  tool_name: null
  tool_data: null
}

export interface BuilderStore {
  create(owner: Person): BuilderChat
  chat(id: string, user: Person): BuilderChat
  of(user: Person): BuilderChat[]
  say(chat: BuilderChat, role: BuilderMessage['role'], content: string): BuilderMessage
  messages(chatId: string): readonly BuilderMessage[]
  /** Adds the next event of a chat and tells the listeners. */
  append(
    chat: BuilderChat,
    type: string,
    payload: Record<string, unknown>,
    jobId?: string | null,
  ): BuilderEvent
  events(chatId: string): readonly BuilderEvent[]
  /** How many of the next events no socket tells: they can only be read. */
  untold: number
  onEvent(listener: (chat: BuilderChat, event: BuilderEvent) => void): () => void
}

export function createBuilderStore(clock: DeploymentClock): BuilderStore {
  const chats: BuilderChat[] = []
  const messages: BuilderMessage[] = []
  const events: BuilderEvent[] = []
  const listeners = new Set<(chat: BuilderChat, event: BuilderEvent) => void>()
  const now = () => isoTime(clock.now())

  return {
    untold: 0,
    create(owner) {
      const chat: BuilderChat = {
        chat_id: newId(),
        owner_id: owner.id,
        profile: 'agent_builder',
        title: 'Agent Builder',
        status: 'active',
        last_message_seq: 0,
        last_event_seq: 0,
        created_at: now(),
        updated_at: now(),
      }
      chats.push(chat)
      return chat
    },
    chat(id, user) {
      // Somebody else's chat gives the same answer as an unknown id.
      const chat = chats.find(({ chat_id, owner_id }) => chat_id === id && owner_id === user.id)
      if (!chat) throw notFound('No such chat')
      return chat
    },
    // Chats are stored as they are created, so the reverse puts the newest first, whatever was
    // updated since. The filter makes a new array, and the stored order stays.
    of: (user) => chats.filter(({ owner_id }) => owner_id === user.id).toReversed(),
    say(chat, role, content) {
      // Refused before the counter moves, so the numbers get no gap. Events can still be appended
      // to an archived chat.
      if (chat.status === 'archived') throw conflict('This chat has been closed')
      chat.last_message_seq += 1
      const message: BuilderMessage = {
        message_id: newId(),
        chat_id: chat.chat_id,
        sequence: chat.last_message_seq,
        role,
        content,
        created_at: now(),
        tool_name: null,
        tool_data: null,
      }
      messages.push(message)
      return message
    },
    messages: (chatId) => messages.filter(({ chat_id }) => chat_id === chatId),
    append(chat, type, payload, job_id = null) {
      // Raised first, so numbering starts at 1. The event then takes its number and time from the
      // chat, and both agree.
      chat.last_event_seq += 1
      chat.updated_at = now()
      const event: BuilderEvent = {
        v: 2,
        id: newId(),
        chat_id: chat.chat_id,
        job_id,
        seq: chat.last_event_seq,
        type,
        at: chat.updated_at,
        payload,
      }
      // Stored before the listeners run, so one that reads the events finds this one. If a
      // listener throws, the event stays, but the listeners after it are not called.
      events.push(event)
      listeners.forEach((listener) => listener(chat, event))
      return event
    },
    events: (chatId) => events.filter(({ chat_id }) => chat_id === chatId),
    onEvent(listener) {
      // A set holds the same function once, however often it is added, and a single removal ends
      // it.
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
  }
}
