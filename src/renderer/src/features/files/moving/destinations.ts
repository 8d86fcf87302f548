import { createPool } from '@shared/async/pool'
import { isFolderType } from '@shared/knowledge/entityKind'
import { isTrashPath } from '@shared/knowledge/pathRoots'
import { isSameOrDescendantPath, parentPathFor } from '@shared/knowledge/treePaths'
import { textFinder } from '@renderer/kit/lib/plainLetters'
import type { KnowledgeTreeEntry } from '@renderer/services/loomwell/knowledge/knowledgeClient'
import type { FolderListings } from '../tree/treeState'

/** A Space, or an area that everybody has. */
export interface DestinationSpace {
  /** The path of the folder that it is. */
  readonly key: string
  readonly label: string
}

export interface DestinationDirectory {
  readonly path: string
  readonly name: string
}

export interface DestinationNode extends DestinationDirectory {
  readonly children: readonly DestinationNode[]
}

type FetchDirectory = (path: string) => Promise<readonly KnowledgeTreeEntry[]>

const MAX_INDEXED_DIRECTORIES = 500
const FETCH_CONCURRENCY = 8

/** The first segment: what is moved never leaves it. */
export const rootKeyOf = (path: string): string => path.split('/')[0] ?? path

export const isInOtherSpace = (path: string, sourcePath: string): boolean =>
  rootKeyOf(path) !== rootKeyOf(sourcePath)

const foldersIn = (entries: readonly KnowledgeTreeEntry[]): DestinationDirectory[] =>
  entries
    .filter(({ type, name }) => isFolderType(type) && name !== '.trash')
    .map(({ path, name }) => ({ path, name }))

function foldersKnownIn(listings: FolderListings, path: string): DestinationDirectory[] | null {
  const listing = listings.get(path)
  const isUsable = listing?.loaded && !listing.loading && !listing.error
  return isUsable ? foldersIn(listing.entries) : null
}

/** Collects folders, each once, until there are more than anybody can look through. */
function createCollection(spaces: readonly DestinationSpace[]) {
  const found = new Map<string, DestinationDirectory>(
    spaces.map(({ key, label }) => [key, { path: key, name: label }]),
  )
  return {
    isFull: () => found.size >= MAX_INDEXED_DIRECTORIES,
    list: () => [...found.values()],
    /** Returns those that are new. */
    add(folders: readonly DestinationDirectory[]): string[] {
      const added = folders.filter(({ path }) => !found.has(path))
      for (const folder of added) found.set(folder.path, folder)
      return added.map(({ path }) => path)
    },
  }
}

/** What the tree beside the dialog knows already. */
export function cachedDestinations(
  spaces: readonly DestinationSpace[],
  listings: FolderListings,
): DestinationDirectory[] {
  const collection = createCollection(spaces)
  const queue = spaces.map(({ key }) => key)
  for (const path of queue) {
    if (collection.isFull()) break
    queue.push(...collection.add(foldersKnownIn(listings, path) ?? []))
  }
  return collection.list()
}

/** Runs over all items, a few at a time. The results stand in the order of the items. */
async function mapInPool<Item, Result>(
  items: readonly Item[],
  run: (item: Item) => Promise<Result>,
): Promise<Result[]> {
  const pool = createPool(FETCH_CONCURRENCY)
  return Promise.all(items.map((item) => pool(() => run(item))))
}

/** Finds every folder, level by level. One that cannot be read counts as having none inside. */
export async function indexDestinations(
  spaces: readonly DestinationSpace[],
  listings: FolderListings,
  fetchDirectory: FetchDirectory,
  onProgress: (found: DestinationDirectory[]) => void,
): Promise<{ entries: DestinationDirectory[]; truncated: boolean }> {
  const collection = createCollection(spaces)
  let level = spaces.map(({ key }) => key)
  while (level.length > 0 && !collection.isFull()) {
    const folders = await mapInPool(
      level,
      async (path) =>
        foldersKnownIn(listings, path) ?? foldersIn(await fetchDirectory(path).catch(() => [])),
    )
    level = collection.add(folders.flat())
    onProgress(collection.list())
  }
  return { entries: collection.list(), truncated: level.length > 0 }
}

/** What cannot take the item is not even shown: itself, what lies in it, and the trash. */
export const isPossibleDestination = (path: string, sourcePath: string): boolean =>
  !isSameOrDescendantPath(path, sourcePath) && !isTrashPath(path)

const byName = (one: DestinationDirectory, other: DestinationDirectory) =>
  one.name.localeCompare(other.name) || one.path.localeCompare(other.path)

/** Puts folders into those that hold them. The item's own Space comes first, then the others in their order. */
export function buildDestinationTree(
  folders: readonly DestinationDirectory[],
  spaceKeys: readonly string[],
  ownKey: string,
): DestinationNode[] {
  const known = new Set(folders.map(({ path }) => path))
  const inside = new Map<string | null, DestinationDirectory[]>()
  for (const folder of folders) {
    const parent = parentPathFor(folder.path)
    const holder = parent !== null && known.has(parent) ? parent : null
    inside.set(holder, [...(inside.get(holder) ?? []), folder])
  }
  const nodeOf = (folder: DestinationDirectory): DestinationNode => ({
    ...folder,
    children: (inside.get(folder.path) ?? []).toSorted(byName).map(nodeOf),
  })
  const order = [ownKey, ...spaceKeys.filter((key) => key !== ownKey)]
  const rank = ({ path }: DestinationDirectory) => {
    const place = order.indexOf(rootKeyOf(path))
    return place < 0 ? order.length : place
  }
  return (inside.get(null) ?? []).toSorted((one, other) => rank(one) - rank(other)).map(nodeOf)
}

export interface FilteredDestinations {
  readonly nodes: readonly DestinationNode[]
  readonly matchingPaths: ReadonlySet<string>
}

/** Keeps what matches, and the folders that lead there. A folder that cannot be chosen is no match. */
export function filterDestinationTree(
  nodes: readonly DestinationNode[],
  query: string,
  canChoose: (path: string) => boolean,
): FilteredDestinations {
  const isWanted = textFinder(query)
  const matchingPaths = new Set<string>()
  const keep = (node: DestinationNode): DestinationNode[] => {
    const isMatch = canChoose(node.path) && [node.name, node.path].some(isWanted)
    if (isMatch) matchingPaths.add(node.path)
    const children = node.children.flatMap(keep)
    return isMatch || children.length > 0 ? [{ ...node, children }] : []
  }
  return query.trim() ? { nodes: nodes.flatMap(keep), matchingPaths } : { nodes, matchingPaths }
}
