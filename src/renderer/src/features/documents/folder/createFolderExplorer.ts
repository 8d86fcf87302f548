import { createStore } from 'zustand/vanilla'
import { createKnowledgeClient } from '@renderer/services/loomwell/knowledge/knowledgeClient'
import { readUntilAnswered } from '@renderer/services/loomwell/readUntilAnswered'
import { failureMessage } from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'
import { sortFolderEntries } from './folderEntries'

type Listing =
  | { status: 'loading' }
  | { status: 'ready'; entries: ReturnType<typeof sortFolderEntries> }
  | { status: 'error'; error: string }

interface FolderExplorerState {
  path: string
  /** Every folder that was visited, by its path. */
  listings: Readonly<Record<string, Listing>>
}

/** Walks through the folders below one folder; each is read once. */
export function createFolderExplorer(
  { session, transport, clock }: Pick<Connection, 'session' | 'transport' | 'clock'>,
  rootPath: string,
  companyWide: boolean,
) {
  const { getKnowledgeTree } = createKnowledgeClient(transport)
  const store = createStore<FolderExplorerState>()(() => ({ path: rootPath, listings: {} }))
  let ended = new AbortController()

  const keep = (path: string, listing: Listing) =>
    store.setState(({ listings }) => ({ listings: { ...listings, [path]: listing } }))

  async function read(path: string) {
    const { signal } = ended
    keep(path, { status: 'loading' })
    try {
      const entries = await readUntilAnswered(
        () => getKnowledgeTree(path, { companyWide }),
        AbortSignal.any([signal, session.signal]),
        clock,
      )
      keep(path, { status: 'ready', entries: sortFolderEntries(entries) })
    } catch (failure) {
      if (signal.aborted) return
      const error = failureMessage(failure, 'Unable to load this folder.')
      keep(path, { status: 'error', error })
    }
  }

  function open(path: string) {
    store.setState({ path })
    if (!store.getState().listings[path]) void read(path)
  }

  return {
    store,
    open,
    /** Reads the folder on screen. Returns a function that ends all waits. */
    start() {
      ended = new AbortController()
      store.setState({ listings: {} })
      open(store.getState().path)
      return () => ended.abort()
    },
  }
}
