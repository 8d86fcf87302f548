/*
 * Shows the past of a document, compares two of its states and brings an old one back. Past states
 * come from two places on the node: saved versions, found by their number, and revisions, found by
 * their name. A comparison turns both of its ends into text through comparedState and returns the
 * differing lines in pages. A restore commits the old contents as a new write, so the way back is
 * itself part of the document's course.
 */
import { z } from 'zod'
import { compareTexts } from '../../data/knowledge/merge.ts'
import type { KnowledgeNode } from '../../data/knowledge/nodes.ts'
import { actorOf } from '../../data/knowledge/store.ts'
import { conflict, notFound } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import type { World } from '../../world.ts'
import { DOCUMENT, documentDoors, documentRecord, formatOf } from './documents.ts'
import { createReading, readContext } from './reading.ts'

const LINES_PER_PAGE = 400

const saved = z.strictObject({ seq: z.int().positive() })
/**
 * Here the current flag is required; in revision it may be left out. With the flag, the client
 * claims that this is the newest state, and comparedState checks that.
 */
const current = z.strictObject({ revision: z.string(), current: z.literal(true) })
const revision = current.partial({ current: true })
/**
 * Stands for the state before a document existed. Only a committed change may start from it.
 */
const nothing = z.strictObject({ absent: z.literal(true) })

const document = { node_id: z.string(), cursor: z.int().nonnegative().optional() }
/** Which states may be held against each other. */
const comparison = z.discriminatedUnion('scope', [
  z.strictObject({ ...document, scope: z.literal('saved_states'), from: saved, to: saved }),
  z.strictObject({ ...document, scope: z.literal('saved_to_current'), from: saved, to: current }),
  z.strictObject({
    ...document,
    scope: z.literal('committed_change'),
    from: z.union([revision, nothing]),
    to: revision,
  }),
])
type Comparison = z.output<typeof comparison>

/**
 * Turns one end of a comparison into its text and a description for the answer. The shape of the
 * end decides where the text comes from: nowhere, the saved versions or the revisions.
 */
function comparedState(node: KnowledgeNode, end: Comparison['from' | 'to']) {
  if ('absent' in end) return { text: '', state: end }
  if ('seq' in end) {
    const version = node.versions.find(({ seq }) => seq === end.seq)
    if (!version) throw notFound('This version is no longer kept')
    const state = { seq: version.seq, revision: version.preserved_revision, current: false }
    return { text: version.contents, state }
  }
  const text = node.revisions[end.revision]
  // This goes before the check for a missing text, so an outdated claim to be current is answered
  // as a conflict even if that revision is no longer kept.
  if (end.current && end.revision !== node.revision) throw conflict('The document has changed')
  // An empty text is a valid state, hence the comparison with undefined.
  if (text === undefined) throw notFound('This revision is no longer kept')
  // Whether the state is current is worked out afresh, so a revision sent without the flag can
  // still be reported as current.
  return { text, state: { revision: end.revision, current: end.revision === node.revision } }
}

/** What a document was like before, and what changed between two of its states. */
export function historyRoutes({ signedIn }: Routes, { data }: World) {
  const { knowledge } = data
  const { editable, openDocument } = documentDoors(data)

  // This opens the node directly, without the refusal of folders that openDocument adds.
  signedIn.get(`${DOCUMENT}/history`, { query: readContext }, ({ param, query, user }) => ({
    events: createReading(data).open(param('path'), user, query).node.history,
  }))
  const savedVersion = (node: KnowledgeNode, seq: string) => {
    // The number from the address is compared as text, so "07" does not find version 7.
    const version = node.versions.find((each) => String(each.seq) === seq)
    if (!version) throw notFound('No such version')
    return version
  }
  signedIn.get(`${DOCUMENT}/versions/:seq`, { query: readContext }, ({ param, query, user }) => {
    const { node } = openDocument(param('path'), user, query)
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
      // An expectation that is left out takes the node's own value and so always holds. The id
      // guards against another document having taken the path, the revision against a newer write.
      const { expected_document_id = node.id, expected_revision = node.revision } = query
      if (expected_document_id !== node.id || expected_revision !== node.revision) {
        throw conflict('The document has changed since the version was chosen')
      }
      const { contents } = savedVersion(node, param('seq'))
      knowledge.commit(node, contents, actorOf(user), { action: 'restore' })
      return documentRecord(node, access)
    },
  )

  signedIn.post(
    `${DOCUMENT}/comparison`,
    { body: comparison, query: readContext },
    ({ body, param, query, user }) => {
      const { node } = openDocument(param('path'), user, query)
      // The path could lead to a different document by now, and its states must not be mixed with
      // those the client chose.
      if (node.id !== body.node_id) throw conflict('Another document is at this path now')
      const before = comparedState(node, body.from)
      const after = comparedState(node, body.to)
      // The whole comparison is worked out again for each page. The counts of added and removed
      // lines cover all of it, while only the lines are cut.
      const lines = compareTexts(before.text, after.text)
      const start = body.cursor ?? 0
      // With 900 lines, cursor 0 gives the next cursor 400, that gives 800, and 800 gives null, as
      // 1200 is past the end. Exactly 400 lines are complete in one page.
      const end = start + LINES_PER_PAGE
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
}
