/*
 * Serves knowledge documents: reading them by path or id, writing them, and settling conflicting
 * writes. Requests by path pass through the doors of documentDoors, which the file and history
 * routes use as well. An update and the resolution of a conflict share writeContent, which either
 * commits to the node or adds a conflict to its list. Both answer with a status, and a conflict is
 * a normal answer there rather than an error.
 */
import { z } from 'zod'
import type { Person } from '../../data/people.ts'
import { atLeast, type Access } from '../../data/knowledge/access.ts'
import { mergeTexts } from '../../data/knowledge/merge.ts'
import { mergePages } from '../../data/knowledge/mergePages.ts'
import { nameOf, type Actor, type KnowledgeNode } from '../../data/knowledge/nodes.ts'
import { actorOf, type Source } from '../../data/knowledge/store.ts'
import { conflict, forbidden, invalid, notFound } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import { newId } from '../../ids.ts'
import type { World } from '../../world.ts'
import { createReading, readContext, type ReadContext } from './reading.ts'

export const DOCUMENT = '/knowledge/documents/:path{.+}'
const FORMATS: Record<string, string> = { html: 'html', htm: 'html', yaml: 'yaml', yml: 'yaml' }

/**
 * The part after the last dot decides, in lower case: "Plan.HTM" gives html. An ending that is not
 * in the table, such as "md", gives markdown.
 */
export const formatOf = (path: string) =>
  FORMATS[path.split('.').at(-1)?.toLowerCase() ?? ''] ?? 'markdown'
/**
 * The first line that starts with a single # and a space gives the title, wherever it stands in
 * the text. Without one, the file name loses its ending: "Supplier call.md" becomes "Supplier
 * call".
 */
const titleOf = ({ content, path }: KnowledgeNode) =>
  /^#\s+(.+)$/m.exec(content)?.[1]?.trim() ?? nameOf(path).replace(/\.\w+$/, '')

/**
 * canEdit and accessSource come from the access passed in, so a caller must hand over the access
 * of the user who asks, for this very node.
 */
export const documentRecord = (node: KnowledgeNode, access: Access) => ({
  id: node.id,
  path: node.path,
  title: titleOf(node),
  content: node.content,
  revision: node.revision,
  contentType: formatOf(node.path),
  displayName: nameOf(node.path),
  classification: node.classification,
  classificationSource: 'direct',
  inheritedFromPath: null,
  canEdit: atLeast(access, 'edit'),
  accessSource: access.source,
  metadata: { live_sync: node.live_sync },
  created_at: node.created_at,
  updated_at: node.updated_at,
  updated_by: node.updated_by,
})

/** Writes on the newest revision, merges a write on an older one, and parks what cannot be merged. */
function writeContent(
  store: World['data']['knowledge'],
  node: KnowledgeNode,
  given: { content: string; revision: string },
  actor: Actor,
  source: Source,
) {
  // The revisions map a revision to its full text. The check is for undefined because an empty
  // text is a valid base too.
  const base = node.revisions[given.revision]
  if (base === undefined) {
    throw conflict('The document has changed since this revision', { code: 'stale_revision' })
  }
  // The merge by page structure goes first. If it gives no result, the texts are merged instead,
  // and the tier of a parked conflict records which of the two was used.
  const page = mergePages(given.content, base, node.content)
  const merged = page ?? mergeTexts(given.content, base, node.content)
  if (merged.conflict) {
    const parked = {
      conflict_id: newId(),
      status: 'open' as const,
      tier: page ? ('structural' as const) : ('text' as const),
      base_revision: given.revision,
      current_revision: node.revision,
      merged_content: merged.text,
      actor,
    }
    // The node keeps its content and revision; only the list of conflicts grows. The actor is
    // stored with the conflict but left out of the answer, where "conflict" also replaces the
    // stored status "open".
    node.conflicts.push(parked)
    const { actor: _actor, ...answer } = parked
    return { ...answer, status: 'conflict' }
  }
  // A write that leaves the text as it is makes no new revision. The revision is read after the
  // commit, so the answer carries the one to base the next write on.
  if (merged.text !== node.content) store.commit(node, merged.text, actor, source)
  return { status: 'committed', revision: node.revision, content: node.content }
}

/** A document that may be read, or also written; whatever else is at the path is refused. */
export function documentDoors(data: World['data']) {
  const reading = createReading(data)
  function openDocument(path: string, user: Person, context: ReadContext = {}) {
    const { node, access } = reading.open(path, user, context)
    if (node.kind === 'folder') throw notFound('There is no document at this path')
    return { node, access }
  }
  function editable(path: string, user: Person) {
    // No read context is passed on, so a quote in a conversation cannot help anybody to write.
    const { node, access } = openDocument(path, user)
    if (!atLeast(access, 'edit')) throw forbidden('You can only read this document')
    return { node, access }
  }
  return { editable, openDocument }
}

export function documentRoutes({ signedIn }: Routes, { data }: World) {
  const { knowledge } = data

  const { editable, openDocument } = documentDoors(data)
  const reading = createReading(data)

  const written = z.strictObject({
    content: z.string(),
    revision: z.string(),
    metadata: z.record(z.string(), z.unknown()).nullish(),
    origin: z.string().nullish(),
  })
  signedIn.put(`${DOCUMENT}/update`, { body: written }, ({ body, param, user }) => {
    const { node } = editable(param('path'), user)
    return writeContent(knowledge, node, body, actorOf(user), { origin: body.origin })
  })

  signedIn.put(
    `${DOCUMENT}/live-sync`,
    { body: z.strictObject({ enabled: z.boolean() }) },
    ({ body, param, user }) => {
      const { node, access } = editable(param('path'), user)
      node.live_sync = body.enabled
      return documentRecord(node, access)
    },
  )

  signedIn.get(`${DOCUMENT}/conflicts`, {}, ({ param, user }) => ({
    conflicts: openDocument(param('path'), user).node.conflicts,
  }))
  const parkedConflict = (node: KnowledgeNode, id: string) => {
    const found = node.conflicts.find(({ conflict_id }) => conflict_id === id)
    if (!found) throw notFound('No such conflict')
    return found
  }
  signedIn.get(`${DOCUMENT}/conflicts/:conflictId`, {}, ({ param, user }) =>
    parkedConflict(openDocument(param('path'), user).node, param('conflictId')),
  )
  signedIn.post(
    `${DOCUMENT}/conflicts/:conflictId/resolve`,
    { body: z.strictObject({ content: z.string(), revision: z.string() }) },
    ({ body, param, user }) => {
      const { node } = editable(param('path'), user)
      const parked = parkedConflict(node, param('conflictId'))
      // Text that still holds a conflict marker, either as a row of seven < signs or as a
      // data-conflict attribute, is refused before anything is written.
      if (/<<<<<<<|\sdata-conflict/.test(body.content)) {
        throw invalid('content', 'Resolve every marked region')
      }
      const written = writeContent(knowledge, node, body, actorOf(user), {})
      // The document may have moved on, and then this write can itself end in a new parked
      // conflict. In that case the earlier one stays open.
      if (written.status === 'committed') parked.status = 'resolved'
      return written
    },
  )

  signedIn.post(
    '/knowledge/documents/brain-handoff',
    { body: z.strictObject({ path: z.string(), sync_root_html: z.string().nullish() }) },
    ({ body, user }) => {
      const { node } = openDocument(body.path, user)
      return { document_id: node.id, path: node.path, status: 'accepted' }
    },
  )

  signedIn.get(
    '/knowledge/documents/by-id/:documentId',
    { query: readContext },
    ({ param, query, user }) => {
      // A missing node, one that is not a document and one without access all get the same answer,
      // which does not tell whether the id exists.
      const node = knowledge.nodes.find(({ id }) => id === param('documentId'))
      const access = node && reading.access(node, user, query)
      if (node?.kind !== 'document' || !access) throw notFound('No such document')
      return documentRecord(node, access)
    },
  )
  // This pattern also fits addresses that end in /conflicts or lie under by-id, so it stands after
  // those routes.
  signedIn.get(DOCUMENT, { query: readContext }, ({ param, query, user }) => {
    const { node, access } = openDocument(param('path'), user, query)
    return documentRecord(node, access)
  })
}
