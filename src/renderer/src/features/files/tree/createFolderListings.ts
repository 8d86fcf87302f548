import { isFolderType } from '@shared/knowledge/entityKind'
import { isSameOrDescendantPath, parentPathFor } from '@shared/knowledge/treePaths'
import type { Clock } from '@shared/time/clock'
import type { StoreApi } from 'zustand/vanilla'
import type {
  KnowledgeClient,
  KnowledgeTreeEntry,
} from '@renderer/services/loomwell/knowledge/knowledgeClient'
import { readUntilAnswered } from '@renderer/services/reading/readUntilAnswered'
import type { FolderListing, SpacesTreeState } from './treeState'

/** On which rights the tree is read. It ends when they may have changed. */
export interface TreeScope {
  readonly companyWide: boolean
  readonly signal: AbortSignal
}

interface ListingPorts {
  client: Pick<KnowledgeClient, 'getKnowledgeTree'>
  clock: Clock
  store: StoreApi<SpacesTreeState>
  scope(): TreeScope
}

const UNKNOWN: FolderListing = { entries: [], loading: false, loaded: false, error: false }

/** Folders first, then notes, then everything else; within a group as the deployment orders them. */
function groupOf({ type, name }: KnowledgeTreeEntry): number {
  if (isFolderType(type)) return 0
  return type === 'document' && name.toLowerCase().endsWith('.md') ? 1 : 2
}

/** Reads folders one level at a time, and only those that somebody opened. */
export function createFolderListings({ client, clock, store, scope }: ListingPorts) {
  const requests = new Map<string, AbortController>()
  /** Changed while they were being read: their answer may be from before. */
  const outdated = new Set<string>()

  const listingOf = (path: string) => store.getState().listings.get(path) ?? UNKNOWN
  const setListing = (path: string, change: Partial<FolderListing>) =>
    store.setState(({ listings }) => ({
      listings: new Map(listings).set(path, { ...UNKNOWN, ...listings.get(path), ...change }),
    }))

  /** Without force, a folder that is known or on its way is left alone. */
  async function load(path: string, force = false) {
    const before = listingOf(path)
    if (!force && (requests.has(path) || before.loaded)) return
    requests.get(path)?.abort()
    outdated.delete(path)
    const request = new AbortController()
    requests.set(path, request)
    const { companyWide, signal: scopeSignal } = scope()
    const signal = AbortSignal.any([request.signal, scopeSignal])
    setListing(path, { loading: true, loaded: before.loaded && !before.error, error: false })

    const read = () =>
      client.getKnowledgeTree(path, { companyWide }).catch((failure: unknown) => {
        // Whoever knows what a folder holds goes on showing it while the deployment is away.
        const isKnown = listingOf(path).entries.length > 0
        if (!signal.aborted) setListing(path, { loading: false, loaded: true, error: !isKnown })
        throw failure
      })
    try {
      const entries = await readUntilAnswered(read, signal, clock)
      const sorted = entries.toSorted((one, other) => groupOf(one) - groupOf(other))
      setListing(path, { entries: sorted, loading: false, loaded: true, error: false })
    } catch {
      if (!signal.aborted) {
        setListing(path, { entries: [], loading: false, loaded: true, error: true })
      }
    }
    if (requests.get(path) !== request) return
    requests.delete(path)
    if (outdated.delete(path) && !signal.aborted) void load(path, true)
  }

  return {
    load,

    /** Reads a changed folder again, once for all changes that come while it is being read. */
    refresh(path: string) {
      if (requests.has(path)) outdated.add(path)
      else void load(path, true)
    },

    /** Ends the wait for a folder that cannot be read, as nobody looks at it any more. */
    rest(path: string) {
      if (!listingOf(path).error) return
      requests.get(path)?.abort()
      requests.delete(path)
    },

    /** Forgets what was moved away from a path, with everything beneath it. */
    forget(path: string) {
      const isGone = (key: string) => isSameOrDescendantPath(key, path)
      for (const [key, request] of requests) {
        if (!isGone(key)) continue
        request.abort()
        requests.delete(key)
      }
      const { listings } = store.getState()
      const kept = new Map(Array.from(listings).filter(([key]) => !isGone(key)))
      const parent = parentPathFor(path) ?? ''
      const above = kept.get(parent)
      const left = above?.entries.filter((entry) => entry.path !== path)
      if (above && left && left.length < above.entries.length) {
        kept.set(parent, { ...above, entries: left })
      } else if (kept.size === listings.size) return
      store.setState({ listings: kept })
    },

    clear() {
      for (const request of requests.values()) request.abort()
      requests.clear()
      outdated.clear()
      store.setState({ listings: new Map() })
    },
  }
}
