/*
 * Fetches the bytes of a knowledge asset with the caller's token and settles under which content
 * type they are handed on. `assetDownload` holds the shared steps, and the commands differ just in
 * how they build path and query from their arguments.
 */
import {
  assetDownloadQuery,
  assetEmbedQuery,
  knowledgeAssetByIdPath,
  knowledgeAssetContentPath,
  knowledgeReadQuery,
} from '@shared/loomwellProtocol'
import { requiredText } from '@shared/loomwellProtocol/commands'
import { textOf, type JsonRecord } from '@shared/json/records'
import { UNDRAWABLE_TYPE } from '@shared/undrawable'
import { downloadAsset, LoomwellClientError } from '../transport'
import type { CommandHandler } from './context'

const assetDownload =
  (pathOf: (args: JsonRecord) => string): CommandHandler =>
  async (args, { baseUrl, canBeDrawn, clock }) => {
    const accessToken = textOf(args.accessToken)
    if (!accessToken) throw new LoomwellClientError('unauthorized', 'Access token required')
    const asset = await downloadAsset(baseUrl + pathOf(args), accessToken, clock)
    const { bytes, contentType: type } = asset
    // Without a `canBeDrawn` in the context the asset keeps its type. If the check says no, only
    // the type is replaced and the bytes stay as they came.
    const isShowable = !canBeDrawn || (await canBeDrawn({ type, bytes }))
    return isShowable ? asset : { ...asset, contentType: UNDRAWABLE_TYPE }
  }

export const downloadCommands = {
  loomwell_fetch_knowledge_asset_blob: assetDownload((args) =>
    knowledgeAssetContentPath(requiredText(args, 'path'), assetEmbedQuery(args)),
  ),
  loomwell_fetch_knowledge_asset_blob_for_download: assetDownload((args) =>
    knowledgeAssetContentPath(requiredText(args, 'path'), assetDownloadQuery(args)),
  ),
  loomwell_fetch_knowledge_asset_blob_by_id: assetDownload((args) =>
    knowledgeAssetByIdPath(args.assetId, knowledgeReadQuery(args)),
  ),
}
