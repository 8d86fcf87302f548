import { createAssetClient } from '@renderer/services/loomwell/assets/assetClient'
import type { ReadContext } from '@renderer/services/loomwell/readContext'
import type { LoomwellTransport } from '@renderer/services/loomwell/transport'

/** Saves a file as it is now, under the name that people see. */
export async function saveAsset(
  transport: LoomwellTransport,
  { path, title }: { path: string; title: string },
  context: ReadContext,
) {
  const assets = createAssetClient(transport)
  const { blob } = await assets.fetchKnowledgeAssetBlobForDownload(path, context)
  await assets.saveBlobToDisk(blob, title || 'download')
}
