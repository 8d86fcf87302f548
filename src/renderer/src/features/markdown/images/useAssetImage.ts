/*
 * Fetches the blob of an asset over the connection and hands it out as an object URL. A single
 * effect reads it and stores the outcome in state; when its inputs change or the component
 * unmounts, it aborts the read, revokes the URL and goes back to loading. A blob of the undrawable
 * type is passed on as a file instead.
 */
import { useEffect, useState } from 'react'
import { UNDRAWABLE_TYPE } from '@shared/undrawable'
import { createAssetClient } from '@renderer/services/loomwell/assets/assetClient'
import type { ReadContext } from '@renderer/services/loomwell/readContext'
import { readUntilAnswered } from '@renderer/services/reading/readUntilAnswered'
import { useConnection } from '@renderer/services/session/connection'
import type { ImageAsset } from './imagePaths'

interface AssetContext extends ReadContext {
  /** The document that shows the image. */
  referrer?: string
}

export interface AssetImage {
  /** Null until the image is there, and when it is refused. */
  url: string | null
  hasFailed: boolean
  /** In place of the address: the file of an image that no page can show. */
  refused?: Blob
}

const LOADING: AssetImage = { url: null, hasFailed: false }

/** Reads an image with the person's own rights. */
export function useAssetImage(
  asset: ImageAsset,
  { companyWide, citationConversationId, referrer }: AssetContext,
): AssetImage {
  const connection = useConnection()
  const [image, setImage] = useState(LOADING)
  // Taken out as strings because a caller may build a new `asset` on each render: as a dependency,
  // the object itself would start the read again every time.
  const assetId = 'assetId' in asset ? asset.assetId : undefined
  const path = 'path' in asset ? asset.path : ''

  useEffect(() => {
    if (!connection) return
    const life = new AbortController()
    // Ends the read with this effect or with the session, whichever goes first.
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
        if (blob.type === UNDRAWABLE_TYPE) {
          setImage({ url: null, hasFailed: false, refused: blob })
          return
        }
        loaded = URL.createObjectURL(blob)
        setImage({ url: loaded, hasFailed: false })
      },
      () => {
        // An abort is no failure: by then the cleanup or the end of the session has stopped the
        // read.
        if (!signal.aborted) setImage({ url: null, hasFailed: true })
      },
    )
    return () => {
      life.abort()
      // The browser holds the blob in memory for as long as its object URL is not revoked.
      if (loaded) URL.revokeObjectURL(loaded)
      setImage(LOADING)
    }
  }, [connection, assetId, path, referrer, companyWide, citationConversationId])

  return image
}
