/*
 * Keeps the current path and a listing for each visited folder in one store. `start` opens the
 * current folder, `open` moves the path and reads only what has no listing yet, and each read
 * feeds its changing state into the store until the function from `start` ends it.
 */
import { createStore } from 'zustand/vanilla'
import {
  createKnowledgeClient,
  type KnowledgeTreeEntry,
} from '@renderer/services/loomwell/knowledge/knowledgeClient'
import type { Connection } from '@renderer/services/session/connection'
import { createResource, type ResourceState } from '@renderer/services/reading/useResource'
import { sortFolderEntries } from './folderEntries'

interface FolderExplorerState {
  path: string
  /** Every folder that was visited, by its path. */
  listings: Readonly<Record<string, ResourceState<KnowledgeTreeEntry[]>>>
}

/** Walks through the folders below one folder; each is read once. */
export function createFolderExplorer(
  connection: Pick<Connection, 'session' | 'transport' | 'clock'>,
  rootPath: string,
  companyWide: boolean,
) {
  const { getKnowledgeTree } = createKnowledgeClient(connection.transport)
  const store = createStore<FolderExplorerState>()(() => ({ path: rootPath, listings: {} }))
  let ends: (() => void)[] = []

  function read(path: string) {
    const folder = createResource(connection, {
      load: async () => sortFolderEntries(await getKnowledgeTree(path, { companyWide })),
      isFixed: true,
    })
    const show = (listing: ResourceState<KnowledgeTreeEntry[]>) =>
      store.setState(({ listings }) => ({ listings: { ...listings, [path]: listing } }))
    // Subscribing reports later changes only, so the state of the moment is shown first. That also
    // marks the folder as visited.
    show(folder.store.getState())
    folder.store.subscribe(show)
    ends.push(folder.start())
  }

  function open(path: string) {
    store.setState({ path })
    // A failed or loading folder has a listing too, so opening it again starts no second read.
    if (!store.getState().listings[path]) read(path)
  }

  return {
    store,
    open,
    /** Reads the folder on screen. Returns a function that ends all waits. */
    start() {
      // Listings from an earlier start no longer get updates once their reads have ended. Emptying
      // them makes `open` read again, in the folder where the person was.
      store.setState({ listings: {} })
      open(store.getState().path)
      return () => {
        ends.forEach((end) => end())
        ends = []
      }
    },
  }
}
