/*
 * Lets signed-in people list and open builder chats, post messages in them, ask for a stop, read
 * their events and replace one chat by a new one. Routes with a chat id first resolve it through
 * builder.chat together with the asking user, then read or append to that chat's event log.
 * Messages, stops and archivings leave events there, which clients fetch in pages by sequence
 * number. Posts that carry an idempotency key do their work inside idempotent.once, under a scope
 * naming the user or the chat.
 */
import { z } from 'zod'
import type { BuilderChat } from '../../data/builder.ts'
import type { Routes } from '../../http/routes.ts'
import { wholeNumber } from '../../http/schemas.ts'
import { newId } from '../../ids.ts'
import type { World } from '../../world.ts'

const CHATS = '/v2/agent-builder/chats'
const PAGE = 100

const keyed = z.strictObject({ idempotency_key: z.string().min(1) })

/** The chat in which people change agents by talking about them. */
export function builderRoutes({ signedIn }: Routes, { data, idempotent }: World) {
  const { builder } = data

  // Both lists are given out whole, so that nobody can hold a cursor for them.
  signedIn.get(CHATS, {}, ({ user }) => ({
    chats: builder.of(user),
    next_cursor: null,
  }))
  signedIn.post(CHATS, { body: keyed }, ({ body, user }) =>
    idempotent.once(`${user.id} builder`, body.idempotency_key, body, () => ({
      chat: builder.create(user),
    })),
  )
  signedIn.get(`${CHATS}/:chatId/history`, {}, ({ param, user }) => {
    const chat = builder.chat(param('chatId'), user)
    return { chat, messages: builder.messages(chat.chat_id), next_cursor: null }
  })

  const message = keyed.extend({ content: z.string().min(1).max(16_000) })
  signedIn.post(`${CHATS}/:chatId/messages`, { body: message }, ({ body, param, user }) => {
    const chat = builder.chat(param('chatId'), user)
    return idempotent.once(`${chat.chat_id} message`, body.idempotency_key, body, () => {
      const said = builder.say(chat, 'user', body.content)
      const job_id = newId()
      builder.append(chat, 'user_message', { message_id: said.message_id, text: said.content })
      builder.append(chat, 'job_status', jobStatus('queued'), job_id)
      return { message: said, job_id }
    })
  })
  // The message handler above uses this constant before its declaration, which works because the
  // handler first runs on a request, when the constant has been set.
  const jobStatus = (status: string) => ({
    status,
    invocation: 'user',
    parent_job_id: null,
    terminal_at: null,
  })
  signedIn.post(`${CHATS}/:chatId/stop`, {}, ({ param, user }) => {
    const chat = builder.chat(param('chatId'), user)
    // A job leaves one event per status, so only the newest tells its present state. After queued
    // and then stop_requested, a second stop finds stop_requested and appends nothing.
    const job = builder.events(chat.chat_id).findLast(({ type }) => type === 'job_status')
    if (job && ['queued', 'running'].includes(String(job.payload['status']))) {
      builder.append(chat, 'job_status', jobStatus('stop_requested'), job.job_id)
    }
    return { chat }
  })

  const eventQuery = z.strictObject({
    after_seq: wholeNumber,
    high_watermark: wholeNumber.optional(),
  })
  signedIn.get(`${CHATS}/:chatId/events`, { query: eventQuery }, ({ param, query, user }) => {
    const chat = builder.chat(param('chatId'), user)
    // A client that sends the same high_watermark with each page reads up to a fixed end, even
    // while new events are appended.
    const high_watermark = query.high_watermark ?? chat.last_event_seq
    // Sequence numbers serve as array positions, which needs event n to sit at index n - 1. With
    // after_seq 100 and a watermark of 250, slice(100, 200) yields events 101 to 200, next_seq
    // becomes 200 and has_more is true.
    const events = builder
      .events(chat.chat_id)
      .slice(query.after_seq, Math.min(high_watermark, query.after_seq + PAGE))
    const next_seq = events.at(-1)?.seq ?? query.after_seq
    return { v: 2, events, next_seq, high_watermark, has_more: next_seq < high_watermark }
  })

  /** Closes a chat and opens the next one. */
  function replace(chat: BuilderChat, reason: string, user: Parameters<typeof builder.create>[0]) {
    chat.status = 'archived'
    builder.append(chat, 'chat_status', { status: 'archived', reason })
    return { chat: builder.create(user) }
  }
  // The action is part of the scope, so one key used for both clear and continue counts as two
  // requests. It is also the reason written into the event.
  for (const action of ['clear', 'continue']) {
    signedIn.post(`${CHATS}/:chatId/${action}`, { body: keyed }, ({ body, param, user }) => {
      const chat = builder.chat(param('chatId'), user)
      return idempotent.once(`${chat.chat_id} ${action}`, body.idempotency_key, body, () =>
        replace(chat, action, user),
      )
    })
  }
}
