/*
 * Keeps the nodes, Spaces and trash of the knowledge area in memory and tells the people concerned
 * when something changes. Reads go through find, which picks the node by path and owner, and open
 * adds the access check on top. Writes follow one order: create and commit first change the node,
 * then append to its history through record, then publish through announce, so the event already
 * carries the new revision. Recipients are worked out anew at each announcement from the people
 * list and the current access rules.
 */
import { isoTime, type DeploymentClock } from '../../clock.ts'
import { notFound } from '../../http/errors.ts'
import { newId } from '../../ids.ts'
import type { EventHub } from '../../sockets/eventHub.ts'
import type { Person } from '../people.ts'
import { accessTo, spaceRole, type Access } from './access.ts'
import {
  nameOf,
  parentOf,
  PERSONAL,
  rootOf,
  type Actor,
  type HistoryEvent,
  type KnowledgeNode,
  type Space,
} from './nodes.ts'

export const actorOf = (person: Person): Actor => ({
  id: person.id,
  label: person.full_name ?? person.email,
})

export interface TrashEntry {
  id: string
  node_id: string
  user_id: string
  original_path: string
  trashed_at: string
  purge_after: string
}

/**
 * Only kind and path are required; create fills in whatever else is left out.
 */
type NewNode = Pick<KnowledgeNode, 'kind' | 'path'> &
  Partial<
    Pick<
      KnowledgeNode,
      'id' | 'content' | 'bytes' | 'content_type' | 'classification' | 'created_at'
    >
  >

export interface KnowledgeStore {
  /**
   * Not readonly, so the whole array may be replaced; the methods read store.nodes on each call
   * and therefore see the new one.
   */
  nodes: KnowledgeNode[]
  readonly spaces: Space[]
  readonly trash: TrashEntry[]
  /** The node at a path as this person sees it; "~" is everybody's own. */
  find(path: string, user: Person): KnowledgeNode | undefined
  /** The same, refused when it is not there or not theirs to see. */
  open(path: string, user: Person, companyWide?: boolean): { node: KnowledgeNode; access: Access }
  access(node: KnowledgeNode, user: Person, companyWide?: boolean): Access | null
  /** Whether somebody may read what others keep, by saying that they look across the company. */
  mayReadCompanyWide(user: Person): boolean
  children(path: string, user: Person): KnowledgeNode[]
  create(node: NewNode, creator: Person, source?: Source): KnowledgeNode
  /** Makes the folders of a path that are missing. */
  ensureFolder(path: string, creator: Person, created_at?: string): void
  /** Replaces a document's content and keeps what it held as a saved version. */
  commit(node: KnowledgeNode, content: string, actor: Actor, source?: Source): void
  /**
   * The caller cannot pass ordinal or created_at, because record sets both itself.
   */
  record(
    node: KnowledgeNode,
    event: Omit<HistoryEvent, 'ordinal' | 'created_at' | 'snapshot_seq'> & {
      snapshot_seq?: number | null
    },
  ): HistoryEvent
  /** Tells everyone who may see a node that it changed. */
  announce(node: KnowledgeNode, action: string, source?: Source): void
  /** Tells everyone who can enter a Space that it changed, and whoever just lost it. */
  announceSpace(space: Space, action: string, formerMember?: string): void
}

/** Where a change comes from: the page that wrote it, and whether an agent did. */
export interface Source {
  origin?: string | null
  source?: 'user' | 'agent'
  action?: string
  /** Nobody is told. */
  isQuiet?: boolean
}

export function createKnowledgeStore(
  clock: DeploymentClock,
  events: EventHub,
  people: readonly Person[],
  mayReadCompanyWide: (person: Person) => boolean,
): KnowledgeStore {
  const now = () => isoTime(clock.now())
  // Only paths under the PERSONAL root get an owner; null marks a node that is shared.
  const ownerOf = (path: string, person: Person) => (rootOf(path) === PERSONAL ? person.id : null)
  const belongsTo = (node: KnowledgeNode, user: Person) => !node.owner || node.owner === user.id

  const store: KnowledgeStore = {
    nodes: [],
    spaces: [],
    trash: [],
    mayReadCompanyWide,
    // Several people may each have a node at the same personal path, so the path alone does not
    // identify one. The first match wins, which means that a path should occur once per owner.
    find: (path, user) => store.nodes.find((node) => node.path === path && belongsTo(node, user)),
    // Asking for companyWide is not enough by itself: it counts only for a person whom
    // mayReadCompanyWide admits.
    access: (node, user, companyWide = false) =>
      accessTo(node, user, store.spaces, companyWide && mayReadCompanyWide(user)),
    open(path, user, companyWide) {
      const node = store.find(path, user)
      const access = node ? store.access(node, user, companyWide) : null
      // A missing node and a forbidden one give the same error, so the answer does not reveal that
      // a path exists.
      if (!node || !access) throw notFound('There is nothing at this path')
      return { node, access }
    },
    // Direct children only, filtered by ownership; the access rules are not consulted here.
    children: (path, user) =>
      store.nodes.filter((node) => parentOf(node.path) === path && belongsTo(node, user)),
    create(given, creator, source) {
      const revision = newId()
      const content = given.content ?? ''
      const created_at = given.created_at ?? now()
      const actor = actorOf(creator)
      // Order matters: given overrides the defaults above it, while the fields below it cannot be
      // overridden. That also replaces the explicit undefined that ensureFolder may pass as
      // created_at.
      const node: KnowledgeNode = {
        id: newId(),
        bytes: null,
        content_type: null,
        classification: null,
        ...given,
        content,
        owner: ownerOf(given.path, creator),
        revision,
        live_sync: false,
        creator: actor,
        updated_by: actor,
        created_at,
        updated_at: created_at,
        history: [],
        versions: [],
        revisions: { [revision]: content },
        conflicts: [],
        rules: { defaultLevel: 'inherit', moveLocked: false, agentReadOnly: false, grants: [] },
      }
      store.nodes.push(node)
      const action = given.kind === 'folder' ? 'mkdir' : 'create'
      // record stamps the current time, so the entry it returns is corrected to the node's own
      // created_at, which may lie in the past.
      store.record(node, { action, actor, revision_after: revision }).created_at = created_at
      store.announce(node, 'created', source)
      return node
    },
    // Climbs until the path is empty or a folder exists, then creates on the way back, parents
    // first. If "a" exists, "a/b/c" creates "a/b" and then "a/b/c".
    ensureFolder(path, creator, created_at) {
      if (!path || store.find(path, creator)) return
      store.ensureFolder(parentOf(path), creator, created_at)
      store.create({ kind: 'folder', path, created_at }, creator)
    },
    commit(node, content, actor, source = {}) {
      // The first commit finds no versions and gets seq 1, which holds the content from creation.
      // The push must come before the node is overwritten below, or the old content and revision
      // would be lost to the version.
      const seq = node.versions.length + 1
      const time = now()
      const action = source.action ?? 'edit'
      node.versions.push({
        seq,
        preserved_revision: node.revision,
        contents: node.content,
        source: action,
        actor,
        created_at: time,
      })
      const revision = newId()
      node.revisions[revision] = content
      Object.assign(node, { content, revision, updated_at: time, updated_by: actor })
      store.record(node, { action, actor, revision_after: revision, snapshot_seq: seq })
      store.announce(node, 'changed', source)
    },
    record(node, event) {
      // An event may override the null snapshot_seq, but not ordinal or created_at, which come
      // after the spread. Ordinals count from 1 by history length, so entries must not be removed.
      const recorded = {
        snapshot_seq: null,
        ...event,
        ordinal: node.history.length + 1,
        created_at: now(),
      }
      node.history.push(recorded)
      return recorded
    },
    announce(node, action, { isQuiet, origin = null, source = 'user' } = {}) {
      if (isQuiet) return
      // Access is asked without companyWide, so people who could see the node only by looking
      // across the company are not notified.
      events.publish(
        'knowledge',
        'knowledge.file_changed',
        {
          event_type: 'knowledge.file_changed',
          action,
          path: node.path,
          parent_path: parentOf(node.path) || null,
          node_id: node.id,
          name: nameOf(node.path),
          revision: node.revision,
          origin,
          source,
          created_at: now(),
        },
        { to: people.filter((person) => store.access(node, person)).map(({ id }) => id) },
      )
    },
    announceSpace(space, action, formerMember) {
      // A former member has no role in the Space any more, so the role check alone would miss
      // them; their id is matched separately.
      const concerned = people
        .map(({ id }) => id)
        .filter((id) => id === formerMember || spaceRole(space, id))
      events.publish(
        'knowledge',
        'knowledge.folder_changed',
        {
          event_type: 'folder',
          action,
          path: space.code,
          parent_path: null,
          created_at: now(),
        },
        { to: concerned },
      )
    },
  }
  return store
}
