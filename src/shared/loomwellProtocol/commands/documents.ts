/*
 * Describes the commands for reading, searching, editing and sharing knowledge documents. Paths in
 * `{path:path}` are normalised and encoded by `commandRequest`, which throws when the argument is
 * no text. The tree has its path in the query instead, so it lists it under `paths` to get the
 * same canonical form. Reads share `knowledgeReadQuery`, and bodies rename or fill in members
 * where the call needs it.
 */
import { encodePath } from '../paths'
import { formQuery, knowledgeReadQuery, uriQuery } from '../queries'
import { nothing, requiredText, trueOnly, nonEmptyText, type CommandCalls } from './call'

export const documentCalls = {
  loomwell_read_document_by_path: {
    call: 'GET /knowledge/documents/{path:path}',
    query: knowledgeReadQuery,
  },
  loomwell_read_document_by_id: {
    call: 'GET /knowledge/documents/by-id/{documentId:uri}',
    query: knowledgeReadQuery,
  },
  loomwell_knowledge_tree: {
    call: 'GET /knowledge/tree',
    paths: ['path'],
    // The slashes of the path stay readable here, unlike in every other query.
    query: ({ path, depth, companyWide }) =>
      `?path=${encodePath(String(path))}` +
      uriQuery({ depth: depth ?? 1, companyWide: trueOnly(companyWide) }).replace('?', '&'),
  },
  loomwell_knowledge_search: {
    call: 'GET /knowledge/search',
    // A search without a text throws before any request is made, though an empty text is let
    // through. The two flags are read differently: any truthy `excludeTrash` counts, such as 1,
    // but `companyWide` only when it is exactly true.
    query: (args) =>
      uriQuery({
        q: requiredText(args, 'query'),
        limit: args.limit ?? 20,
        excludeTrash: trueOnly(Boolean(args.excludeTrash)),
        companyWide: trueOnly(args.companyWide),
      }),
  },
  loomwell_knowledge_document_update_content: {
    call: 'PUT /knowledge/documents/{path:path}/update',
    // `content` and `revision` go out as given, and drop out when undefined; `metadata` and
    // `origin` are always there, as null if need be.
    body: ({ content, revision, metadata, origin }) => ({
      content,
      revision,
      metadata: metadata ?? null,
      origin: origin ?? null,
    }),
    changesNoPage: true,
  },
  loomwell_knowledge_document_toggle_live_sync: {
    call: 'PUT /knowledge/documents/{path:path}/live-sync',
    body: ({ enabled }) => ({ enabled }),
  },
  loomwell_knowledge_document_brain_handoff: {
    call: 'POST /knowledge/documents/brain-handoff',
    // This path travels in the body and is not listed under `paths`, so it is sent just as the
    // caller wrote it, neither normalised nor checked.
    body: ({ path, syncRootHtml }) => ({ path, sync_root_html: syncRootHtml ?? null }),
  },

  loomwell_knowledge_document_conflicts_list: {
    call: 'GET /knowledge/documents/{path:path}/conflicts',
  },
  loomwell_knowledge_document_conflict_get: {
    call: 'GET /knowledge/documents/{path:path}/conflicts/{conflictId}',
  },
  loomwell_knowledge_document_conflict_resolve: {
    call: 'POST /knowledge/documents/{path:path}/conflicts/{conflictId}/resolve',
    // The document and the conflict are named by the path; the body holds only the chosen content
    // and its revision.
    body: ({ content, revision }) => ({ content, revision }),
  },

  loomwell_knowledge_document_history_get: {
    call: 'GET /knowledge/documents/{path:path}/history',
    query: knowledgeReadQuery,
  },
  loomwell_knowledge_document_version_get: {
    call: 'GET /knowledge/documents/{path:path}/versions/{seq}',
    query: knowledgeReadQuery,
  },
  loomwell_knowledge_document_version_restore: {
    call: 'POST /knowledge/documents/{path:path}/versions/{seq}/restore',
    // The expectations go in the query, as this POST has no body. An empty text counts as no
    // expectation and becomes undefined.
    query: ({ expectedDocumentId, expectedRevision }) =>
      formQuery({
        expected_document_id: nonEmptyText(expectedDocumentId),
        expected_revision: nonEmptyText(expectedRevision),
      }),
  },

  loomwell_knowledge_document_permissions_get: {
    call: 'GET /knowledge/documents/{path:path}/permissions',
  },
  loomwell_knowledge_document_lock_update: {
    call: 'PUT /knowledge/documents/{path:path}/permissions',
    // Members keep their camelCase names here and in the grants below, unlike `sync_root_html`
    // above; renaming them to match would change the request. Undefined ones are left out, so a
    // caller can send just `moveLocked`.
    body: ({ defaultLevel, moveLocked, agentReadOnly }) => ({
      defaultLevel,
      moveLocked,
      agentReadOnly,
    }),
  },
  loomwell_knowledge_document_grant_add: {
    call: 'POST /knowledge/documents/{path:path}/permissions/grants',
    // The subject is a user or a role, and the one not given is sent as null: `{ subjectType:
    // 'role', subjectRole: 'editor', level: 'read' }` also carries `subjectUserId: null`.
    body: ({ subjectType, subjectUserId, subjectRole, level }) => ({
      subjectType,
      subjectUserId: subjectUserId ?? null,
      subjectRole: subjectRole ?? null,
      level,
    }),
  },
  loomwell_knowledge_document_grant_update: {
    call: 'PATCH /knowledge/documents/{path:path}/permissions/grants/{grantId}',
    // Only the level can be changed; to give the grant to another subject, a caller has to delete
    // it and add a new one.
    body: ({ level }) => ({ level }),
  },
  loomwell_knowledge_document_grant_delete: {
    call: 'DELETE /knowledge/documents/{path:path}/permissions/grants/{grantId}',
    result: nothing,
  },
} satisfies CommandCalls
