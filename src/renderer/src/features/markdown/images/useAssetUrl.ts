import { useEffect, useState } from 'react'
import { createAssetClient } from '@renderer/services/loomwell/assets/assetClient'
import type { ReadContext } from '@renderer/services/loomwell/readContext'
import { readUntilAnswered } from '@renderer/services/loomwell/readUntilAnswered'
import { useConnection } from '@renderer/services/session/connection'
import type { ImageAsset } from './imagePaths'

interface AssetContext extends ReadContext {
  /** The document that shows the image. */
  referrer?: string
}

/** Reads an image with the person's own rights; null until it is there, and when it is refused. */
export function useAssetUrl(
  asset: ImageAsset,
  { companyWide, citationConversationId, referrer }: AssetContext,
): string | null {
  const connection = useConnection()
  const [url, setUrl] = useState<string | null>(null)
  const assetId = 'assetId' in asset ? asset.assetId : undefined
  const path = 'path' in asset ? asset.path : ''

  useEffect(() => {
    if (!connection) return
    const life = new AbortController()
    const signal = AbortSignal.any([life.signal, connection.session.signal])
    const assets = createAssetClient(connection.transport)
    const context = { companyWide, citationConversationId }
    let loaded: string | undefined

    function read() {
      if (assetId !== undefined) return assets.fetchKnowledgeAssetBlobById(assetId, context)
      return referrer
        ? assets.fetchKnowledgeAssetBlob(path, { ...context, referrer })
        : assets.fetchKnowledgeAssetBlobForDownload(path, context)
    }
    readUntilAnswered(read, signal).then(
      ({ blob }) => {
        loaded = URL.createObjectURL(blob)
        setUrl(loaded)
      },
      // Whoever shows the image has something to show in its place.
      () => {},
    )
    return () => {
      life.abort()
      if (!loaded) return
      URL.revokeObjectURL(loaded)
      setUrl(null)
    }
  }, [connection, assetId, path, referrer, companyWide, citationConversationId])

  return url
}
