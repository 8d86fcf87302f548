import { useEffect, useState } from 'react'
import { createKnowledgeClient } from '@renderer/services/loomwell/knowledge/knowledgeClient'
import type { Connection } from '@renderer/services/session/connection'
import type { FolderListings } from '../tree/treeState'
import {
  cachedDestinations,
  type DestinationDirectory,
  type DestinationSpace,
  indexDestinations,
} from './destinations'

export interface Destinations {
  readonly entries: readonly DestinationDirectory[]
  readonly isIndexing: boolean
  /** There are more folders than the list holds. */
  readonly truncated: boolean
}

/** The folders that a person can reach: at once those that the tree knows, then all. */
export function useDestinations(
  { transport }: Connection,
  spaces: readonly DestinationSpace[],
  listings: FolderListings,
): Destinations {
  const [known] = useState(() => ({ spaces, listings }))
  const [destinations, setDestinations] = useState<Destinations>(() => ({
    entries: cachedDestinations(known.spaces, known.listings),
    isIndexing: true,
    truncated: false,
  }))

  useEffect(() => {
    let isOpen = true
    const { getKnowledgeTree } = createKnowledgeClient(transport)
    const addFound = (found: readonly DestinationDirectory[]) => {
      if (!isOpen) return
      const paths = new Set(found.map(({ path }) => path))
      setDestinations((current) => ({
        ...current,
        entries: [...found, ...current.entries.filter(({ path }) => !paths.has(path))],
      }))
    }
    const fetchDirectory = (path: string) => (isOpen ? getKnowledgeTree(path) : Promise.resolve([]))
    void indexDestinations(known.spaces, known.listings, fetchDirectory, addFound).then(
      (result) => isOpen && setDestinations({ ...result, isIndexing: false }),
    )
    return () => {
      isOpen = false
    }
  }, [transport, known])

  return destinations
}
