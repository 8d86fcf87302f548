import { toast } from '@renderer/kit/toasts/toastStore'
import { useConnection } from '../../session/connection'
import { createAssetClient } from './assetClient'

/** Saves a file that the page holds already. */
export function useFileSaving(): (file: Blob, name: string) => void {
  const connection = useConnection()
  return (file, name) => {
    if (!connection) return
    createAssetClient(connection.transport)
      .saveBlobToDisk(file, name)
      .catch((failure: unknown) => {
        console.error('Failed to save a file', failure)
        toast.error('Couldn’t save the file. Please try again.')
      })
  }
}
