/*
 * Keeps Roles, Space grants and a log of access changes in memory, and lets them be changed in two
 * steps. `prepare` checks a command against the current revision and stores a draft with a
 * preview; `confirm` checks the revision again, carries the command out, announces it and leaves a
 * receipt. The revision is the head of the `access` events, so a draft lapses once that head has
 * moved on. Code that alters Roles directly must call `changed` afterwards, or the grants kept
 * with the Spaces stay as they were.
 */
import { isoTime, MINUTE, type DeploymentClock } from '../clock.ts'
import { conflict, forbidden, notFound } from '../http/errors.ts'
import { newId } from '../ids.ts'
import type { EventHub } from '../sockets/eventHub.ts'
import type { KnowledgeStore } from './knowledge/store.ts'
import type { Space, SpaceRole } from './knowledge/nodes.ts'
import type { Person } from './people.ts'

export type SpaceLevel = 'reader' | 'writer' | 'manager'

export interface Role {
  id: string
  name: string
  /**
   * Makes `prepare` refuse updates and deletion, though members may still be added and removed.
   */
  fixed: boolean
  default_key: string | null
  capabilities: string[]
  /** Space id to level. */
  spaces: Record<string, SpaceLevel>
  members: string[]
}

/**
 * In `role_update` an omitted field keeps its value, while a given list or map replaces the old
 * one whole. A null level in `direct_space_grant_set` takes the grant away.
 */
export type AccessCommand =
  | {
      kind: 'role_create'
      name: string
      capabilities: string[]
      spaces: Record<string, SpaceLevel>
      managed_scope: string[]
    }
  | {
      kind: 'role_update'
      role_id: string
      name?: string
      capabilities?: string[]
      spaces?: Record<string, SpaceLevel>
    }
  | { kind: 'role_delete'; role_id: string }
  | { kind: 'role_membership_set'; role_id: string; subject_id: string; present: boolean }
  | {
      kind: 'direct_space_grant_set'
      subject_id: string
      space_id: string
      level: SpaceLevel | null
    }

/**
 * `confirm` updates this very object, so whoever holds it sees `status` turn to `committed`.
 */
export interface AccessDraft {
  id: string
  version: number
  base_revision: number
  status: 'prepared' | 'committed' | 'discarded'
  expires_at: string
  receipt_id?: string
  preview: Record<string, unknown>
}

export interface SecurityEvent {
  id: string
  occurred_at: string
  event_name: string
  outcome: 'attempt' | 'authorized' | 'denied' | 'succeeded' | 'failed'
  actor_user_id: string | null
  target_id: string | null
  revision: number
  metadata: Record<string, unknown>
}

export const capabilityCatalogue = [
  { key: 'manage_roles', label: 'Manage Roles', group: 'administration' },
  { key: 'view_access', label: 'View Access', group: 'administration' },
  { key: 'manage_invitations', label: 'Manage Invitations', group: 'administration' },
  { key: 'manage_users', label: 'Manage Users', group: 'administration' },
  { key: 'manage_email', label: 'Manage Email', group: 'configuration' },
  { key: 'manage_registration', label: 'Manage Registration', group: 'configuration' },
  { key: 'manage_branding', label: 'Manage Branding', group: 'configuration' },
  { key: 'manage_workspace_apps', label: 'Manage Workspace Apps', group: 'configuration' },
  { key: 'manage_search', label: 'Manage Search', group: 'configuration' },
  { key: 'manage_ai_providers', label: 'Manage AI Providers', group: 'configuration' },
  { key: 'view_usage', label: 'View Usage', group: 'review' },
  { key: 'view_security_log', label: 'View Security Log', group: 'review' },
  { key: 'use_company_wide_search', label: 'Use Company-wide Search', group: 'knowledge' },
  { key: 'manage_company_rules', label: 'Manage Company Rules', group: 'knowledge' },
  { key: 'view_user_rules', label: 'View User Rules', group: 'knowledge' },
]

/**
 * The inverse of `LEVEL_OF_ROLE`; a new level needs an entry in both. Only `manager` and `admin`
 * differ in name.
 */
export const ROLE_OF_LEVEL: Record<SpaceLevel, SpaceRole> = {
  reader: 'reader',
  writer: 'writer',
  manager: 'admin',
}
export const LEVEL_OF_ROLE: Record<SpaceRole, SpaceLevel> = {
  reader: 'reader',
  writer: 'writer',
  admin: 'manager',
}

const DRAFT_LIFETIME = 10 * MINUTE

export interface AccessDesk {
  readonly roles: Role[]
  readonly log: SecurityEvent[]
  revision(): number
  capabilitiesOf(user: Person): string[]
  role(id: string): Role
  /** Counts a change of access and tells every open window. */
  changed(actor: Person, eventName: string, targetId?: string | null): void
  prepare(command: AccessCommand, expectedRevision: number): AccessDraft
  draft(id: string): AccessDraft
  /** Carries a draft out, once. */
  confirm(draft: AccessDraft, version: number, actor: Person): { id: string; draft_id: string }
  receipt(id: string): { id: string; draft_id: string; committed_revision: number }
}

export function createAccessDesk(
  clock: DeploymentClock,
  events: EventHub,
  people: readonly Person[],
  knowledge: KnowledgeStore,
): AccessDesk {
  // The command is kept beside its draft because the draft itself carries only a preview.
  // Committed drafts stay in the map and can still be looked up.
  const drafts = new Map<string, { draft: AccessDraft; command: AccessCommand }>()
  const receipts: { id: string; draft_id: string; committed_revision: number }[] = []

  function spaceOf(id: string): Space {
    const space = knowledge.spaces.find((each) => each.id === id)
    if (!space) throw notFound('No such Space')
    return space
  }
  /** What Roles grant in Spaces, kept with the Spaces so that every read sees it. */
  function spreadRoleGrants() {
    // Each list is rebuilt from nothing, so a deleted Role or a removed member drops out without
    // further steps. Someone in two Roles that both reach a Space appears twice, once for each
    // Role.
    for (const space of knowledge.spaces) {
      space.granted_by_roles = desk.roles.flatMap(({ members, spaces }) => {
        const level = spaces[space.id]
        return level ? members.map((user_id) => ({ user_id, role: ROLE_OF_LEVEL[level] })) : []
      })
    }
  }

  // Describes a command without applying it. The lookups throw for an unknown Role, person or
  // Space, which makes `prepare` fail early.
  function preview(command: AccessCommand): Record<string, unknown> {
    // Goes over the keys of both maps so that removals show too, and keeps only the levels that
    // differ. From {A: reader, B: writer} to {A: manager}, A goes from reader to manager and B
    // from writer to null.
    const named = (spaces: Record<string, SpaceLevel>, before: Record<string, SpaceLevel> = {}) =>
      [...new Set([...Object.keys(before), ...Object.keys(spaces)])]
        .filter((id) => spaces[id] !== before[id])
        .map((id) => ({
          space_id: id,
          name: spaceOf(id).name,
          from: before[id] ?? null,
          to: spaces[id] ?? null,
        }))
    if (command.kind === 'role_create') {
      const { capabilities, name, spaces } = command
      return {
        operation: command.kind,
        name,
        capabilities,
        space_changes: spaces,
        space_change_rows: named(spaces),
      }
    }
    if (command.kind === 'direct_space_grant_set') {
      const space = spaceOf(command.space_id)
      // Looks at direct members only; a level that comes from a Role does not show as `from`.
      const held = space.members.find(({ user_id }) => user_id === command.subject_id)?.role
      return {
        operation: command.kind,
        person: personLabel(command.subject_id),
        space_name: space.name,
        from: held ? LEVEL_OF_ROLE[held] : null,
        to: command.level,
      }
    }
    const role = desk.role(command.role_id)
    const about = {
      operation: command.kind,
      role_id: role.id,
      current: { id: role.id },
      name: role.name,
    }
    if (command.kind === 'role_membership_set') {
      return {
        ...about,
        person: personLabel(command.subject_id),
        present: command.present,
        membership_changed: role.members.includes(command.subject_id) !== command.present,
        bundle_capability_count: role.capabilities.length,
      }
    }
    // A deletion proposes nothing, so each field falls back to the Role's own value: no changes
    // are listed, and the member count tells how many people it reaches. A field left out of an
    // update falls back in the same way.
    const proposed: Partial<Role> = command.kind === 'role_update' ? command : {}
    const { capabilities = role.capabilities, spaces = role.spaces, name = role.name } = proposed
    return {
      ...about,
      name,
      changed: {
        name: name !== role.name,
        capabilities: capabilities !== role.capabilities,
        spaces: spaces !== role.spaces,
      },
      proposed: { capabilities, spaces },
      capability_changes: {
        added: capabilities.filter((key) => !role.capabilities.includes(key)),
        removed: role.capabilities.filter((key) => !capabilities.includes(key)),
      },
      space_change_rows: named(spaces, role.spaces),
      affected_member_count: role.members.length,
    }
  }
  function personLabel(id: string) {
    const person = people.find((each) => each.id === id)
    if (!person) throw notFound('No such person')
    return { display_name: person.full_name, email: person.email }
  }

  // Applies a command without looking at revision, status or expiry, which `confirm` checks first.
  // It announces nothing either, so `changed` has to follow.
  function carryOut(command: AccessCommand) {
    switch (command.kind) {
      case 'role_create': {
        const { capabilities, name, spaces } = command
        const identity = { id: newId(), fixed: false, default_key: null }
        desk.roles.push({ ...identity, name, capabilities, spaces, members: [] })
        return
      }
      case 'role_update': {
        const { name, capabilities, spaces } = command
        const role = desk.role(command.role_id)
        role.name = name ?? role.name
        // Only an omitted list keeps the old one; an empty list takes all capabilities away.
        role.capabilities = capabilities ?? role.capabilities
        role.spaces = spaces ?? role.spaces
        return
      }
      case 'role_delete':
        // `role` throws for an unknown id, so `indexOf` cannot give -1, which would make `splice`
        // remove the last Role.
        desk.roles.splice(desk.roles.indexOf(desk.role(command.role_id)), 1)
        return
      case 'role_membership_set': {
        const role = desk.role(command.role_id)
        // The person is taken out first and added back only if wanted, so joining twice gives no
        // double entry and leaving twice changes nothing.
        const others = role.members.filter((id) => id !== command.subject_id)
        role.members = command.present ? [...others, command.subject_id] : others
        return
      }
      case 'direct_space_grant_set': {
        const space = spaceOf(command.space_id)
        // Drops the earlier direct grant first, so the person ends with at most one in this Space.
        const others = space.members.filter(({ user_id }) => user_id !== command.subject_id)
        const { level, subject_id } = command
        space.members = level
          ? [...others, { user_id: subject_id, role: ROLE_OF_LEVEL[level] }]
          : others
      }
    }
  }

  // The helpers above refer to `desk` before it is declared here. That works because they run only
  // when one of its methods is called.
  const desk: AccessDesk = {
    roles: [],
    log: [],
    revision: () => events.head('access'),
    // A capability that comes from several Roles is listed once.
    capabilitiesOf: (user) => [
      ...new Set(
        desk.roles
          .filter(({ members }) => members.includes(user.id))
          .flatMap(({ capabilities }) => capabilities),
      ),
    ],
    role(id) {
      const role = desk.roles.find((each) => each.id === id)
      if (!role) throw notFound('No such Role')
      return role
    },
    changed(actor, eventName, targetId = null) {
      // Done before the event goes out, so that a listener who reads at once finds the new grants.
      spreadRoleGrants()
      // Has to be read before `publish`: with the head at 7, the log entry and the event both
      // carry 8. The entry goes to the front, so the log runs from newest to oldest.
      const revision = desk.revision() + 1
      desk.log.unshift({
        id: newId(),
        occurred_at: isoTime(clock.now()),
        event_name: eventName,
        outcome: 'succeeded',
        actor_user_id: actor.id,
        target_id: targetId,
        revision,
        metadata: {},
      })
      events.publish('access', 'access.changed', { revision })
    },
    prepare(command, expectedRevision) {
      // The caller must have seen the latest state, since the preview is worked out against it.
      if (expectedRevision !== desk.revision()) throw conflict('Access was changed elsewhere')
      // Commands without a `role_id` pass by this check. For a fixed Role only a change of
      // membership goes through.
      if ('role_id' in command && desk.role(command.role_id).fixed) {
        if (command.kind !== 'role_membership_set') throw forbidden('This Role cannot be changed')
      }
      const draft: AccessDraft = {
        id: newId(),
        version: 1,
        base_revision: desk.revision(),
        status: 'prepared',
        expires_at: isoTime(clock.now() + DRAFT_LIFETIME),
        preview: preview(command),
      }
      // Reached only if the preview could be made, so a refused command leaves no draft behind.
      drafts.set(draft.id, { draft, command })
      return draft
    },
    draft(id) {
      const known = drafts.get(id)
      if (!known) throw notFound('No such change')
      return known.draft
    },
    confirm(draft, version, actor) {
      // Comes first so that a repeated confirmation gets the same receipt and does not run the
      // command again. The draft is no longer `prepared` by then, and the checks below would
      // refuse it.
      const known = receipts.find(({ draft_id }) => draft_id === draft.id)
      if (known) return { id: known.id, draft_id: draft.id }
      const stale = draft.base_revision !== desk.revision() || draft.version !== version
      if (draft.status !== 'prepared' || stale)
        throw conflict('This change can no longer be confirmed')
      // Both are UTC times in the same fixed-width format, so comparing the text compares the
      // time. A draft made at 12:00:00.000 is still accepted at 12:10:00.000 and refused a
      // millisecond later.
      if (draft.expires_at < isoTime(clock.now())) throw conflict('This change has expired')
      const command = drafts.get(draft.id)?.command
      if (command) carryOut(command)
      // Must follow `carryOut`, because it spreads the grants from the Roles as they stand at this
      // moment.
      desk.changed(actor, `access.${command?.kind}`)
      // The revision is read after the announcement, so the receipt does not simply repeat the
      // draft's base revision.
      const receipt = { id: newId(), draft_id: draft.id, committed_revision: desk.revision() }
      receipts.push(receipt)
      Object.assign(draft, { status: 'committed', receipt_id: receipt.id })
      return { id: receipt.id, draft_id: draft.id }
    },
    receipt(id) {
      const receipt = receipts.find((each) => each.id === id)
      if (!receipt) throw notFound('No such receipt')
      return receipt
    },
  }
  return desk
}
