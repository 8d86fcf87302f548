/*
 * Wraps the builder chat commands in typed calls and checks what comes back. Each method sends its
 * command through `ask`, admits the answer with a message that names the broken contract, and
 * returns only the members the interface promises. Strictness differs on purpose of use: a history
 * leaves out messages it cannot read, while one unsound event refuses a whole replay. Sending and
 * stopping report nothing but success or failure.
 */
import { uniqueId } from '@shared/ids/uniqueId'
import { anything, flag, having, integer, listOf, oneOf } from '@shared/json/checks'
import { isRecord, textOf } from '@shared/json/records'
import { admit, withReadableRows } from '../invalidAnswer'
import { askOf, commandsOf } from '../requestCommand'
import type { LoomwellTransport } from '../transport'
import {
  isBuilderChat,
  sanitizeLegacyMessage,
  type BuilderChat,
  type BuilderHistoryMessage,
} from './chats'
import { isNumberedEvent, readBuilderEvent, type BuilderV2Event } from './events'

/** The same key marks the same request, however often it is sent. */
interface Keyed {
  /**
   * Chosen by the caller, who must keep it for a repeated attempt.
   */
  idempotency_key: string
}

interface Page {
  /** Names the next page; null on the last one. */
  next_cursor: string | null
}

/**
 * One stretch of a chat's events, in the v2 form. While has_more is true there is more to fetch.
 */
interface BuilderEventPage {
  v: 2
  events: BuilderV2Event[]
  next_seq: number
  high_watermark: number
  has_more: boolean
}

/** The chats in which the agent builder reads and edits drafts. */
export interface BuilderClient {
  listBuilderChats(cursor?: string): Promise<Page & { chats: BuilderChat[] }>
  createBuilderChat(body: Keyed): Promise<{ chat: BuilderChat }>
  getBuilderChatHistory(
    chatId: string,
    cursor?: string,
  ): Promise<Page & { chat: BuilderChat; messages: BuilderHistoryMessage[] }>
  /** The message itself arrives as an event. */
  sendBuilderMessage(chatId: string, body: Keyed & { content: string }): Promise<void>
  stopBuilderJob(chatId: string): Promise<void>
  /** Without a high watermark the page ends at the newest event. */
  listBuilderEvents(
    chatId: string,
    afterSeq?: number,
    highWatermark?: number,
  ): Promise<BuilderEventPage>
  /** Archives the chat; answers the new, empty one. */
  clearBuilderChat(chatId: string, body: Keyed): Promise<{ chat: BuilderChat }>
  /** Without a key of the caller every call makes another chat. */
  continueBuilderInNewChat(chatId: string, key?: string): Promise<{ chat: BuilderChat }>
}

const hasChat = having({ chat: isBuilderChat })
const hasChats = having({ chats: listOf(isBuilderChat) })
/**
 * Checks only the frame of a replay. Events pass as anything here, so that an unsound one is
 * reported by its own message later.
 */
const isReplay = having({
  v: oneOf([2]),
  events: listOf(anything),
  next_seq: integer,
  high_watermark: integer,
  has_more: flag,
})

/**
 * Shared by the calls that answer a chat, including the history, whose messages are treated
 * separately.
 */
const admitChat = (answer: unknown) =>
  admit(answer, hasChat, 'Builder chat response did not match its contract.')

/**
 * A missing cursor, or one that is not text, counts as the last page instead of an error.
 */
const nextCursor = (answer: unknown): Page => ({
  next_cursor: isRecord(answer) ? (textOf(answer.next_cursor) ?? null) : null,
})

export function createBuilderClient(transport: LoomwellTransport): BuilderClient {
  // Puts the prefix before each short name, so "list" becomes loomwell_builder_chat_list.
  const ask = commandsOf(askOf(transport), 'loomwell_builder_chat_')

  return {
    async listBuilderChats(cursor) {
      const answer = withReadableRows(await ask('list', { cursor }), { chats: isBuilderChat })
      // Checks every chat once more after the rows were sifted, and fails if there is no list at
      // all.
      const { chats } = admit(answer, hasChats, 'Builder chat list did not match its contract.')
      return { chats, ...nextCursor(answer) }
    },
    async createBuilderChat(body) {
      return admitChat(await ask('create', { body }))
    },
    async getBuilderChatHistory(chatId, cursor) {
      const answer = await ask('history', { chatId, cursor })
      const { chat } = admitChat(answer)
      // A history without a list of messages is read as empty, though a missing or unsound chat
      // has already failed above.
      const stored = isRecord(answer) && Array.isArray(answer.messages) ? answer.messages : []
      // A refused message is null, which becomes an empty list and so vanishes when flattened.
      const messages = stored.flatMap((message) => sanitizeLegacyMessage(message) ?? [])
      return { chat, messages, ...nextCursor(answer) }
    },
    async sendBuilderMessage(chatId, body) {
      await ask('message', { chatId, body })
    },
    async stopBuilderJob(chatId) {
      await ask('stop', { chatId })
    },
    async listBuilderEvents(chatId, afterSeq = 0, highWatermark) {
      const answer = await ask('events', { chatId, afterSeq, highWatermark })
      // Names the members to return one by one. Whatever else the answer holds, such as a "trace",
      // stays behind in `page`.
      const { v, next_seq, high_watermark, has_more, ...page } = admit(
        answer,
        isReplay,
        'Builder replay response did not match the v2 contract.',
      )
      // All or nothing: dropping a bad event would leave a gap that the caller could not notice.
      const events = admit(
        page.events,
        listOf(isNumberedEvent),
        'Builder v2 event did not match the public contract.',
      )
      // An event of an unknown type is kept as "unknown" with its number, so the sequence stays
      // whole.
      return { v, events: events.map(readBuilderEvent), next_seq, high_watermark, has_more }
    },
    async clearBuilderChat(chatId, body) {
      return admitChat(await ask('clear', { chatId, body }))
    },
    // The default is made anew on each call. To repeat a failed attempt pass the same key: "abc"
    // is sent as "builder-continue-abc" both times.
    async continueBuilderInNewChat(chatId, key = uniqueId()) {
      const body = { idempotency_key: `builder-continue-${key}` }
      return admitChat(await ask('continue', { chatId, body }))
    },
  }
}
