/*
 * Serves the classification of knowledge nodes: reading it, changing it for one node, changing it
 * in bulk below a root path, and undoing a change. Answers about a single node are built by one
 * projection, which shows the classification of the leader where a node follows one. A bulk change
 * takes two calls: the preflight hands out a manifest hash, and the bulk call must send the same
 * hash back.
 */
import { z } from 'zod'
import { atLeast } from '../../data/knowledge/access.ts'
import type { KnowledgeNode } from '../../data/knowledge/nodes.ts'
import type { Person } from '../../data/people.ts'
import { conflict, invalid } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import type { World } from '../../world.ts'

const level = z.enum(['public', 'internal', 'confidential'])
const operationId = z.string().optional()

export function classificationRoutes({ signedIn }: Routes, { data }: World) {
  const { knowledge, classification } = data

  /** Only documents and files carry a classification, and not those that follow another one. */
  const carriesOwn = (node: KnowledgeNode) =>
    node.kind !== 'folder' && !classification.leaderOf(node)

  // A node with a leader reports the leader's classification and path and cannot be edited here,
  // whatever access the user has, because carriesOwn fails for it. The same holds for a folder.
  function projection(node: KnowledgeNode, user: Person) {
    const leader = classification.leaderOf(node)
    return {
      nodeId: node.id,
      path: node.path,
      kind: node.kind,
      classification: (leader ?? node).classification,
      classificationSource: leader ? 'linked_document' : 'direct',
      inheritedFromPath: leader?.path ?? null,
      canEdit: carriesOwn(node) && atLeast(knowledge.access(node, user), 'edit'),
    }
  }

  signedIn.get(
    '/knowledge/classification',
    { query: z.strictObject({ path: z.string() }) },
    ({ query, user }) => projection(knowledge.open(query.path, user).node, user),
  )

  const change = z.strictObject({
    path: z.string(),
    classification: level.nullable(),
    expectedClassification: level.nullable(),
    operationId,
  })
  signedIn.put('/knowledge/classification', { body: change }, ({ body, user }) => {
    const { node } = knowledge.open(body.path, user)
    if (!carriesOwn(node)) throw invalid('path', 'This has no classification of its own')
    // The client sends the value it last saw. If it expects "internal" while the node holds
    // "public", nothing is changed; an expected null passes only while the node is still
    // unclassified.
    if (node.classification !== body.expectedClassification) {
      throw conflict('The classification was changed by somebody else')
    }
    // The count of changed nodes becomes a yes or no here, as one node is passed in. The
    // projection is built after the change, from the same node.
    const { changed, ...undo } = classification.change([node], body.classification, user, {
      operationId: body.operationId,
      action: 'classification_changed',
    })
    return { ...projection(node, user), changed: changed > 0, ...undo }
  })

  const preflight = z.strictObject({
    rootPath: z.string(),
    sampleLimit: z.int().nonnegative(),
  })
  signedIn.post('/knowledge/classification/preflight', { body: preflight }, ({ body, user }) => {
    const { nodes, manifestHash } = classification.survey(body.rootPath, user)
    const unclassified = nodes.filter((node) => node.classification === null)
    // With 5 unclassified nodes and a limit of 3, the sample holds 3 and is marked truncated. A
    // limit of 0 gives counts without a sample.
    return {
      manifestHash,
      eligibleCount: nodes.length,
      unclassifiedCount: unclassified.length,
      sample: unclassified
        .slice(0, body.sampleLimit)
        .map((node) => ({ nodeId: node.id, path: node.path, classification: node.classification })),
      sampleTruncated: unclassified.length > body.sampleLimit,
    }
  })

  // Unlike the change of a single node, this level is not nullable, so a bulk call cannot clear
  // classifications.
  const bulk = z.strictObject({
    rootPath: z.string(),
    classification: level,
    manifestHash: z.string(),
    operationId,
  })
  signedIn.post('/knowledge/classification/bulk', { body: bulk }, ({ body, user }) => {
    const { nodes, manifestHash } = classification.survey(body.rootPath, user)
    // The survey is taken again and its hash compared before anything is changed, so the level
    // goes only to the set of nodes that the client has checked.
    if (manifestHash !== body.manifestHash)
      throw conflict('The folder has changed since it was checked')
    const { changed, ...undo } = classification.change(nodes, body.classification, user, {
      operationId: body.operationId,
      action: 'bulk_classification',
    })
    return { changedCount: changed, ...undo }
  })

  signedIn.post(
    '/knowledge/classification/undo',
    { body: z.strictObject({ path: z.string(), operationId: z.string() }) },
    ({ body, user }) => {
      knowledge.open(body.path, user)
      classification.undo(body.operationId, user)
      return { operationId: body.operationId }
    },
  )
}
