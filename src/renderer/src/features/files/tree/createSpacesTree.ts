import { createStore } from 'zustand/vanilla'
import { latest } from '@shared/async/latest'
import { isSameOrDescendantPath, parentPathFor } from '@shared/knowledge/treePaths'
import type { Session } from '@shared/session'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { localValues } from '@renderer/kit/lib/storedValues'
import { createKnowledgeClient } from '@renderer/services/loomwell/knowledge/knowledgeClient'
import { onNodeChange } from '@renderer/services/loomwell/knowledge/nodeChanges'
import {
  createSpacesClient,
  type KnowledgeFolder,
} from '@renderer/services/loomwell/knowledge/spaces'
import type { Connection } from '@renderer/services/session/connection'
import { onePerConnection } from '@renderer/services/session/onePerConnection'
import { sessionScopeKey } from '@renderer/services/session/scopeKeys'
import { foldersAffectedBy } from './affectedFolders'
import { createFolderListings } from './createFolderListings'
import { createSpacesList } from './createSpacesList'
import type { SpacesTreeState } from './treeState'

/** Spaces and folders as one person sees them on one deployment. */
export interface SpacesTree {
  readonly store: ReadableStore<SpacesTreeState>
  /** Keeps the tree as the deployment has it. Returns a function that ends it. */
  start(): () => void
  setCompanyWide(isCompanyWide: boolean): void
  toggle(path: string): void
  /** Opens a folder that may be open already. */
  open(path: string): void
  /** Reads a folder again, if the tree shows it. */
  reload(path: string | null): void
  reloadSpaces(): void
  /** Does not wait for the next attempt to read what is open. */
  retry(): void
  /** Shows a Space that was made or changed here. */
  showSpace(space: KnowledgeFolder): void
  /** Leaves out a Space that was deleted here. */
  hideSpace(space: KnowledgeFolder): void
  /** Forgets what no longer is at a path. */
  forget(path: string): void
  /** The folders that show a change at this path. */
  foldersShowing(path: string): string[]
  /** Fires when the person's rights may have changed: what was begun before must not touch the tree. */
  access(): AbortSignal
}

export function createSpacesTree(connection: Connection): SpacesTree {
  const { session, transport, events, clock } = connection
  const store = createStore<SpacesTreeState>(() => ({
    spaces: [],
    spacesStatus: 'loading',
    expandedPaths: readExpandedPaths(session),
    listings: new Map(),
  }))
  const scopes = latest()
  let scope = { companyWide: false, signal: scopes(session.signal) }
  const ports = { clock, store, scope: () => scope }
  const listings = createFolderListings({ ...ports, client: createKnowledgeClient(transport) })
  const spaces = createSpacesList({ ...ports, client: createSpacesClient(transport) })
  const accessChanges = events.accessChanges.countFor(session)
  let knownAccess = accessChanges.getState()
  let lastEventId = 0
  let isFollowing = false

  const isKnown = (path: string) => store.getState().listings.has(path)

  function setExpanded(expandedPaths: ReadonlySet<string>) {
    store.setState({ expandedPaths })
    persistExpandedPaths(session, expandedPaths)
  }

  function readAll() {
    spaces.load()
    for (const path of store.getState().expandedPaths) void listings.load(path, true)
  }

  /** Everything is read anew on other rights; what the old ones showed is gone at once. */
  function beginScope(companyWide: boolean) {
    scope = { companyWide, signal: scopes(session.signal) }
    listings.clear()
    spaces.clear()
    if (isFollowing) readAll()
  }

  function checkAccess() {
    const count = accessChanges.getState()
    if (count <= knownAccess) return
    knownAccess = count
    beginScope(scope.companyWide)
  }

  function reload(path: string | null) {
    if (path !== null && isKnown(path)) listings.refresh(path)
  }

  function noticeChange({ path }: { path: string }) {
    reload(parentPathFor(path))
    reload(path)
  }

  function forget(path: string) {
    listings.forget(path)
    const { expandedPaths } = store.getState()
    const kept = [...expandedPaths].filter((key) => !isSameOrDescendantPath(key, path))
    if (kept.length < expandedPaths.size) setExpanded(new Set(kept))
  }

  return {
    store,
    access: () => scope.signal,
    retry: readAll,

    start() {
      checkAccess()
      isFollowing = true
      readAll()
      const ends = [
        accessChanges.subscribe(checkAccess),
        events.onKnowledgeEvent((event) => {
          if (event.event_id <= lastEventId) return
          lastEventId = event.event_id
          if (event.event_type === 'folder') spaces.load()
          else foldersAffectedBy(store.getState().listings, event).forEach(listings.refresh)
        }),
        events.onKnowledgeGap(() => {
          lastEventId = 0
          readAll()
        }),
        onNodeChange(noticeChange),
      ]
      return () => {
        isFollowing = false
        ends.forEach((end) => end())
      }
    },

    setCompanyWide(companyWide) {
      if (companyWide !== scope.companyWide) beginScope(companyWide)
    },

    toggle(path) {
      const expanded = new Set(store.getState().expandedPaths)
      if (expanded.delete(path)) listings.rest(path)
      else {
        expanded.add(path)
        void listings.load(path, true)
      }
      setExpanded(expanded)
    },

    open(path) {
      const { expandedPaths } = store.getState()
      if (!expandedPaths.has(path)) setExpanded(new Set(expandedPaths).add(path))
      void listings.load(path)
    },

    reload,
    reloadSpaces: () => spaces.load(),
    showSpace: spaces.show,

    hideSpace(space) {
      spaces.hide(space.id)
      forget(space.code)
    },
    forget,

    foldersShowing: (path) => foldersAffectedBy(store.getState().listings, { path }),
  }
}

/** The same tree for as long as the session lasts, so that whoever comes back to it finds it as it was. */
export const spacesTreeOf = onePerConnection(createSpacesTree)

const FILE_TREE_EXPANDED_PATHS_KEY = 'loomwell.fileTree.expandedPaths.v1'
/** Whose folders they are: nobody else's deployment is asked for them. */
const OWNER_KEY = 'loomwell.fileTree.expandedPathsOwner.v1'

/** The folders that a person left open. */
function readExpandedPaths(session: Session): ReadonlySet<string> {
  const owner = localValues.readText(OWNER_KEY)
  const stored = localValues.readJson(FILE_TREE_EXPANDED_PATHS_KEY)
  if (!Array.isArray(stored) || (owner !== null && owner !== sessionScopeKey(session))) {
    return new Set()
  }
  return new Set(stored.filter((path) => typeof path === 'string'))
}

function persistExpandedPaths(session: Session, paths: ReadonlySet<string>) {
  localValues.writeJson(FILE_TREE_EXPANDED_PATHS_KEY, [...paths])
  localValues.writeText(OWNER_KEY, sessionScopeKey(session))
}
