import { z } from 'zod'
import { notFound } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import { newId } from '../../ids.ts'
import type { World } from '../../world.ts'
import { page, pageOf, type AccessGate } from './gate.ts'

/** Chats about access; no screen draws them yet, so the answers are plain records. */
export function accessBuilderRoutes({ signedIn }: Routes, world: World, admit: AccessGate) {
  const { data, idempotent } = world
  const key = z.string().min(1)
  const CHATS = '/access/builder/chats'

  signedIn.get(CHATS, { query: page }, ({ query, user }) => {
    admit(user, 'manage_roles')
    return pageOf(
      data.accessChats.map(({ id }) => ({ id })),
      query,
    )
  })
  signedIn.post(CHATS, { body: z.strictObject({ idempotency_key: key }) }, ({ body, user }) => {
    admit(user, 'manage_roles')
    return idempotent.once(`${user.id} access chat`, body.idempotency_key, body, () => {
      const chat = { id: newId(), messages: [] }
      data.accessChats.push(chat)
      return { id: chat.id }
    })
  })

  function chatOf(id: string) {
    const chat = data.accessChats.find((each) => each.id === id)
    if (!chat) throw notFound('No such chat')
    return chat
  }
  signedIn.get(`${CHATS}/:chatId/messages`, { query: page }, ({ param, query, user }) => {
    admit(user, 'manage_roles')
    return pageOf(chatOf(param('chatId')).messages, query)
  })
  const newMessage = z.strictObject({ content: z.string().min(1), idempotency_key: key })
  signedIn.post(`${CHATS}/:chatId/messages`, { body: newMessage }, ({ body, param, user }) => {
    admit(user, 'manage_roles')
    const chat = chatOf(param('chatId'))
    return idempotent.once(`${chat.id} message`, body.idempotency_key, body, () => {
      const message = { id: newId(), role: 'user', content: body.content }
      chat.messages.push(message)
      return message
    })
  })
}
