/*
 * Serves knowledge documents: reading, writing, conflicts, saved versions and comparisons.
 * Handlers reach a document by its path through openDocument, or through editable when they change
 * it, so access is settled before the node is touched. Content writes name the revision they were
 * based on and go through writeContent, which commits, merges or parks them; a restore commits
 * directly after its own check.
 */
import { z } from 'zod'
import type { Person } from '../data/people.ts'
import { atLeast, type Access } from '../data/knowledge/access.ts'
import { compareTexts, mergeTexts } from '../data/knowledge/merge.ts'
import { nameOf, type Actor, type KnowledgeNode } from '../data/knowledge/nodes.ts'
import { actorOf, type Source } from '../data/knowledge/store.ts'
import { conflict, forbidden, invalid, notFound } from '../http/errors.ts'
import type { Routes } from '../http/routes.ts'
import { readContext } from '../http/schemas.ts'
import { newId } from '../ids.ts'
import type { World } from '../world.ts'

/**
 * The pattern .+ lets path contain slashes, so a document in nested folders fits into one
 * parameter.
 */
const DOCUMENT = '/knowledge/documents/:path{.+}'
const FORMATS: Record<string, string> = { html: 'html', htm: 'html', yaml: 'yaml', yml: 'yaml' }

/**
 * Takes what follows the last dot, in any case: 'plans/launch.YML' gives 'yaml'. A name without a
 * dot or with an unlisted ending gives 'markdown'.
 */
const formatOf = (path: string) =>
  FORMATS[path.split('.').at(-1)?.toLowerCase() ?? ''] ?? 'markdown'
/**
 * The first level-one heading on any line wins; '## Plan' does not count, as white space must
 * follow the first #. Without one, the file name loses its last ending: 'plan.v2.md' becomes
 * 'plan.v2'.
 */
const titleOf = ({ content, path }: KnowledgeNode) =>
  /^#\s+(.+)$/m.exec(content)?.[1]?.trim() ?? nameOf(path).replace(/\.\w+$/, '')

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

/** What one end of a comparison names: a saved version, a revision, or that there was nothing. */
const endpoint = z.union([
  z.strictObject({ seq: z.int().positive() }),
  z.strictObject({ revision: z.string(), current: z.literal(true).optional() }),
  z.strictObject({ absent: z.literal(true) }),
])

/**
 * Gives the text of one end, and the state that the answer echoes for it. An absent end counts as
 * empty text, so a comparison from it shows a whole document as added.
 */
function comparedState(node: KnowledgeNode, end: z.output<typeof endpoint>) {
  if ('absent' in end) return { text: '', state: end }
  if ('seq' in end) {
    const version = node.versions.find(({ seq }) => seq === end.seq)
    if (!version) throw notFound('This version is no longer kept')
    const state = { seq: version.seq, revision: version.preserved_revision, current: false }
    return { text: version.contents, state }
  }
  const text = node.revisions[end.revision]
  // An end marked as current must still be the newest revision; otherwise the caller would compare
  // with a text that has since been replaced.
  if (end.current && end.revision !== node.revision) throw conflict('The document has changed')
  if (text === undefined) throw notFound('This revision is no longer kept')
  return { text, state: { revision: end.revision, current: end.revision === node.revision } }
}

/** Writes on the newest revision, merges a write on an older one, and parks what cannot be merged. */
function writeContent(
  store: World['data']['knowledge'],
  node: KnowledgeNode,
  given: { content: string; revision: string },
  actor: Actor,
  source: Source,
) {
  // The text of the revision that the writer started from is the common base of the merge. Without
  // it there is no telling the writer's edits from those of others, so the write is refused.
  const base = node.revisions[given.revision]
  if (base === undefined) {
    throw conflict('The document has changed since this revision', { code: 'stale_revision' })
  }
  const merged = mergeTexts(given.content, base, node.content)
  if (merged.conflict) {
    const parked = {
      conflict_id: newId(),
      status: 'open' as const,
      tier: 'text' as const,
      base_revision: given.revision,
      current_revision: node.revision,
      merged_content: merged.text,
      actor,
    }
    // Parking leaves the document's content and revision as they were; the merged text waits in
    // the list of conflicts.
    node.conflicts.push(parked)
    // The stored conflict is 'open', whereas the writer is told 'conflict'. The actor is left out
    // of this answer.
    const { actor: _actor, ...answer } = parked
    return { ...answer, status: 'conflict' }
  }
  // A write that changes nothing makes no commit.
  if (merged.text !== node.content) store.commit(node, merged.text, actor, source)
  // The content goes back too, because after a merge it can differ from what the writer sent.
  return { status: 'committed', revision: node.revision, content: node.content }
}

export function documentRoutes({ signedIn }: Routes, { data }: World) {
  const { knowledge } = data

  // A folder is answered as not found, so callers can rely on having a document. Errors from
  // knowledge.open pass straight through.
  function openDocument(path: string, user: Person, companyWide?: boolean) {
    const { node, access } = knowledge.open(path, user, companyWide)
    if (node.kind === 'folder') throw notFound('There is no document at this path')
    return { node, access }
  }
  function editable(path: string, user: Person) {
    const { node, access } = openDocument(path, user)
    if (!atLeast(access, 'edit')) throw forbidden('You can only read this document')
    return { node, access }
  }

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
      // The marker of an unresolved region is refused anywhere in the text, before the conflict or
      // the document is changed.
      if (body.content.includes('<<<<<<<')) throw invalid('content', 'Resolve every marked region')
      parked.status = 'resolved'
      // A resolution takes the same way as an ordinary write: it needs a revision that is still
      // kept, and is merged with the newest text.
      return writeContent(knowledge, node, body, actorOf(user), {})
    },
  )

  // This calls knowledge.open directly and not openDocument, so a folder's history can be read as
  // well.
  signedIn.get(`${DOCUMENT}/history`, { query: readContext }, ({ param, query, user }) => ({
    events: knowledge.open(param('path'), user, query.companyWide).node.history,
  }))
  const savedVersion = (node: KnowledgeNode, seq: string) => {
    // The numbers are compared as text, so '7' finds version 7 but '07' finds nothing.
    const version = node.versions.find((each) => String(each.seq) === seq)
    if (!version) throw notFound('No such version')
    return version
  }
  signedIn.get(`${DOCUMENT}/versions/:seq`, { query: readContext }, ({ param, query, user }) => {
    const { node } = openDocument(param('path'), user, query.companyWide)
    return {
      node_id: node.id,
      content_type: formatOf(node.path),
      ...savedVersion(node, param('seq')),
    }
  })
  const expectations = z.strictObject({
    expected_document_id: z.string().optional(),
    expected_revision: z.string().optional(),
  })
  signedIn.post(
    `${DOCUMENT}/versions/:seq/restore`,
    { query: expectations },
    ({ param, query, user }) => {
      const { node, access } = editable(param('path'), user)
      // An expectation left out defaults to the node's own value and so always holds; only those
      // that were sent can cause a conflict.
      const { expected_document_id = node.id, expected_revision = node.revision } = query
      if (expected_document_id !== node.id || expected_revision !== node.revision) {
        throw conflict('The document has changed since the version was chosen')
      }
      const { contents } = savedVersion(node, param('seq'))
      // The old contents are committed without a merge, which is why the expectations are checked
      // first.
      knowledge.commit(node, contents, actorOf(user), { action: 'restore' })
      return documentRecord(node, access)
    },
  )

  const comparison = z.strictObject({
    node_id: z.string(),
    scope: z.enum(['saved_states', 'saved_to_current', 'committed_change']),
    from: endpoint,
    to: endpoint,
    cursor: z.int().nonnegative().optional(),
  })
  signedIn.post(
    `${DOCUMENT}/comparison`,
    { body: comparison, query: readContext },
    ({ body, param, query, user }) => {
      const { node } = openDocument(param('path'), user, query.companyWide)
      // The path may have passed to another document since the caller looked, so the id must agree
      // as well.
      if (node.id !== body.node_id) throw conflict('Another document is at this path now')
      const before = comparedState(node, body.from)
      const after = comparedState(node, body.to)
      const lines = compareTexts(before.text, after.text)
      const start = body.cursor ?? 0
      // Pages hold up to 400 lines. For 900 lines the cursors run 0, 400 and 800; the last page
      // has end 1200, so complete is true and next_cursor null. The added and removed counts cover
      // the whole comparison on every page.
      const end = start + 400
      return {
        node_id: node.id,
        scope: body.scope,
        precision: body.scope === 'committed_change' ? 'exact_saved_edit' : 'retained_state_range',
        from: before.state,
        to: after.state,
        content_type: formatOf(node.path),
        added: lines.filter(({ kind }) => kind === 'added').length,
        removed: lines.filter(({ kind }) => kind === 'removed').length,
        lines: lines.slice(start, end),
        complete: end >= lines.length,
        next_cursor: end < lines.length ? end : null,
      }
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
      const node = knowledge.nodes.find(({ id }) => id === param('documentId'))
      const access = node && knowledge.access(node, user, query.companyWide)
      // A missing node, a folder and a document that the person may not see all get the same
      // answer, so an id does not reveal that something exists.
      if (node?.kind !== 'document' || !access) throw notFound('No such document')
      return documentRecord(node, access)
    },
  )
  // This pattern also fits longer paths such as 'by-id/x' or 'a/history'. Registered last, it
  // leaves the narrower routes first wherever order decides.
  signedIn.get(DOCUMENT, { query: readContext }, ({ param, query, user }) => {
    const { node, access } = openDocument(param('path'), user, query.companyWide)
    return documentRecord(node, access)
  })
}
