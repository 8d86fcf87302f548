/*
 * Defines three families for documents, their history and their classification. Their name
 * patterns split the `loomwell_knowledge_` commands between them, and most become calls of the
 * shared table with a few changed rules. The upload of an image builds its own request.
 */
import {
  encodedRelativePath,
  optionalNonEmptyString,
  requiredFilePart,
  uriQuery,
} from '@shared/loomwellProtocol'
import { requiredText, trueOnly } from '@shared/loomwellProtocol/commands'
import { formOf } from '../uploads/form'
import { withHttpErrors } from '../transport'
import { commandFamily } from './family'

/** Spaces, documents and what belongs to them. */
export const invokeKnowledgeBrowserCommand = commandFamily({
  names:
    /^loomwell_(read_document_|knowledge_(tree$|search$|folder_|document_(?!history|version))|document_image_)/,
  refusal: 'Unsupported knowledge command: ',
  rules: { keepsMarks: true, defaults: { path: '' } },
  differences: {
    loomwell_knowledge_tree: {
      defaults: { path: '~/raw', depth: 1 },
      paths: [],
      query: ({ path, depth, companyWide }) =>
        uriQuery({ path, depth, companyWide: trueOnly(companyWide) }),
    },
    loomwell_knowledge_search: { defaults: { query: '' }, endsWithCaller: true },
    loomwell_knowledge_document_update_content: {
      // Picks four members by name, so `path` stays out of the body.
      body: ({ content, revision, metadata, origin }) => ({ content, revision, metadata, origin }),
    },
    loomwell_knowledge_document_brain_handoff: {
      // The path goes out in the body as given: `/a` stays `/a`.
      body: ({ path, syncRootHtml }) => ({ path, sync_root_html: syncRootHtml }),
    },
    loomwell_document_image_link: { body: ({ assetId }) => ({ asset_id: assetId }) },
  },
  others: {
    // Found before the name pattern is tried, so the shared table is not asked.
    async loomwell_document_image_upload(transport, args) {
      // Both parts are built before the fetch, so whatever throws here ends the command without a
      // request.
      const { form, document } = withHttpErrors(() => ({
        form: formOf([requiredFilePart(args.file, 'Document image')]),
        document: encodedRelativePath(requiredText(args, 'documentPath')),
      }))
      const key = optionalNonEmptyString(args.idempotencyKey)
      // The header is left out when there is no key, instead of being sent empty.
      return transport.fetchLoomwellForm(`/knowledge/documents/${document}/images`, form, {
        headers: key ? { 'Idempotency-Key': key } : {},
      })
    },
  },
})

/**
 * Takes the `history` and `version` names that the lookahead in the knowledge family leaves out.
 */
export const invokeHistoryBrowserCommand = commandFamily({
  names: /^loomwell_knowledge_document_(history|version)_/,
  refusal: 'Unsupported history command: ',
  rules: { keepsMarks: true, defaults: { path: '' } },
})

/** Paths go out as the caller has them. */
export const invokeClassificationBrowserCommand = commandFamily({
  names: /^loomwell_knowledge_classification_/,
  refusal: 'Unsupported classification command: ',
  rules: { paths: [], defaults: { path: '' } },
})
