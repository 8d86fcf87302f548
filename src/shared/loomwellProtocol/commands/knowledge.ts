/*
 * Maps command names to the REST calls for knowledge folders, classification, pinned applications
 * and the status of a file drop. Query and body builders pick members by name, so a stray argument
 * never travels, and they settle which absent values are left out and which are sent as null. The
 * table is spread into `commandCalls`; its `satisfies` clause checks the rows while keeping their
 * literal names, from which `CallName` is made.
 */
import { isRecord } from '../../json/records'
import { formQuery, uriQuery } from '../queries'
import { nothing, trueOnly, unlessEmpty, type CommandCalls } from './call'

export const knowledgeCalls = {
  // Spaces
  loomwell_knowledge_folders: {
    call: 'GET /knowledge/folders',
    query: ({ companyWide }) => formQuery({ companyWide: trueOnly(companyWide) }),
  },
  loomwell_knowledge_folder_create: {
    call: 'POST /knowledge/folders',
    // A missing audience becomes 'members', and an empty or non-array member list becomes
    // undefined, which JSON leaves out: { name: 'Legal', members: [] } is sent as { name: 'Legal',
    // audience: 'members' }.
    body: ({ name, audience, members }) => ({
      name,
      audience: audience ?? 'members',
      members: Array.isArray(members) && members.length ? members : undefined,
    }),
  },
  loomwell_knowledge_folder_update: {
    call: 'PATCH /knowledge/folders/{folderId}',
    body: ({ name }) => ({ name }),
  },
  loomwell_knowledge_folder_delete: {
    call: 'DELETE /knowledge/folders/{folderId}',
    result: nothing,
  },
  loomwell_knowledge_folder_everyone_update: {
    call: 'PUT /knowledge/folders/{folderId}/everyone',
    body: ({ role }) => ({ role }),
  },
  loomwell_knowledge_folder_member_update: {
    call: 'PUT /knowledge/folders/{folderId}/members/{userId}',
    body: ({ role }) => ({ role }),
  },
  loomwell_knowledge_folder_member_add_by_email: {
    call: 'PUT /knowledge/folders/{folderId}/members/by-email',
    // The person is named in the body, as the path ends in the fixed word `by-email` where the
    // neighbouring rows have a user's identifier.
    body: ({ email, role }) => ({ email, role }),
  },
  loomwell_knowledge_folder_member_delete: {
    call: 'DELETE /knowledge/folders/{folderId}/members/{userId}',
    result: nothing,
  },

  // Classification
  loomwell_knowledge_classification_get: {
    call: 'GET /knowledge/classification',
    paths: ['path'],
    query: ({ path }) => uriQuery({ path }),
  },
  loomwell_knowledge_classification_set: {
    call: 'PUT /knowledge/classification',
    paths: ['path'],
    // JSON drops undefined but keeps null, so both classifications are sent even when the caller
    // gives none.
    body: ({ path, classification, expectedClassification, operationId }) => ({
      path,
      classification: classification ?? null,
      expectedClassification: expectedClassification ?? null,
      operationId: unlessEmpty(operationId),
    }),
  },
  loomwell_knowledge_classification_preflight: {
    call: 'POST /knowledge/classification/preflight',
    paths: ['rootPath'],
    // Only null or undefined gives the limit of 5; a limit of 0 is sent as 0.
    body: ({ rootPath, sampleLimit }) => ({ rootPath, sampleLimit: sampleLimit ?? 5 }),
  },
  loomwell_knowledge_classification_bulk: {
    call: 'POST /knowledge/classification/bulk',
    paths: ['rootPath'],
    // Unlike the single update above, a missing classification is not turned into null here, so
    // JSON leaves it out.
    body: ({ rootPath, classification, manifestHash, operationId }) => ({
      rootPath,
      classification,
      manifestHash,
      operationId: unlessEmpty(operationId),
    }),
  },
  loomwell_knowledge_classification_undo: {
    call: 'POST /knowledge/classification/undo',
    paths: ['path'],
    body: ({ path, operationId }) => ({ path, operationId }),
  },

  // Pinned applications
  loomwell_pinned_apps_list: { call: 'GET /pinned-applications', result: pinnedApplications },
  loomwell_pinned_apps_upsert: {
    call: 'PUT /pinned-applications/by-target',
    // `??` keeps position 0, the first place, and turns only a missing position into null.
    body: ({ documentId, path, title, icon, position }) => ({
      document_id: documentId ?? null,
      path,
      title,
      icon,
      position: position ?? null,
    }),
  },
  loomwell_pinned_apps_delete: {
    call: 'DELETE /pinned-applications/{id}',
    result: nothing,
    goneIsDone: true,
  },

  loomwell_file_drop_status: { call: 'GET /file-drops/{batchId}' },
} satisfies CommandCalls

/**
 * Takes the list out of its envelope. It must stay a function declaration: the table above refers
 * to it while the module loads, which works because declarations are hoisted.
 */
function pinnedApplications(answer: unknown): unknown {
  if (!isRecord(answer)) throw new TypeError('The deployment sent no pinned applications.')
  // The member is not checked, so a record without `applications` gives undefined rather than an
  // error.
  return answer.applications
}
