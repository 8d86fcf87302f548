/*
 * Registers the /access routes: roles, people, Spaces, account administration, drafted changes,
 * the security log and the builder chats. Handlers work on the live World data through helpers
 * that close over it, and those that demand a capability call require as their first step, before
 * any lookup or change. Lists are filtered first and cut by pageOf last, so offsets count matches.
 * Account actions take effect at once, whereas roles and grants go through a draft that is
 * prepared against a revision and then confirmed or discarded.
 */
import { z } from 'zod'
import { spaceRole } from '../data/knowledge/access.ts'
import { capabilityCatalogue, LEVEL_OF_ROLE, type Role } from '../data/access.ts'
import type { Person } from '../data/people.ts'
import { forbidden, invalid, notFound } from '../http/errors.ts'
import type { Routes } from '../http/routes.ts'
import { flag, wholeNumber } from '../http/schemas.ts'
import { newId } from '../ids.ts'
import type { World } from '../world.ts'

/**
 * Stays a plain shape instead of a schema, so that routes can spread it into a larger strict
 * object or leave q out.
 */
const page = {
  q: z.string().optional(),
  limit: wholeNumber,
  offset: wholeNumber,
}

function pageOf<Item>(
  items: readonly Item[],
  { limit, offset }: { limit: number; offset: number },
) {
  // With 45 items, limit 20 and offset 20, end is 40 and next_offset is 40; at offset 40 the last
  // five come back with null. When end equals the length there is no next page, so a client is not
  // sent to an empty one.
  const end = offset + limit
  const has_more = end < items.length
  return { items: items.slice(offset, end), has_more, next_offset: has_more ? end : null }
}

const level = z.enum(['reader', 'writer', 'manager'])
const spaceLevels = z.record(z.string(), level)
/**
 * The kind selects the shape, and strict objects refuse keys that do not belong to it: a
 * role_update that carries managed_scope fails. Omitted fields are allowed only in role_update,
 * and a null level only in direct_space_grant_set.
 */
const command = z.discriminatedUnion('kind', [
  z.strictObject({
    kind: z.literal('role_create'),
    name: z.string().min(1),
    capabilities: z.array(z.string()),
    spaces: spaceLevels,
    managed_scope: z.array(z.string()),
  }),
  z.strictObject({
    kind: z.literal('role_update'),
    role_id: z.string(),
    name: z.string().min(1).optional(),
    capabilities: z.array(z.string()).optional(),
    spaces: spaceLevels.optional(),
  }),
  z.strictObject({ kind: z.literal('role_delete'), role_id: z.string() }),
  z.strictObject({
    kind: z.literal('role_membership_set'),
    role_id: z.string(),
    subject_id: z.string(),
    present: z.boolean(),
  }),
  z.strictObject({
    kind: z.literal('direct_space_grant_set'),
    subject_id: z.string(),
    space_id: z.string(),
    level: level.nullable(),
  }),
])

/** Who may do what: roles, grants, and changes that are prepared, reviewed and confirmed once. */
export function accessRoutes({ signedIn }: Routes, world: World) {
  const { data, idempotent, mail, sessions, settings } = world
  const { access, knowledge, people } = data

  // One of the listed capabilities is enough: somebody with only view_access passes require(user,
  // 'manage_roles', 'view_access'). Without a list, only the phase is tested. The absent phase is
  // tested first, so these routes then answer as if they did not exist, whatever the user holds.
  function require(user: Person, ...anyOf: string[]) {
    if (settings.accessManagement === 'absent') throw notFound()
    const held = access.capabilitiesOf(user)
    if (anyOf.length > 0 && !anyOf.some((key) => held.includes(key))) {
      throw forbidden('You do not have this capability')
    }
  }
  // Without a search text everything matches. Case is ignored on both sides, so "ANN" finds
  // "Joanna", and a null text, such as a missing full name, counts as no match instead of failing.
  const matching = (q: string | undefined, ...texts: (string | null)[]) =>
    !q || texts.some((text) => text?.toLowerCase().includes(q.toLowerCase()))

  signedIn.get('/access/profile', {}, ({ user }) => {
    require(user)
    // administration_entry follows from the prefix alone: manage_users switches it on, while
    // view_access by itself leaves it off. A new capability's name therefore decides whether it
    // opens the administration.
    const capabilities = access.capabilitiesOf(user)
    return {
      phase: settings.accessManagement,
      revision: access.revision(),
      capabilities,
      administration_entry: capabilities.some((key) => key.startsWith('manage_')),
    }
  })
  signedIn.get('/access/capabilities', {}, () => capabilityCatalogue)

  // role.spaces maps Space ids to levels. An id without a Space yields an empty array, which
  // flatMap drops, so the answer has no entries without a name.
  const spacesOf = (role: Role) =>
    Object.entries(role.spaces).flatMap(([space_id, level]) => {
      const space = knowledge.spaces.find(({ id }) => id === space_id)
      return space ? [{ space_id, name: space.name, level }] : []
    })
  signedIn.get('/access/roles', { query: z.strictObject(page) }, ({ query, user }) => {
    require(user, 'manage_roles', 'view_access')
    const found = access.roles.filter(({ name }) => matching(query.q, name))
    return pageOf(
      found.map((role) => ({
        id: role.id,
        name: role.name,
        fixed: role.fixed,
        default_key: role.default_key,
        space_count: Object.keys(role.spaces).length,
        capability_count: role.capabilities.length,
      })),
      query,
    )
  })
  signedIn.get('/access/roles/:roleId', {}, ({ param, user }) => {
    require(user, 'manage_roles', 'view_access')
    const role = access.role(param('roleId'))
    return {
      id: role.id,
      name: role.name,
      fixed: role.fixed,
      default_key: role.default_key,
      capabilities: role.capabilities,
      spaces: spacesOf(role),
      member_count: role.members.length,
      can_maintain: !role.fixed,
      spaces_complete: true,
    }
  })

  // Fields are picked one by one because a Person also holds the password, which must not reach an
  // answer. Spreading the person here would send it.
  const account = (person: Person) => ({
    id: person.id,
    subject_id: person.id,
    email: person.email,
    full_name: person.full_name,
    status: person.is_active ? 'active' : 'inactive',
  })
  const found = (among: readonly Person[], q: string | undefined) =>
    among.filter(({ email, full_name }) => matching(q, email, full_name)).map(account)
  signedIn.get('/access/roles/:roleId/members', { query: z.strictObject(page) }, (call) => {
    require(call.user, 'manage_roles', 'view_access')
    const { members } = access.role(call.param('roleId'))
    const { q } = call.query
    return pageOf(
      found(
        people.filter(({ id }) => members.includes(id)),
        q,
      ),
      call.query,
    )
  })
  signedIn.get('/access/people', { query: z.strictObject(page) }, ({ query, user }) => {
    require(user)
    return pageOf(
      found(
        people.filter(({ is_active }) => is_active),
        query.q,
      ),
      query,
    )
  })
  // Inactive accounts are listed here, unlike in /access/people, since an administrator has to
  // find them to reactivate them.
  signedIn.get('/access/accounts', { query: z.strictObject(page) }, ({ query, user }) => {
    require(user, 'manage_users')
    return pageOf(found(people, query.q), query)
  })

  const spaceQuery = z.strictObject({ ...page, grantable_only: flag.optional() })
  signedIn.get('/access/spaces', { query: spaceQuery }, ({ query, user }) => {
    require(user)
    // grantable_only narrows the list to Spaces where spaceRole gives the caller 'admin'; without
    // the flag, the name search alone decides.
    const spaces = knowledge.spaces
      .filter(({ name }) => matching(query.q, name))
      .filter((space) => !query.grantable_only || spaceRole(space, user.id) === 'admin')
    return pageOf(
      spaces.map((space) => ({
        id: space.id,
        name: space.name,
        audience: space.audience,
        direct_manager_count: space.members.filter(({ role }) => role === 'admin').length,
        role_grant_count: access.roles.filter(({ spaces }) => space.id in spaces).length,
      })),
      query,
    )
  })
  // Dropping q makes the strict schemas built from plainPage refuse a search text, as these routes
  // would not apply one.
  const { q: _unused, ...plainPage } = page
  signedIn.get(
    '/access/spaces/:spaceId/assignments',
    { query: z.strictObject(plainPage) },
    ({ param, query, user }) => {
      require(user)
      const space = knowledge.spaces.find(({ id }) => id === param('spaceId'))
      if (!space) throw notFound('No such Space')
      const byRole = access.roles.flatMap(({ id, name, spaces }) => {
        const level = spaces[space.id]
        return level ? [{ kind: 'role', role_id: id, role_name: name, level }] : []
      })
      // Members store a Space role, while roles store a level, so LEVEL_OF_ROLE translates here to
      // give both kinds of row the same scale. The account's id is renamed to user_id.
      const direct = space.members.map(({ role, user_id }) => {
        const { id, ...person } = account(data.person(user_id))
        return { kind: 'direct', user_id: id, ...person, level: LEVEL_OF_ROLE[role] }
      })
      // Both kinds are paged as one list with roles in front. With three roles, four members and
      // limit 5, the first page holds three roles and two members, and next_offset is 5.
      return pageOf([...byRole, ...direct], query)
    },
  )

  // Serves both /access/me and the view of another subject, so the two agree. A Space for which
  // spaceRole gives nothing is left out rather than listed without a level.
  function accessOf(person: Person) {
    const roles = access.roles.filter(({ members }) => members.includes(person.id))
    return {
      subject_id: person.id,
      roles: roles.map(({ id, name, default_key, fixed }) => ({ id, name, default_key, fixed })),
      spaces: knowledge.spaces.flatMap((space) => {
        const role = spaceRole(space, person.id)
        return role ? [{ space_id: space.id, name: space.name, level: LEVEL_OF_ROLE[role] }] : []
      }),
    }
  }
  signedIn.get('/access/me', {}, ({ user }) => {
    require(user)
    return accessOf(user)
  })
  signedIn.get('/access/subjects/:subjectId', {}, ({ param, user }) => {
    require(user, 'view_access', 'manage_roles')
    const person = data.person(param('subjectId'))
    const { email, full_name, is_active } = person
    return {
      ...accessOf(person),
      subject: { display_name: full_name ?? email, email, active: is_active },
      capabilities: access.capabilitiesOf(person),
    }
  })

  // Registers one POST route per action. access.changed comes after act, so an action that throws
  // is not reported as a change, and the answer is built last to show the new status.
  const onAccount = (action: string, act: (person: Person) => void) =>
    signedIn.post(`/access/accounts/:userId/${action}`, {}, ({ param, user }) => {
      require(user, 'manage_users')
      const person = data.person(param('userId'))
      act(person)
      access.changed(user, `account.${action}`, person.id)
      return account(person)
    })
  // Clearing is_active stops new sign-ins in openSession; sessions that already exist have to be
  // revoked separately.
  onAccount('deactivate', (person) => {
    person.is_active = false
    sessions.revokeUser(person.id)
  })
  onAccount('reactivate', (person) => {
    person.is_active = true
  })
  // Only sends the message. The current password stays as it is until the person chooses another.
  onAccount('password-reset', ({ email }) =>
    mail.send({
      to: email,
      subject: `Choose a new ${settings.name} password`,
      text: 'An administrator asks you to choose a new password. Use "Forgot password?" on the sign-in screen.',
      code: null,
    }),
  )
  signedIn.post(
    '/access/accounts/:userId/password',
    { body: z.strictObject({ new_password: z.string().min(8) }) },
    ({ body, param, user }) => {
      require(user, 'manage_users')
      const person = data.person(param('userId'))
      person.password = body.new_password
      return account(person)
    },
  )
  signedIn.delete('/access/accounts/:userId', {}, ({ param, user }) => {
    require(user, 'manage_users')
    const person = data.person(param('userId'))
    // Refuses before the sessions are revoked and the person is taken out of the list, so a
    // refused request changes nothing.
    if (person === user) throw invalid('userId', 'You cannot delete your own account')
    sessions.revokeUser(person.id)
    people.splice(people.indexOf(person), 1)
    access.changed(user, 'account.delete', person.id)
    return account(person)
  })

  const prepared = z.strictObject({ expected_revision: z.int().nonnegative(), command })
  signedIn.post('/access/drafts', { body: prepared }, ({ body, user }) => {
    // expected_revision is the state the caller based the command on; prepare receives it to
    // compare with the current one.
    require(user, 'manage_roles')
    return access.prepare(body.command, body.expected_revision)
  })
  signedIn.get('/access/drafts/:draftId', {}, ({ param }) => access.draft(param('draftId')))
  signedIn.delete('/access/drafts/:draftId', {}, ({ param }) => {
    const draft = access.draft(param('draftId'))
    // Only a prepared draft can be discarded. One in another status comes back unchanged, so
    // repeating the request does no harm.
    if (draft.status === 'prepared') draft.status = 'discarded'
    return draft
  })
  const confirmation = z.strictObject({ version: z.int(), idempotency_key: z.string().min(1) })
  signedIn.post('/access/drafts/:draftId/confirm', { body: confirmation }, (call) => {
    require(call.user, 'manage_roles')
    const draft = access.draft(call.param('draftId'))
    const { idempotency_key, version } = call.body
    // The draft's id is part of the scope, which ties an idempotency key to this one confirmation.
    // The whole body goes along with the key.
    return idempotent.once(`${draft.id} confirm`, idempotency_key, call.body, () =>
      access.confirm(draft, version, call.user),
    )
  })
  signedIn.get('/access/receipts/:receiptId', {}, ({ param }) => access.receipt(param('receiptId')))

  const logQuery = z.strictObject({
    limit: wholeNumber.optional(),
    cursor: z.string().optional(),
    event_name: z.string().optional(),
    actor_id: z.string().optional(),
    target_id: z.string().optional(),
    outcome: z.enum(['attempt', 'authorized', 'denied', 'succeeded', 'failed']).optional(),
    since: z.iso.datetime().optional(),
    until: z.iso.datetime().optional(),
  })
  // A filter that is not given falls back to the event's own value, which equals itself and so
  // lets the event pass. With only outcome=denied, the other comparisons hold for all events and
  // just the denied ones remain. Both time bounds are inclusive.
  const logged = (query: z.output<typeof logQuery>) =>
    access.log.filter(
      (event) =>
        (query.event_name ?? event.event_name) === event.event_name &&
        (query.actor_id ?? event.actor_user_id) === event.actor_user_id &&
        (query.target_id ?? event.target_id) === event.target_id &&
        (query.outcome ?? event.outcome) === event.outcome &&
        event.occurred_at >= (query.since ?? '') &&
        (!query.until || event.occurred_at <= query.until),
    )
  signedIn.get('/access/security-log', { query: logQuery }, ({ query, user }) => {
    require(user, 'view_security_log')
    // The cursor is simply the offset written as text. Of 120 events, a request without limit or
    // cursor returns the first 50 and next_cursor "50"; cursor "100" returns the last 20 and null.
    const { limit = 50 } = query
    const { items, next_offset } = pageOf(logged(query), {
      limit,
      offset: Number(query.cursor ?? 0),
    })
    return { events: items, next_cursor: next_offset === null ? null : String(next_offset) }
  })
  signedIn.get('/access/security-log/export', { query: logQuery }, ({ query, user }) => {
    require(user, 'view_security_log')
    // Without a limit, slice gets undefined as its end and keeps all matching rows, so the default
    // of 50 does not apply to the export.
    const rows = logged(query)
      .slice(0, query.limit)
      .map(({ occurred_at, event_name, outcome, actor_user_id, target_id }) =>
        [occurred_at, event_name, outcome, actor_user_id, target_id].join(','),
      )
    const header = 'occurred_at,event_name,outcome,actor_user_id,target_id'
    return new Response([header, ...rows, ''].join('\n'), {
      headers: { 'content-type': 'text/csv' },
    })
  })

  /** The builder for access changes answers with plain records; no screen draws them yet. */
  const builderPage = z.strictObject(plainPage)
  const key = z.string().min(1)
  signedIn.get('/access/builder/chats', { query: builderPage }, ({ query }) =>
    pageOf(
      data.accessChats.map(({ messages: _messages, ...chat }) => chat),
      query,
    ),
  )
  signedIn.post(
    '/access/builder/chats',
    { body: z.strictObject({ idempotency_key: key }) },
    ({ body, user }) =>
      idempotent.once(`${user.id} access chat`, body.idempotency_key, body, () => {
        // The chat is made inside the callback, so that a repeat which once recognises does not
        // add a second one.
        const chat = { id: newId(), messages: [] }
        data.accessChats.push(chat)
        return { id: chat.id }
      }),
  )
  const chatOf = (id: string) => {
    const chat = data.accessChats.find((each) => each.id === id)
    if (!chat) throw notFound('No such chat')
    return chat
  }
  signedIn.get(
    '/access/builder/chats/:chatId/messages',
    { query: builderPage },
    ({ param, query }) => pageOf(chatOf(param('chatId')).messages, query),
  )
  signedIn.post(
    '/access/builder/chats/:chatId/messages',
    { body: z.strictObject({ content: z.string().min(1), idempotency_key: key }) },
    ({ body, param }) => {
      // Looked up before idempotent.once, since the scope needs the chat's id and an unknown chat
      // must fail without involving the key.
      const chat = chatOf(param('chatId'))
      return idempotent.once(`${chat.id} message`, body.idempotency_key, body, () => {
        const message = { id: newId(), role: 'user', content: body.content }
        chat.messages.push(message)
        return message
      })
    },
  )
}
