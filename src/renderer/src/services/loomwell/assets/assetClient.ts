import { having, nullable, text, type Check } from '@shared/json/checks'
import {
  assetDownloadQuery,
  assetEmbedQuery,
  knowledgeAssetByIdPath,
  knowledgeAssetContentPath,
  knowledgeReadQuery,
} from '@shared/loomwellProtocol'
import type { CommandName } from '@shared/loomwellProtocol/commands'
import { isWebAddress } from '@shared/text/webAddress'
import { admit } from '../invalidAnswer'
import { readContextArgs, type ReadContext } from '../readContext'
import type { LoomwellTransport } from '../transport'
import { blobBytes } from '../uploads/form'
import { downloadInPage } from './pageDownload'

export interface KnowledgeAsset {
  blob: Blob
  /** Empty when the deployment does not say. */
  contentType: string
  /** "company_wide" when only the search of the whole company shows it. */
  accessSource?: string
}

/** The bytes of files, held whole in memory. */
export interface AssetClient {
  /** An image inside a document; the referrer is the document's path. */
  fetchKnowledgeAssetBlob(
    path: string,
    options?: ReadContext & { referrer?: string },
  ): Promise<KnowledgeAsset>
  /** A file that somebody opens or saves for its own sake. */
  fetchKnowledgeAssetBlobForDownload(path: string, context?: ReadContext): Promise<KnowledgeAsset>
  fetchKnowledgeAssetBlobById(assetId: string, context?: ReadContext): Promise<KnowledgeAsset>

  /** Whether a picture of this computer can be shown: some would keep the window busy for ever. */
  canBeDrawn(picture: Blob): Promise<boolean>
  /** A picture of the web that the program shows to no page, because it would keep its window busy for ever. */
  fetchRefusedPicture(url: string): Promise<Blob | null>

  /** In the program the person chooses where. Resolves with false when they would rather not. */
  saveBlobToDisk(blob: Blob, filename: string): Promise<boolean>
  /** Saves what the deployment serves at a path of its own or at a whole address. */
  downloadAuthenticatedFile(pathOrUrl: string, filename: string): Promise<void>
}

const isBytes: Check<Uint8Array | number[]> = (value): value is Uint8Array | number[] =>
  value instanceof Uint8Array || Array.isArray(value)
const isAssetContent = having(
  { bytes: isBytes, contentType: text },
  { accessSource: nullable(text) },
)

function assetOf(answer: unknown): KnowledgeAsset {
  const { bytes, contentType, accessSource } = admit(answer, isAssetContent)
  const blob = new Blob([blobBytes(bytes)], { type: contentType })
  return { blob, contentType, accessSource: accessSource ?? undefined }
}

export function createAssetClient(transport: LoomwellTransport): AssetClient {
  const { apiBase, runCommandOr, fetchLoomwellFile } = transport

  /** A page asks for the same content by its path. */
  const read = async (command: CommandName, args: object, pathOnWeb: () => string) =>
    assetOf(
      await runCommandOr(command, { ...args }, async () =>
        fetchLoomwellFile(apiBase + pathOnWeb()),
      ),
    )

  return {
    fetchKnowledgeAssetBlob(path, { referrer, ...context } = {}) {
      const args = { referrer, ...readContextArgs(context) }
      return read('loomwell_fetch_knowledge_asset_blob', { path, ...args }, () =>
        knowledgeAssetContentPath(path, assetEmbedQuery(args)),
      )
    },
    fetchKnowledgeAssetBlobForDownload(path, context) {
      const args = readContextArgs(context)
      return read('loomwell_fetch_knowledge_asset_blob_for_download', { path, ...args }, () =>
        knowledgeAssetContentPath(path, assetDownloadQuery(args)),
      )
    },
    fetchKnowledgeAssetBlobById(assetId, context) {
      const args = readContextArgs(context)
      return read('loomwell_fetch_knowledge_asset_blob_by_id', { assetId, ...args }, () =>
        knowledgeAssetByIdPath(assetId, knowledgeReadQuery(args)),
      )
    },

    async canBeDrawn(picture) {
      const bytes = new Uint8Array(await picture.arrayBuffer())
      const args = { bytes, type: picture.type }
      const anyPage = async () => true
      return (await runCommandOr('loomwell_can_picture_be_drawn', args, anyPage)) === true
    },
    async fetchRefusedPicture(url) {
      if (!isWebAddress(url)) return null
      const none = async () => null
      const answer = await runCommandOr('loomwell_fetch_refused_picture', { url }, none)
      return answer === null ? null : assetOf(answer).blob
    },

    async saveBlobToDisk(blob, filename) {
      const bytes = new Uint8Array(await blob.arrayBuffer())
      const isSaved = await runCommandOr(
        'loomwell_save_binary_file',
        { request: { bytes, filename } },
        async () => downloadInPage(blob, filename),
      )
      return isSaved !== false
    },
    async downloadAuthenticatedFile(pathOrUrl, filename) {
      const isWhole = /^https?:\/\//i.test(pathOrUrl)
      const url = isWhole ? pathOrUrl : new URL(apiBase).origin + pathOrUrl
      downloadInPage(assetOf(await fetchLoomwellFile(url)).blob, filename)
    },
  }
}
