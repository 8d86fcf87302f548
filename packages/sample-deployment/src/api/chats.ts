/*
 * Serves conversations with their messages, approvals, compaction, work steps, forks and ratings,
 * and the projects that group them. All handlers share the in-memory arrays in data.chats and
 * change the found records in place, so a change shows in the next request. Routes for one
 * conversation or project look it up for the calling user before they do anything else. Slow work
 * is only announced: compaction answers 'pending' at once, and an event reports its end.
 */
import { z } from 'zod'
import { isoTime } from '../clock.ts'
import {
  CHAT_CAPABILITIES,
  conversationRecord,
  conversationSummary,
  type Conversation,
  type Project,
} from '../data/chats.ts'
import type { Person } from '../data/people.ts'
import { conflict, invalid, notFound } from '../http/errors.ts'
import type { Routes } from '../http/routes.ts'
import { flag, wholeNumber } from '../http/schemas.ts'
import { newId } from '../ids.ts'
import type { World } from '../world.ts'

const CONVERSATION = '/chat-conversations/:conversationId'
/**
 * Passed to clock.after as the wait between the 'pending' answer and the event that ends a
 * compaction.
 */
const COMPACTION_TIME = 1500

const approveMode = z.enum(['manual', 'auto_review', 'always'])
const attachments = z.array(z.looseObject({ path: z.string() })).nullish()

/**
 * Registers the conversation routes on signedIn, so each handler can rely on having a user. The
 * schemas stand right before the routes that use them.
 */
export function chatRoutes({ signedIn }: Routes, world: World) {
  const { clock, data, events, idempotent, settings } = world
  const { chats } = data
  // Timestamps come from the world's clock, the same one that drives the compaction timer.
  const now = () => isoTime(clock.now())
  // One setting feeds both flags. The function serves the status route below directly and is also
  // part of approve-status.
  const autoReview = () => ({ configured: settings.autoReview, acknowledged: settings.autoReview })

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
  // Null comes first and is always there, even if nothing is unfiled. Project ids p1, null, p1, p2
  // give [null, 'p1', 'p2']; a project without listed conversations does not appear.
  const groupsOf = (conversations: readonly Conversation[]) => [
    ...new Set([null, ...conversations.map(({ project_id }) => project_id)]),
  ]
  signedIn.get('/chat-conversations', { query: listQuery }, ({ query, user }) => {
    const { limit = 50, project_id, unfiled, before } = query
    // The filter inside listed makes a new array, so its sort leaves chats.conversations in stored
    // order, which findLast in the scoped route depends on.
    const all = listed(user)
    // With a project_id the answer has that one group, even if unfiled is given too. With unfiled
    // alone it is the group null.
    const wanted = unfiled || project_id ? [project_id ?? null] : groupsOf(all)
    const groups = wanted.map((group) => {
      const members = all.filter((each) => each.project_id === group)
      // The cursor is the id of the last conversation already shown. For members a to e, limit 2
      // and before b, start is 2, the page is c and d, and d is the next cursor because 5 > 4. An
      // id that is not in the group gives -1 + 1 = 0, the beginning.
      const start = before ? members.findIndex(({ id }) => id === before) + 1 : 0
      const page = members.slice(start, start + limit)
      const more = members.length > start + limit
      // No further members or an empty page give null, which tells the client to stop.
      return { group, page, next_cursor: more ? (page.at(-1)?.id ?? null) : null }
    })
    // The conversations of all groups form one list; pages tells for each group where it
    // continues.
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
    // A missing or null title is replaced by the first 60 characters of the message, while an
    // empty string is kept. Project and path become null when absent, the value that the list
    // filters compare with.
    const conversation = chats.start(
      {
        title: body.title ?? body.message.slice(0, 60),
        project_id: body.project_id ?? null,
        scoped_loomwell_path: body.scoped_loomwell_path ?? null,
        approve_mode: body.approve_mode,
      },
      user,
    )
    chats.say(conversation, { role: 'user', content: body.message })
    return conversationRecord(conversation)
  })

  const scoped = z.strictObject({
    scoped_loomwell_path: z.string().min(1),
    message_limit: z.int().positive().optional(),
  })
  signedIn.post('/chat-conversations/scoped', { body: scoped }, ({ body, user }) => {
    const path = body.scoped_loomwell_path
    // Opened for this user before the search, so a throw here comes before any chat is found or
    // started.
    data.knowledge.open(path, user)
    // Searches the full array and not listed, which leaves out exactly these chats. The last match
    // wins.
    const known = chats.conversations.findLast(
      (each) => each.user_id === user.id && each.scoped_loomwell_path === path,
    )
    // Only the first visit to a document starts a chat, with the path as its title; later visits
    // return the same one.
    const conversation = known ?? chats.start({ title: path, scoped_loomwell_path: path }, user)
    return conversationRecord(conversation, { limit: body.message_limit })
  })

  const readQuery = z.strictObject({
    message_limit: wholeNumber.optional(),
    messages_before: z.string().optional(),
  })
  // Both query values are optional and go on to conversationRecord, which picks the messages to
  // return.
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
    // An id must belong to a project this user can look up; null and an absent value skip that. It
    // runs before the assignment, so a throw leaves the conversation unchanged.
    if (body.project_id) chats.project(body.project_id, user)
    // The title is taken out because its null is stored as an empty string. For project_id, null
    // is stored as it is and unfiles the conversation.
    const { title, ...rest } = body
    // Fields absent from the body are not in rest and keep their value. The time is set in any
    // case, which moves the conversation to the top of its list.
    Object.assign(conversation, rest, title === undefined ? {} : { title: title ?? '' }, {
      updated_at: now(),
    })
    return conversationSummary(conversation)
  })
  signedIn.delete(CONVERSATION, {}, ({ param, user }) => {
    const conversation = chats.conversation(param('conversationId'), user)
    // The lookup returned the stored object itself, so indexOf finds it by identity.
    chats.conversations.splice(chats.conversations.indexOf(conversation), 1)
  })

  signedIn.post(
    `${CONVERSATION}/messages`,
    { body: z.strictObject({ message: z.string(), attachments }) },
    ({ body, param, user }) =>
      chats.say(chats.conversation(param('conversationId'), user), {
        role: 'user',
        content: body.message,
      }),
  )

  // Gathers what a client needs before it offers a switch, above all the generation that
  // approve-mode asks for.
  signedIn.get(`${CONVERSATION}/approve-status`, {}, ({ param, user }) => {
    const conversation = chats.conversation(param('conversationId'), user)
    return {
      approve_mode: conversation.approve_mode,
      auto_review: autoReview(),
      switching_available: true,
      approval_policy_generation: conversation.approval_policy_generation,
      pending_human_proposals: conversation.pending_proposals,
      pending_background_approvals: data.runs.pendingApprovals(conversation.id),
      active_turn: conversation.active_turn,
    }
  })
  const newMode = z.strictObject({
    approve_mode: approveMode,
    expected_policy_generation: z.int(),
  })
  signedIn.post(`${CONVERSATION}/approve-mode`, { body: newMode }, ({ body, param, user }) => {
    const conversation = chats.conversation(param('conversationId'), user)
    // The generation works as a version number: whoever read 3 can switch only while it is still
    // 3. A later caller with the same 3 gets the conflict and has to read the status again.
    if (body.expected_policy_generation !== conversation.approval_policy_generation) {
      throw conflict('The approval settings were changed elsewhere')
    }
    // The schema allows auto_review everywhere, so the deployment's own setting is checked before
    // anything is written.
    if (body.approve_mode === 'auto_review' && !settings.autoReview) {
      throw invalid('approve_mode', 'This deployment has no reviewer')
    }
    conversation.approve_mode = body.approve_mode
    // Rises with every accepted switch, even to the mode that was already set, so the caller has
    // to use the returned number next time.
    conversation.approval_policy_generation += 1
    return {
      approve_mode: conversation.approve_mode,
      approval_policy_generation: conversation.approval_policy_generation,
    }
  })
  signedIn.get('/auto-review-status', {}, autoReview)

  const decision = z.strictObject({
    decision: z.enum(['allow', 'deny']),
    native_main_binding: z.record(z.string(), z.unknown()).optional(),
  })
  signedIn.post(
    `${CONVERSATION}/proposals/:proposalId/decision`,
    { body: decision },
    ({ body, param, user }) => {
      const conversation = chats.conversation(param('conversationId'), user)
      const id = param('proposalId')
      // Only waiting proposals are searched. A second decision on the same id therefore ends in
      // not found, and the first one stands.
      const waiting = conversation.pending_proposals.find((proposal) => proposal.id === id)
      if (!waiting) throw notFound('This proposal no longer waits for a decision')
      // Builds a new array without the decided proposal instead of changing the old one.
      conversation.pending_proposals = conversation.pending_proposals.filter(
        (proposal) => proposal !== waiting,
      )
      // Called after the proposal has left the waiting list, so whoever is told here no longer
      // sees it as pending.
      data.decided(id, body.decision)
      return { ...waiting, state: body.decision === 'allow' ? 'allowed' : 'denied' }
    },
  )

  signedIn.post(
    `${CONVERSATION}/compact`,
    { body: z.strictObject({ instructions: z.string().nullable() }) },
    ({ param, user }) => {
      const conversation = chats.conversation(param('conversationId'), user)
      // Set before the answer goes out, so the client sees 'pending' both here and when it reads
      // the conversation until the timer fires.
      conversation.compaction_state = 'pending'
      clock.after(COMPACTION_TIME, () => {
        conversation.compaction_state = 'idle'
        // Looks at the messages at the end of the wait, not at the time of the request: more than
        // two count as changed.
        const changed = conversation.messages.length > 2
        const finished = { state: 'completed', changed }
        // Addressed by conversation id. The state is back to idle by now, so a client that reads
        // the conversation on this event sees the end result.
        events.publish('chat', 'compaction_status', finished, { conversationId: conversation.id })
      })
      return { id: conversation.id, compaction_state: conversation.compaction_state }
    },
  )

  const workQuery = z.strictObject({ limit: wholeNumber, cursor: z.string().optional() })
  signedIn.get(
    `${CONVERSATION}/presentations/:presentationId/work`,
    { query: workQuery },
    ({ param, query, user }) => {
      const conversation = chats.conversation(param('conversationId'), user)
      const presentation_id = param('presentationId')
      // Separates a turn that is unknown from one that has no steps yet; the latter gets an empty
      // page.
      if (!conversation.presentations.some((each) => each.presentation_id === presentation_id)) {
        throw notFound('No such turn')
      }
      const work = conversation.work.filter((item) => item.presentation_id === presentation_id)
      // The cursor is the text of the last sequence number delivered, and none means 0. With steps
      // 1 to 5, cursor '2' and limit 2, rest is 3 to 5, items are 3 and 4, and next_cursor is '4'.
      const after = Number(query.cursor ?? 0)
      const rest = work.filter(({ work_sequence }) => work_sequence > after)
      const items = rest.slice(0, query.limit)
      // Compares with what was cut off, so a page that ends exactly with the last step reports no
      // more. The last item gives the right cursor only if work is stored in rising sequence.
      const has_more = rest.length > items.length
      return {
        presentation_id,
        items,
        high_water: work.at(-1)?.work_sequence ?? 0,
        has_more,
        next_cursor: has_more ? String(items.at(-1)?.work_sequence) : null,
      }
    },
  )

  const fork = z.strictObject({
    fork_kind: z.enum(['checkpoint', 'edit']),
    checkpoint_message_id: z.string(),
    edited_message: z.string().optional(),
    idempotency_key: z.string().min(1),
  })
  signedIn.post(`${CONVERSATION}/forks`, { body: fork }, ({ body, param, user }) => {
    const source = chats.conversation(param('conversationId'), user)
    const { checkpoint_message_id, edited_message, fork_kind, idempotency_key } = body
    // The position matters, not just the match, because the cut below is made by index.
    const checkpoint = source.messages.findIndex(({ id }) => id === checkpoint_message_id)
    if (checkpoint < 0) throw notFound('No such message')
    // True when exactly one of the two holds: an edit without text, or a checkpoint with text. An
    // empty text counts as given.
    if ((fork_kind === 'edit') !== (edited_message !== undefined)) {
      throw invalid('edited_message', 'Only an edit carries a new message')
    }
    // The checks above run first, so a refused request never reaches the key. The source id in the
    // scope keeps equal keys of different conversations apart.
    return idempotent.once(`${source.id} fork`, idempotency_key, body, () => {
      // A checkpoint fork includes the chosen message, an edit stops before it. For index 2 that
      // means three messages or two.
      const kept = source.messages.slice(0, fork_kind === 'edit' ? checkpoint : checkpoint + 1)
      const copy = chats.start({ title: source.title, project_id: source.project_id }, user)
      // Messages are copied with new ids, so a rating given in one conversation does not show in
      // the other.
      copy.messages = kept.map((message) => ({ ...message, id: newId() }))
      // Comes after the messages are set, so the edited text is added behind the kept ones and not
      // overwritten by them.
      if (edited_message !== undefined) chats.say(copy, { role: 'user', content: edited_message })
      return { conversation_id: copy.id }
    })
  })

  signedIn.put(
    `${CONVERSATION}/messages/:messageId/feedback`,
    { body: z.strictObject({ rating: z.enum(['up', 'down']).nullable() }) },
    ({ body, param, user }) => {
      const { messages } = chats.conversation(param('conversationId'), user)
      const message = messages.find(({ id }) => id === param('messageId'))
      if (!message) throw notFound('No such message')
      // Overwrites any earlier rating; null clears it.
      message.feedback = body.rating
      return { rating: body.rating }
    },
  )

  signedIn.get(
    '/chat-reasoning-capabilities',
    { query: z.strictObject({ conversation_id: z.string().optional() }) },
    ({ query, user }) => {
      // Serves only as a check on the conversation. The efforts come from the settings and do not
      // depend on it.
      if (query.conversation_id) chats.conversation(query.conversation_id, user)
      return { allowed_efforts: settings.reasoningEfforts }
    },
  )
}

/**
 * Drops the owner's id and passes on everything else, so a new field on Project appears in the
 * answers by itself.
 */
const projectRecord = ({ user_id: _owner, ...project }: Project) => project

/** The groups that a person sorts conversations into. */
export function projectRoutes({ signedIn }: Routes, { clock, data }: World) {
  // The same chats object that the conversation routes use, which is why deleting a project here
  // can update conversations.
  const { chats } = data
  const now = () => isoTime(clock.now())

  signedIn.get('/chat-projects', {}, ({ user }) =>
    chats.projects.filter(({ user_id }) => user_id === user.id).map(projectRecord),
  )
  signedIn.post(
    '/chat-projects',
    { body: z.strictObject({ name: z.string().trim().min(1) }) },
    ({ body, user }) => {
      const times = { created_at: now(), updated_at: now() }
      // The name has been trimmed by the schema, so one of spaces alone was refused before this
      // point. Instructions start as null and can be set by the patch route.
      const project = {
        id: newId(),
        user_id: user.id,
        name: body.name,
        instructions: null,
        ...times,
      }
      chats.projects.push(project)
      return projectRecord(project)
    },
  )
  const update = z.strictObject({
    name: z.string().trim().min(1).optional(),
    instructions: z.string().nullable().optional(),
  })
  signedIn.patch('/chat-projects/:projectId', { body: update }, ({ body, param, user }) => {
    const project = chats.project(param('projectId'), user)
    // Only name and instructions can arrive, since the schema is strict; id and owner are out of
    // reach. Null clears the instructions, an absent field keeps its value.
    return projectRecord(Object.assign(project, body, { updated_at: now() }))
  })
  signedIn.delete('/chat-projects/:projectId', {}, ({ param, user }) => {
    const project = chats.project(param('projectId'), user)
    // The project is removed first and its id then cleared from the conversations that had it.
    // Those stay and move to the group null; without this step they would point to a project that
    // can no longer be looked up.
    chats.projects.splice(chats.projects.indexOf(project), 1)
    for (const each of chats.conversations)
      if (each.project_id === project.id) each.project_id = null
  })
}
