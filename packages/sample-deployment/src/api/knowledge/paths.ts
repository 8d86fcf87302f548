/*
 * Creates folders and moves, copies, trashes, restores and purges nodes. The routes check the
 * request and leave the work on the tree to the relocation functions. An entry in the trash list
 * ties a node, by its id, to the path it came from and to a user, and both the lookup and the
 * restore find only entries of the user who asks.
 */
import { z } from 'zod'
import { isTrashed, joinPath, nameOf } from '../../data/knowledge/nodes.ts'
import {
  copyNode,
  moveNode,
  purgeNode,
  requireWritableFolder,
  restoreNode,
  trashNode,
} from '../../data/knowledge/relocation.ts'
import { conflict, forbidden, invalid, notFound } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import type { World } from '../../world.ts'

/** Everything that changes where a node lies. */
export function pathRoutes({ signedIn }: Routes, { clock, data }: World) {
  const { knowledge } = data

  // The name is trimmed before its length is checked, so one made of blanks is refused.
  const newFolder = z.strictObject({ parentPath: z.string(), name: z.string().trim().min(1) })
  signedIn.post('/knowledge/paths/folder', { body: newFolder }, ({ body, user }) => {
    // Refuses a slash or backslash anywhere and names made only of dots, such as "..", which could
    // change the meaning of the joined path. A name like "v1.2" passes.
    if (/[/\\]|^\.+$/.test(body.name)) throw invalid('name', 'A folder name cannot hold a slash')
    requireWritableFolder(knowledge, body.parentPath, user)
    const path = joinPath(body.parentPath, body.name)
    if (knowledge.find(path, user)) throw conflict(`"${body.name}" already exists here`)
    return { path: knowledge.create({ kind: 'folder', path }, user).path }
  })

  const relocation = z.strictObject({
    sourcePath: z.string(),
    destinationPath: z.string(),
    classification: z.enum(['public', 'internal', 'confidential']).optional(),
    classificationManifestHash: z.string().optional(),
    operationId: z.string().optional(),
  })
  // Move and copy share one handler and differ only in the function that carries them out.
  for (const [action, carryOut] of [['move', moveNode] as const, ['copy', copyNode] as const]) {
    signedIn.post(`/knowledge/paths/${action}`, { body: relocation }, ({ body, user }) => {
      const { manifestHash } = data.classification.survey(body.sourcePath, user)
      // Without a hash from the client, the fresh one is compared with itself and the check
      // passes.
      if ((body.classificationManifestHash ?? manifestHash) !== manifestHash) {
        throw conflict('The item has changed since it was checked')
      }
      const result = carryOut(knowledge, body.sourcePath, body.destinationPath, user)
      if (body.classification) {
        // The survey is taken anew at the destination, because the nodes to classify are the ones
        // that lie there after the move or copy. Those that have a level already keep it.
        const { nodes } = data.classification.survey(result.destinationPath, user)
        const unclassified = nodes.filter(({ classification }) => classification === null)
        data.classification.change(unclassified, body.classification, user, {
          operationId: body.operationId,
          action: 'classification_changed',
        })
      }
      return result
    })
  }

  const path = z.strictObject({ path: z.string() })
  signedIn.post('/knowledge/paths/trash', { body: path }, ({ body, user }) => {
    const trashed = trashNode(knowledge, body.path, user, clock)
    // The entry has an id of its own and names the node by node_id, so the node is looked up for
    // the path it has after trashing.
    const node = knowledge.nodes.find(({ id }) => id === trashed.node_id)
    return { trashPath: node?.path, trashEntryId: trashed.id }
  })
  signedIn.post('/knowledge/paths/trash-folder/purge', { body: path }, ({ body, user }) => {
    const { node } = knowledge.open(body.path, user)
    if (user.role === 'member') throw forbidden('Only administrators may delete for good')
    // The node must be a folder, must lie in the trash and must not be the .trash folder itself,
    // so the trash as a whole cannot be purged this way.
    if (node.kind !== 'folder' || !isTrashed(node.path) || nameOf(node.path) === '.trash') {
      throw conflict('Only a folder in the trash can be deleted for good')
    }
    purgeNode(knowledge, node)
    return { path: body.path }
  })
  signedIn.get('/knowledge/trash/entry', { query: path }, ({ query, user }) => {
    const node = knowledge.find(query.path, user)
    // If nothing is found at the path, the id is undefined and matches no entry, which ends in the
    // 404 below.
    const found = knowledge.trash.find(
      ({ node_id, user_id }) => node_id === node?.id && user_id === user.id,
    )
    if (!found) throw notFound('Nothing of yours was put here')
    // The client also learns whether something lies at the original path now, before it asks for a
    // restore.
    return {
      trashEntryId: found.id,
      originalPath: found.original_path,
      trashedAt: found.trashed_at,
      purgeAfter: found.purge_after,
      destinationOccupied: Boolean(knowledge.find(found.original_path, user)),
    }
  })
  signedIn.post('/knowledge/trash/:entryId/restore', {}, ({ param, user }) => {
    // An entry of another user gets the same answer as one that is gone.
    const found = knowledge.trash.find(
      ({ id, user_id }) => id === param('entryId') && user_id === user.id,
    )
    if (!found) throw notFound('This item was restored or deleted already')
    restoreNode(knowledge, found, user)
    return { original_path: found.original_path }
  })
}
