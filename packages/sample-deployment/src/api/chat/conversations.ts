import { z } from 'zod'
import { isoTime } from '../../clock.ts'
import {
  changeApproveMode,
  CHAT_CAPABILITIES,
  conversationRecord,
  conversationSummary,
  type Conversation,
} from '../../data/chats.ts'
import type { Person } from '../../data/people.ts'
import { attachmentsOf } from '../../data/uploads.ts'
import type { Routes } from '../../http/routes.ts'
import { flag, wholeNumber } from '../../http/schemas.ts'
import type { World } from '../../world.ts'

export const CONVERSATION = '/chat-conversations/:conversationId'

export const approveMode = z.enum(['manual', 'auto_review', 'always'])
const attachments = z.array(z.looseObject({ path: z.string() })).nullish()

export function conversationRoutes({ signedIn }: Routes, { clock, data }: World) {
  const { chats } = data
  const now = () => isoTime(clock.now())

  /** Side chats belong to their documents and stand in no list. */
  const listed = (user: Person) =>
    chats.conversations
      .filter((each) => each.user_id === user.id && each.scoped_loomwell_path === null)
      .sort((one, other) => other.updated_at.localeCompare(one.updated_at))

  const listQuery = z.strictObject({
    limit: wholeNumber.optional(),
    project_id: z.string().optional(),
    unfiled: flag.optional(),
    before: z.string().optional(),
  })
  const groupsOf = (conversations: readonly Conversation[]) => [
    ...new Set([null, ...conversations.map(({ project_id }) => project_id)]),
  ]
  signedIn.get('/chat-conversations', { query: listQuery }, ({ query, user }) => {
    const { limit = 50, project_id, unfiled, before } = query
    const all = listed(user)
    const wanted = unfiled || project_id ? [project_id ?? null] : groupsOf(all)
    const groups = wanted.map((group) => {
      const members = all.filter((each) => each.project_id === group)
      const start = before ? members.findIndex(({ id }) => id === before) + 1 : 0
      const page = members.slice(start, start + limit)
      const more = members.length > start + limit
      return { group, page, next_cursor: more ? (page.at(-1)?.id ?? null) : null }
    })
    return {
      conversations: groups.flatMap(({ page }) => page).map(conversationSummary),
      pages: groups.map(({ group, next_cursor }) => ({ project_id: group, next_cursor })),
      capabilities: CHAT_CAPABILITIES,
    }
  })

  const firstMessage = z.strictObject({
    message: z.string(),
    attachments,
    project_id: z.string().nullish(),
    title: z.string().nullish(),
    scoped_loomwell_path: z.string().nullish(),
    approve_mode: approveMode,
  })
  signedIn.post('/chat-conversations', { body: firstMessage }, ({ body, user }) => {
    const conversation = chats.start(
      {
        title: body.title ?? body.message.slice(0, 60),
        project_id: body.project_id ?? null,
        scoped_loomwell_path: body.scoped_loomwell_path ?? null,
        approve_mode: body.approve_mode,
      },
      user,
    )
    const attachments = attachmentsOf(body.attachments, user, data)
    chats.say(conversation, { role: 'user', content: body.message, attachments })
    return conversationRecord(conversation)
  })

  const scoped = z.strictObject({
    scoped_loomwell_path: z.string().min(1),
    message_limit: z.int().positive().optional(),
  })
  signedIn.post('/chat-conversations/scoped', { body: scoped }, ({ body, user }) => {
    const path = body.scoped_loomwell_path
    data.knowledge.open(path, user)
    const known = chats.conversations.findLast(
      (each) => each.user_id === user.id && each.scoped_loomwell_path === path,
    )
    const conversation = known ?? chats.start({ title: path, scoped_loomwell_path: path }, user)
    return conversationRecord(conversation, { limit: body.message_limit })
  })

  const readQuery = z.strictObject({
    message_limit: wholeNumber.optional(),
    messages_before: z.string().optional(),
  })
  signedIn.get(CONVERSATION, { query: readQuery }, ({ param, query, user }) =>
    conversationRecord(chats.conversation(param('conversationId'), user), {
      limit: query.message_limit,
      before: query.messages_before,
    }),
  )

  const update = z.strictObject({
    project_id: z.string().nullable().optional(),
    title: z.string().nullable().optional(),
    approve_mode: approveMode.optional(),
  })
  signedIn.patch(CONVERSATION, { body: update }, ({ body, param, user }) => {
    const conversation = chats.conversation(param('conversationId'), user)
    if (body.project_id) chats.project(body.project_id, user)
    const { approve_mode, project_id = conversation.project_id, title } = body
    if (approve_mode) changeApproveMode(conversation, approve_mode)
    if (title !== undefined) conversation.title = title ?? ''
    Object.assign(conversation, { project_id, updated_at: now() })
    return conversationSummary(conversation)
  })
  signedIn.delete(CONVERSATION, {}, ({ param, user }) => {
    const conversation = chats.conversation(param('conversationId'), user)
    chats.conversations.splice(chats.conversations.indexOf(conversation), 1)
  })

  signedIn.post(
    `${CONVERSATION}/messages`,
    { body: z.strictObject({ message: z.string(), attachments }) },
    ({ body, param, user }) =>
      chats.say(chats.conversation(param('conversationId'), user), {
        role: 'user',
        content: body.message,
        attachments: attachmentsOf(body.attachments, user, data),
      }),
  )
}
