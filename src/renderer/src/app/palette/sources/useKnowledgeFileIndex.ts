import { useEffect, useMemo } from 'react'
import type { Connection } from '@renderer/services/session/connection'
import { usePlatform } from '@renderer/services/session/platform'
import { createKnowledgeFileIndex, type KnowledgeFileIndexController } from './knowledgeFileIndex'

/** Keeps the names of all files, and reads them anew when somebody looks for one after a change. */
export function useKnowledgeFileIndex(
  connection: Connection,
  companyWide: boolean,
  isOpen: boolean,
): KnowledgeFileIndexController {
  const { clock } = usePlatform()
  const index = useMemo(
    () => createKnowledgeFileIndex(connection, companyWide, clock),
    [connection, companyWide, clock],
  )
  useEffect(() => index.follow(), [index])
  useEffect(() => (isOpen ? index.watch() : undefined), [index, isOpen])
  return index
}
