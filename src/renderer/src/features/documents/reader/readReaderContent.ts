import type { ReaderEntityHint, ReaderEntityKind } from '@shared/knowledge/entityKind'
import {
  createAssetClient,
  type KnowledgeAsset,
} from '@renderer/services/loomwell/assets/assetClient'
import {
  createDocumentClient,
  type LoomwellDocument,
} from '@renderer/services/loomwell/knowledge/documentClient'
import { createKnowledgeClient } from '@renderer/services/loomwell/knowledge/knowledgeClient'
import type { ReadContext } from '@renderer/services/loomwell/readContext'
import { isNotFound } from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'
import {
  findNode,
  type FoundNode,
  resolveAuthoritativeDocumentPath,
  resolveEntityKind,
} from './resolveEntityKind'

export interface ReadDocument {
  /** Where it was found. */
  path: string
  document: LoomwellDocument
}

/** What the reader asks of a deployment. */
export interface ReaderContent {
  kindOf(path: string, hint?: ReaderEntityHint, companyWide?: boolean): Promise<ReaderEntityKind>
  /** The first of the paths that is known to be a document; null when none is. */
  provenDocument(paths: readonly string[], hint?: ReaderEntityHint): Promise<string | null>
  /** The first of the paths at which there is anything. */
  findNode(paths: readonly string[], companyWide?: boolean): Promise<FoundNode | null>
  /** An id is only asked for within a citation. */
  readDocument(
    paths: readonly string[],
    context: ReadContext,
    documentId?: string,
  ): Promise<ReadDocument>
  /** The same document as it is now, wherever somebody has moved it. */
  readAgain(
    document: Pick<LoomwellDocument, 'id' | 'path'>,
    context: ReadContext,
  ): Promise<LoomwellDocument>
  readAsset(path: string, context: ReadContext): Promise<KnowledgeAsset>
}

export function readerContentOf({ transport }: Pick<Connection, 'transport'>): ReaderContent {
  const documents = createDocumentClient(transport)
  const { getKnowledgeTree } = createKnowledgeClient(transport)
  const lookups = { getKnowledgeTree, readDocument: documents.readDocument }

  async function readFirst(
    [path = '', ...others]: readonly string[],
    context: ReadContext,
  ): Promise<ReadDocument> {
    try {
      const document = await documents.readDocument(path, context)
      return { document, path: (context.citationConversationId && document.path) || path }
    } catch (failure) {
      // After any other failure the next path could show another document.
      if (!isNotFound(failure) || others.length === 0) throw failure
      return readFirst(others, context)
    }
  }

  return {
    kindOf: (path, hint, companyWide) => resolveEntityKind(lookups, path, hint, companyWide),
    provenDocument: (paths, hint) => resolveAuthoritativeDocumentPath(lookups, paths, hint),
    findNode: (paths, companyWide) => findNode(lookups, paths, companyWide),
    async readDocument(paths, context, documentId) {
      if (!documentId || !context.citationConversationId) return readFirst(paths, context)
      const { citationConversationId } = context
      const document = await documents.readDocumentById(documentId, { citationConversationId })
      return { document, path: document.path }
    },
    async readAgain({ id, path }, context) {
      const { citationConversationId } = context
      if (citationConversationId) return documents.readDocumentById(id, { citationConversationId })
      try {
        return await documents.readDocument(path, context)
      } catch (failure) {
        if (!isNotFound(failure)) throw failure
        return documents.readDocumentById(id, context)
      }
    },
    readAsset: createAssetClient(transport).fetchKnowledgeAssetBlobForDownload,
  }
}
