import { useConnection } from '../../session/connection'
import { createAssetClient } from './assetClient'
import { tellNotSaved } from './tellNotSaved'

/** Saves a file that the page holds already. */
export function useFileSaving(): (file: Blob, name: string) => void {
  const connection = useConnection()
  return (file, name) => {
    if (!connection) return
    createAssetClient(connection.transport).saveBlobToDisk(file, name).catch(tellNotSaved)
  }
}
