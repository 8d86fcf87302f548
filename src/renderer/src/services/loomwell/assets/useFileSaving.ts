import { useConnection } from '../../session/connection'
import { createAssetClient } from './assetClient'
import { tellNotSaved } from './tellNotSaved'

/** Saves a file that the page holds already. Resolves with false when it isn't on the disk. */
export function useFileSaving(): (file: Blob, name: string) => Promise<boolean> {
  const connection = useConnection()
  return async (file, name) => {
    if (!connection) return false
    const { saveBlobToDisk } = createAssetClient(connection.transport)
    return saveBlobToDisk(file, name).catch((failure) => {
      tellNotSaved(failure)
      return false
    })
  }
}
