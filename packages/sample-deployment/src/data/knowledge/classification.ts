/*
 * Changes the classification of documents and files in groups, and lets the same person take a
 * group back for a minute. `survey` collects what a path covers and hashes its present state,
 * `change` applies a new value and remembers the old ones under an operation id, and `undo`
 * replays those. The operations live only in memory, while each change and each undo is also
 * recorded in the node's history and announced.
 */
import { isoTime, MINUTE, type DeploymentClock } from '../../clock.ts'
import { conflict, forbidden, notFound } from '../../http/errors.ts'
import { newId } from '../../ids.ts'
import { sha256 } from '../../sha256.ts'
import type { Person } from '../people.ts'
import { atLeast } from './access.ts'
import {
  companionFolder,
  isCompanion,
  isInside,
  type Classification,
  type KnowledgeNode,
} from './nodes.ts'
import { actorOf, type KnowledgeStore } from './store.ts'

const UNDO_TIME = MINUTE

interface Operation {
  id: string
  userId: string
  expiresAt: number
  /**
   * `ordinal` is that of the history event written by the change, so that an undo can point back
   * to it.
   */
  changes: { node: KnowledgeNode; before: Classification | null; ordinal: number }[]
}

export interface ClassificationDesk {
  /** The document whose classification a node follows: its images do, unless they lie elsewhere. */
  leaderOf(node: KnowledgeNode): KnowledgeNode | undefined
  /** Everything under a path that carries a classification, with a hash that binds a later change to it. */
  survey(path: string, user: Person): { nodes: KnowledgeNode[]; manifestHash: string }
  /** Changes nodes in one operation that can be undone for a while. */
  change(
    nodes: readonly KnowledgeNode[],
    to: Classification | null,
    user: Person,
    options: { operationId?: string; action: string },
  ): { operationId: string; undoExpiresAt: string; changed: number }
  undo(operationId: string, user: Person): void
}

export function createClassificationDesk(
  store: KnowledgeStore,
  clock: DeploymentClock,
): ClassificationDesk {
  const operations = new Map<string, Operation>()

  const desk: ClassificationDesk = {
    // For "a/.plan.md.assets/x.png" this is the same owner's "a/plan.md". It is undefined for a
    // node outside such a folder, or when the document is not there.
    leaderOf: ({ owner, path }) =>
      isCompanion(path)
        ? store.nodes.find(
            (each) => each.owner === owner && isInside(path, companionFolder(each.path)),
          )
        : undefined,
    survey(path, user) {
      const { node } = store.open(path, user)
      // Leaves out folders, images that follow a document, and whatever this person cannot see, so
      // two people may get different hashes for one path.
      const nodes = store.nodes.filter(
        (each) =>
          each.kind !== 'folder' &&
          each.owner === node.owner &&
          (each === node || isInside(each.path, node.path)) &&
          !desk.leaderOf(each) &&
          store.access(each, user),
      )
      // One line for each node, such as "n1 null" or "n2 internal". A node added, removed or
      // reclassified since the survey therefore gives another hash, and so does another order.
      const manifest = nodes.map(({ id, classification }) => `${id} ${classification}`).join('\n')
      return { nodes, manifestHash: sha256(manifest) }
    },
    change(nodes, to, user, { operationId = newId(), action }) {
      // Nodes that already have the target value get no history event and are not counted in
      // `changed`.
      const changing = nodes.filter(({ classification }) => classification !== to)
      // All nodes are checked before the first is touched, so a refusal leaves no half-finished
      // change.
      if (changing.some((node) => !atLeast(store.access(node, user), 'edit'))) {
        throw forbidden('You cannot change this classification')
      }
      const changes = changing.map((node) => {
        // Has to be read before the assignment below, because the undo restores it.
        const before = node.classification
        const { ordinal } = store.record(node, {
          action,
          actor: actorOf(user),
          classification_before: before,
          classification_after: to,
          operation_id: operationId,
        })
        node.classification = to
        store.announce(node, 'classified')
        return { node, before, ordinal }
      })
      const expiresAt = clock.now() + UNDO_TIME
      // An operation id that is used again replaces the earlier entry, whose changes can then no
      // longer be undone.
      operations.set(operationId, { id: operationId, userId: user.id, expiresAt, changes })
      return { operationId, undoExpiresAt: isoTime(expiresAt), changed: changes.length }
    },
    undo(operationId, user) {
      const operation = operations.get(operationId)
      // An unknown id and somebody else's operation get the same answer.
      if (operation?.userId !== user.id) throw notFound('No such change')
      // Undoing at exactly `expiresAt` still works; one tick later it does not.
      if (operation.expiresAt < clock.now()) throw conflict('This change can no longer be undone')
      // Removed first, so a second undo of the same id finds nothing.
      operations.delete(operationId)
      for (const { node, before, ordinal } of operation.changes) {
        // The event takes the value the node has now, which may no longer be the one that the
        // operation set.
        store.record(node, {
          action: 'classification_reverted',
          actor: actorOf(user),
          classification_before: node.classification,
          classification_after: before,
          operation_id: operationId,
          reverts_ordinal: ordinal,
        })
        node.classification = before
        store.announce(node, 'classified')
      }
    },
  }
  return desk
}
