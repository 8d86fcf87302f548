/*
 * Runs changes of access in two steps: prepare checks a command and keeps it as a draft with a
 * preview, and confirm applies it and leaves a receipt. The revision, read from the event hub,
 * ties the steps together, since a draft holds only for the revision on which it was based. Roles,
 * log, drafts and receipts live in memory within the closure. Code that alters the Roles directly
 * has to call changed afterwards, or the Spaces keep their old grants and no window hears of it.
 */
import { isoTime, type DeploymentClock } from '../../clock.ts'
import { conflict, forbidden, notFound } from '../../http/errors.ts'
import { newId } from '../../ids.ts'
import type { Settings } from '../../settings.ts'
import type { EventHub } from '../../sockets/eventHub.ts'
import type { KnowledgeStore } from '../knowledge/store.ts'
import type { Person } from '../people.ts'
import { authorityOf, type Authority } from './authority.ts'
import { carryOut, previewOf, roleIn, type AccessCommand, type AccessRecords } from './commands.ts'
import { ROLE_OF_LEVEL, type Capability, type Role } from './roles.ts'

interface AccessDraft {
  id: string
  version: number
  /**
   * The revision of access at the time of preparing. Once that has moved on, the draft cannot be
   * confirmed.
   */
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

export interface AccessDesk {
  readonly roles: Role[]
  readonly log: SecurityEvent[]
  revision(): number
  capabilitiesOf(user: Person): Capability[]
  /** Whether one of the capabilities is theirs. Until access management is active, the role of an account decides. */
  allows(user: Person, capabilities: readonly Capability[]): boolean
  authorityOf(user: Person): Authority
  /** Whether they may see who may do what. */
  mayLook(user: Person): boolean
  role(id: string): Role
  /** Counts a change of access and tells every open window. */
  changed(actor: Person, eventName: string, targetId?: string | null): void
  prepare(command: AccessCommand, expectedRevision: number, actor: Person): AccessDraft
  /** Nobody sees the drafts of others. */
  draft(id: string, actor: Person): AccessDraft
  /** Carries a draft out, once. */
  confirm(draft: AccessDraft, version: number, actor: Person): { id: string; draft_id: string }
  receipt(id: string): { id: string; draft_id: string; committed_revision: number }
}

export function createAccessDesk(
  clock: DeploymentClock,
  events: EventHub,
  people: readonly Person[],
  knowledge: KnowledgeStore,
  settings: Pick<Settings, 'accessManagement' | 'accessDraftSeconds'>,
): AccessDesk {
  interface Prepared {
    draft: AccessDraft
    command: AccessCommand
    actor: Person
  }
  const drafts = new Map<string, Prepared>()
  const receipts: { id: string; draft_id: string; committed_revision: number }[] = []

  const records: AccessRecords = { roles: [], spaces: knowledge.spaces, people }

  /** What Roles grant in Spaces, kept with the Spaces so that every read sees it. */
  function spreadRoleGrants() {
    // Rebuilds each list from nothing, so grants of deleted Roles and former members vanish. A
    // Role with two members and { A: 'manager' } puts two admin entries into A; somebody with two
    // Roles that open A is listed twice.
    for (const space of knowledge.spaces) {
      space.granted_by_roles = records.roles.flatMap(({ members, spaces }) => {
        const level = spaces[space.id]
        return level ? members.map((user_id) => ({ user_id, role: ROLE_OF_LEVEL[level] })) : []
      })
    }
  }

  function requireAuthority(command: AccessCommand, actor: Person) {
    // Asks the desk for a fresh Authority at each call, so rights lost since the last check count
    // at once.
    if (desk.authorityOf(actor).allows(command)) return
    throw forbidden('This change takes authority over all that it gives')
  }

  const desk: AccessDesk = {
    roles: records.roles,
    log: [],
    revision: () => events.head('access'),
    capabilitiesOf: (user) => [
      ...new Set(
        records.roles
          .filter(({ members }) => members.includes(user.id))
          .flatMap(({ capabilities }) => capabilities),
      ),
    ],
    allows(user, capabilities) {
      // Before activation the requested capabilities play no part: any account role other than
      // member passes. Afterwards one match is enough, and an empty list gives false.
      if (settings.accessManagement !== 'active') return user.role !== 'member'
      const held = desk.capabilitiesOf(user)
      return capabilities.some((key) => held.includes(key))
    },
    authorityOf: (user) => authorityOf(user, desk.capabilitiesOf(user), records),
    mayLook: (user) =>
      desk.allows(user, ['manage_roles', 'view_access']) || desk.authorityOf(user).managesSpaces,
    role: (id) => roleIn(records, id),
    changed(actor, eventName, targetId = null) {
      // Grants come before the event, so that a window which reloads on hearing it already reads
      // the new ones.
      spreadRoleGrants()
      // Worked out before publishing, so that the log entry and the event carry the same number.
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
    prepare(command, expectedRevision, actor) {
      // The caller names the revision it last saw. A mismatch means that the person decided on an
      // outdated picture.
      if (expectedRevision !== desk.revision()) throw conflict('Access was changed elsewhere')
      requireAuthority(command, actor)
      const draft: AccessDraft = {
        id: newId(),
        version: 1,
        base_revision: desk.revision(),
        status: 'prepared',
        expires_at: isoTime(clock.now() + settings.accessDraftSeconds * 1000),
        preview: previewOf(command, records),
      }
      drafts.set(draft.id, { draft, command, actor })
      return draft
    },
    draft(id, actor) {
      const known = drafts.get(id)
      // Compares the person by identity, so an equal copy would not do. An unknown id and the
      // draft of somebody else get the same answer, which does not reveal that the draft exists.
      if (known?.actor !== actor) throw notFound('No such change')
      return known.draft
    },
    confirm(draft, version, actor) {
      // Has to come before the checks below: after a commit the revision has moved on, and a
      // repeated confirmation would fail instead of getting its first receipt again.
      const known = receipts.find(({ draft_id }) => draft_id === draft.id)
      if (known) return { id: known.id, draft_id: draft.id }
      // Each change of access counts, even one to another Role: a draft prepared at revision 7 is
      // refused once the revision is 8.
      const stale = draft.base_revision !== desk.revision() || draft.version !== version
      if (draft.status !== 'prepared' || stale)
        throw conflict('This change can no longer be confirmed')
      // Compares text, which relies on isoTime giving strings that sort by time. With 600 seconds,
      // a draft made at 12:00:00 can still be confirmed at 12:10:00 exactly.
      if (draft.expires_at < isoTime(clock.now())) throw conflict('This change has expired')
      const command = drafts.get(draft.id)?.command
      if (!command) throw notFound('No such change')
      requireAuthority(command, actor)
      // The order matters: changed derives the grants from the Roles as altered here, and the
      // receipt reads the revision after changed has published.
      carryOut(command, records)
      desk.changed(actor, `access.${command.kind}`, aimOf(command))
      const receipt = { id: newId(), draft_id: draft.id, committed_revision: desk.revision() }
      receipts.push(receipt)
      // Alters the stored draft itself, so a later look at it shows the commit and its receipt.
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

/**
 * A command to create a Role carries neither id, so its log entry has a null target.
 */
const aimOf = (command: AccessCommand): string | null => {
  if ('role_id' in command) return command.role_id
  return 'space_id' in command ? command.space_id : null
}
