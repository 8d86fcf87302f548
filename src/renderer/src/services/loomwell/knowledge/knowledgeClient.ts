import { anything, flag, having, listOf, nullable, text, type Checked } from '@shared/json/checks'
import type { UploadFilePayload } from '@shared/loomwellProtocol'
import type { Classification } from '../classification'
import { admit } from '../invalidAnswer'
import type { LoomwellTransport } from '../transport'
import { isSearchAnswer, normalizeKnowledgeSearch, type KnowledgeSearch } from './search'

const isTreeEntry = having(
  {
    name: text,
    path: text,
    /** "directory" and "folder" hold others, "file_asset" is a file, anything else a document. */
    type: text,
  },
  {
    content_type: nullable(text),
    updated_at: anything,
    has_linked_images: nullable(flag),
    accessSource: nullable(text),
    private: nullable(flag),
  },
)
const isRelocated = having({ sourcePath: text, destinationPath: text })
const isDocumentImage = having({ asset_id: text, name: text })

export type KnowledgeTreeEntry = Checked<typeof isTreeEntry>
/** Where an item was, and where it or its copy is now. */
export type RelocatedItem = Checked<typeof isRelocated>
/** An image of a document, under the name by which the document shows it. */
type DocumentImage = Checked<typeof isDocumentImage>

interface SearchOptions {
  limit?: number
  excludeTrash?: boolean
  companyWide?: boolean
  signal?: AbortSignal
}

interface TreeOptions {
  /** How many levels; only the folder's own entries unless given. */
  depth?: number
  companyWide?: boolean
}

interface RelocationOptions {
  /** For content that has none yet. */
  classification?: Classification
  /** From the preflight that the person saw; other content than that stays where it is. */
  classificationManifestHash?: string
  /** Lets the classification be undone as one change. */
  operationId?: string
}

/** What lies where in the knowledge store. */
export interface KnowledgeClient {
  searchKnowledge(query: string, options?: SearchOptions): Promise<KnowledgeSearch>
  /** The folder's entries; those of the personal raw folder unless another is named. */
  getKnowledgeTree(path?: string, options?: TreeOptions): Promise<KnowledgeTreeEntry[]>

  /** Returns where the deployment made it, which need not be parent and name put together. */
  createFolderPath(parentPath: string, name: string): Promise<string>
  /** The destination is the folder to move into. */
  movePath(
    sourcePath: string,
    destinationPath: string,
    options?: RelocationOptions,
  ): Promise<RelocatedItem>
  copyPath(
    sourcePath: string,
    destinationPath: string,
    options?: RelocationOptions,
  ): Promise<RelocatedItem>

  /** The same key marks the same image, however often it is sent. */
  uploadDocumentImage(
    documentPath: string,
    file: UploadFilePayload,
    idempotencyKey: string,
  ): Promise<DocumentImage>
  linkDocumentImage(documentPath: string, assetId: string): Promise<DocumentImage>
}

const hasEntries = having({}, { entries: nullable(listOf(anything)) })
const hasPath = having({ path: text })

export function createKnowledgeClient({
  runCommand,
  fetchLoomwellJson,
}: Pick<LoomwellTransport, 'runCommand' | 'fetchLoomwellJson'>): KnowledgeClient {
  const post = (action: string, jsonBody: object) =>
    fetchLoomwellJson(`/knowledge/paths/${action}`, { method: 'POST', jsonBody })

  const relocate =
    (action: 'move' | 'copy') =>
    async (sourcePath: string, destinationPath: string, options: RelocationOptions = {}) => {
      const { classification, classificationManifestHash, operationId } = options
      const answer = await post(action, {
        sourcePath,
        destinationPath,
        classification,
        classificationManifestHash: classificationManifestHash || undefined,
        operationId: operationId || undefined,
      })
      return admit(answer, isRelocated)
    }

  return {
    async searchKnowledge(query, { limit, excludeTrash, companyWide, signal } = {}) {
      const args = { query, limit, excludeTrash, companyWide: companyWide || undefined }
      const answer = await runCommand('loomwell_knowledge_search', args, signal)
      return normalizeKnowledgeSearch(admit(answer, isSearchAnswer))
    },
    async getKnowledgeTree(path = '~/raw', { depth = 1, companyWide } = {}) {
      const args = { path, depth, companyWide: companyWide || undefined }
      const { entries } = admit(await runCommand('loomwell_knowledge_tree', args), hasEntries)
      return (entries ?? []).filter(isTreeEntry)
    },

    createFolderPath: async (parentPath, name) =>
      admit(await post('folder', { parentPath, name }), hasPath).path,
    movePath: relocate('move'),
    copyPath: relocate('copy'),

    uploadDocumentImage: async (documentPath, file, idempotencyKey) =>
      admit(
        await runCommand('loomwell_document_image_upload', {
          documentPath,
          file,
          idempotencyKey,
        }),
        isDocumentImage,
      ),
    linkDocumentImage: async (documentPath, assetId) =>
      admit(
        await runCommand('loomwell_document_image_link', { documentPath, assetId }),
        isDocumentImage,
      ),
  }
}
