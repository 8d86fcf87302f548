/*
 * Lists, starts, reads, changes and deletes the conversations of a signed-in user, and adds
 * messages to them. Conversations live in the shared chats.conversations array, which the list
 * filters and the delete route splices. Routes for one conversation fetch it with
 * chats.conversation and the calling user before they touch it. Handlers that create or change
 * something run their lookups first, so a lookup that throws leaves nothing half done. The path
 * and the mode schema are exported for reuse by other routes.
 */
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
import { cursor, pageOf } from '../../http/paging.ts'
import type { Routes } from '../../http/routes.ts'
import { flag, positiveNumber } from '../../http/schemas.ts'
import type { World } from '../../world.ts'

/**
 * Handlers read the id with param('conversationId'), so that name and this placeholder must stay
 * the same.
 */
export const CONVERSATION = '/chat-conversations/:conversationId'

export const approveMode = z.enum(['manual', 'auto_review', 'always'])
const attachments = z.array(z.looseObject({ path: z.string() })).nullish()

export function conversationRoutes({ signedIn }: Routes, { clock, data, turns }: World) {
  const { chats } = data
  const now = () => isoTime(clock.now())

  // A cursor is valid within one group only. Without project_id or unfiled the answer spans
  // several groups, so before is refused there.
  const listQuery = z
    .strictObject({
      limit: positiveNumber.optional(),
      project_id: z.string().optional(),
      unfiled: flag.optional(),
      before: cursor.optional(),
    })
    .refine(({ before, project_id, unfiled }) => !before || project_id || unfiled, {
      path: ['before'],
      error: 'Every group has its own cursor, so name the group',
    })
  /** The groups that a caller asks for: one project, everything outside of projects, or all. */
  function groupsFor({ project_id, unfiled }: z.output<typeof listQuery>, user: Person) {
    // The project is looked up for this user, not just taken from the query. If both filters are
    // given, project_id wins over unfiled.
    if (project_id) return [chats.project(project_id, user).id]
    const projects = chats.projects.filter(({ user_id }) => user_id === user.id)
    // Null stands for conversations outside of projects. A user with projects p1 and p2 gets
    // [null, 'p1', 'p2'], and projects without conversations still get a group.
    return unfiled ? [null] : [null, ...projects.map(({ id }) => id)]
  }
  // Pages are ordered by updated_at, so a conversation that was just changed through the patch
  // route moves towards the front.
  const newestFirst = { by: ({ updated_at }: Conversation) => updated_at, newestFirst: true }
  signedIn.get('/chat-conversations', { query: listQuery }, ({ query, user }) => {
    const { limit = 50, before } = query
    // Each group is paged separately with the same limit: with three groups and a limit of 50, the
    // answer may hold up to 150 conversations.
    const groups = groupsFor(query, user).map((project_id) => {
      // Side chats belong to their documents and stand in no list.
      const members = chats.conversations.filter(
        (each) =>
          each.user_id === user.id &&
          each.project_id === project_id &&
          each.scoped_loomwell_path === null,
      )
      return { project_id, ...pageOf(members, newestFirst, { limit, cursor: before }) }
    })
    // Conversations of all groups go into one flat list, while pages keeps one next_cursor for
    // each group, so that a client can continue any of them alone.
    return {
      conversations: groups.flatMap(({ items }) => items).map(conversationSummary),
      pages: groups.map(({ project_id, next_cursor }) => ({ project_id, next_cursor })),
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
    // The project, the document and the attachments are resolved before chats.start. If one of
    // them throws, no empty conversation stays behind.
    if (body.project_id) chats.project(body.project_id, user)
    if (body.scoped_loomwell_path) data.knowledge.open(body.scoped_loomwell_path, user)
    const attachments = attachmentsOf(body.attachments, user, data)
    // Without a title, or with null, the first 60 characters of the message serve as one. An empty
    // string counts as a title and is kept.
    const conversation = chats.start(
      {
        title: body.title ?? body.message.slice(0, 60),
        project_id: body.project_id ?? null,
        scoped_loomwell_path: body.scoped_loomwell_path ?? null,
        approve_mode: body.approve_mode,
      },
      user,
    )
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
    // The last match in stored order is reused, so opening the same document again leads back to
    // the same chat instead of starting another.
    const known = chats.conversations.findLast(
      (each) => each.user_id === user.id && each.scoped_loomwell_path === path,
    )
    const conversation = known ?? chats.start({ title: path, scoped_loomwell_path: path }, user)
    return conversationRecord(conversation, { limit: body.message_limit })
  })

  const readQuery = z.strictObject({
    message_limit: positiveNumber.optional(),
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
    // Only a real project id needs the lookup; its result is dropped. It stands before the first
    // write, so a throw leaves the conversation as it was.
    if (body.project_id) chats.project(body.project_id, user)
    // The default applies to undefined only. An absent project_id keeps the present project, while
    // null takes the conversation out of it.
    const { approve_mode, project_id = conversation.project_id, title } = body
    // The mode goes through changeApproveMode rather than the Object.assign below, because that
    // function also gets the data.decided callback.
    if (approve_mode) changeApproveMode(conversation, approve_mode, data.decided)
    // An absent title changes nothing, and null becomes an empty string.
    if (title !== undefined) conversation.title = title ?? ''
    Object.assign(conversation, { project_id, updated_at: now() })
    return conversationSummary(conversation)
  })
  signedIn.delete(CONVERSATION, {}, ({ param, user }) => {
    const conversation = chats.conversation(param('conversationId'), user)
    // A running turn is stopped while the conversation is still in the list; after the splice, the
    // routes above could no longer find it.
    if (conversation.active_turn) turns.stop(conversation.active_turn.turn_id)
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
