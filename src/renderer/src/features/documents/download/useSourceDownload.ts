import { useConnection } from '@renderer/services/session/connection'
import type { ImagePlace } from '../images/documentImages'
import { downloadDocumentFile } from './downloadDocument'

/** Saves a document of which only its text and its place are at hand. */
export function useSourceDownload({ documentPath: path }: ImagePlace): (content: string) => void {
  const connection = useConnection()
  return (content) => {
    if (connection) void downloadDocumentFile(connection.transport, { path, content })
  }
}
