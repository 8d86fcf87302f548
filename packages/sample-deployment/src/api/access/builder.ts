/*
 * Keeps chats and their messages in data.accessChats for holders of manage_roles. Both POST routes
 * create their record inside idempotent.once, and the message routes find their chat through
 * chatOf, which throws when the id is unknown.
 */
import { z } from 'zod'
import { notFound } from '../../http/errors.ts'
import { pageAt, positions } from '../../http/paging.ts'
import type { Routes } from '../../http/routes.ts'
import { newId } from '../../ids.ts'
import type { World } from '../../world.ts'

/** Chats about access; no screen draws them yet, so the answers are plain records. */
export function accessBuilderRoutes({ holding }: Routes, world: World) {
  const { data, idempotent } = world
  const managers = holding('manage_roles')
  const key = z.string().min(1)
  const CHATS = '/access/builder/chats'

  managers.get(CHATS, { query: positions }, ({ query }) =>
    pageAt(
      data.accessChats.map(({ id }) => ({ id })),
      query,
    ),
  )
  managers.post(CHATS, { body: z.strictObject({ idempotency_key: key }) }, ({ body, user }) =>
    idempotent.once(`${user.id} access chat`, body.idempotency_key, body, () => {
      const chat = { id: newId(), messages: [] }
      data.accessChats.push(chat)
      return { id: chat.id }
    }),
  )

  function chatOf(id: string) {
    const chat = data.accessChats.find((each) => each.id === id)
    if (!chat) throw notFound('No such chat')
    return chat
  }
  managers.get(`${CHATS}/:chatId/messages`, { query: positions }, ({ param, query }) =>
    pageAt(chatOf(param('chatId')).messages, query),
  )
  const newMessage = z.strictObject({ content: z.string().min(1), idempotency_key: key })
  managers.post(`${CHATS}/:chatId/messages`, { body: newMessage }, ({ body, param }) => {
    // Comes before once because the scope is built from the chat's id, and an unknown chat should
    // fail before the key is used.
    const chat = chatOf(param('chatId'))
    return idempotent.once(`${chat.id} message`, body.idempotency_key, body, () => {
      const message = { id: newId(), role: 'user', content: body.content }
      chat.messages.push(message)
      return message
    })
  })
}
