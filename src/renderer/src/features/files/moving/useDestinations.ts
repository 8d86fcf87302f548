/*
 * Builds a list of folders in stages: first what the tree has already listed, then what
 * indexDestinations finds by asking the deployment, merged in as it arrives, until the final
 * result replaces the whole. One abort controller per run of the effect covers the requests, the
 * merging and the last update, so nothing touches the list after unmounting.
 */
import { useEffect, useState } from 'react'
import { createKnowledgeClient } from '@renderer/services/loomwell/knowledge/knowledgeClient'
import { readUntilAnswered } from '@renderer/services/reading/readUntilAnswered'
import { LoomwellHttpError } from '@renderer/services/loomwell/transport'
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
  { transport, clock }: Connection,
  spaces: readonly DestinationSpace[],
  listings: FolderListings,
): Destinations {
  // Keeps the spaces and listings of the first render. New objects on later renders would
  // otherwise rerun the effect and start the indexing over.
  const [known] = useState(() => ({ spaces, listings }))
  const [destinations, setDestinations] = useState<Destinations>(() => ({
    entries: cachedDestinations(known.spaces, known.listings),
    isIndexing: true,
    truncated: false,
  }))

  useEffect(() => {
    const life = new AbortController()
    const { signal } = life
    const { getKnowledgeTree } = createKnowledgeClient(transport)
    // Found folders go first and replace entries with the same path: with /a and /b known, finding
    // /b and /c gives /b, /c, /a.
    const addFound = (found: readonly DestinationDirectory[]) => {
      if (signal.aborted) return
      const paths = new Set(found.map(({ path }) => path))
      setDestinations((current) => ({
        ...current,
        entries: [...found, ...current.entries.filter(({ path }) => !paths.has(path))],
      }))
    }
    const read = (path: string) =>
      getKnowledgeTree(path).catch((failure: unknown) => {
        // One folder that the deployment cannot read keeps nobody from the others.
        if (failure instanceof LoomwellHttpError && failure.httpStatus >= 400) return []
        // A failure without an HTTP error status is left for readUntilAnswered to judge, not taken
        // for an empty folder.
        throw failure
      })
    // After an abort, folders still to be read count as empty, and no request starts for them.
    const fetchDirectory = async (path: string) =>
      signal.aborted ? [] : readUntilAnswered(() => read(path), signal, clock)
    void indexDestinations(known.spaces, known.listings, fetchDirectory, addFound).then(
      (result) => !signal.aborted && setDestinations({ ...result, isIndexing: false }),
    )
    return () => life.abort()
  }, [transport, clock, known])

  return destinations
}
