/*
 * Checks how destination folders are gathered, arranged and filtered, with plain objects for
 * listings and a function in place of the server. The gathering tests compare which paths are
 * asked for and where the search stops; the last one follows a small tree through building and
 * filtering.
 */
import { expect, it } from 'vitest'
import {
  buildDestinationTree,
  cachedDestinations,
  type DestinationNode,
  filterDestinationTree,
  indexDestinations,
} from './destinations'

const spaces = [
  { key: '~', label: 'Personal' },
  { key: 'sales', label: 'Sales' },
]
const folder = (path: string) => ({ path, name: path.split('/').at(-1) ?? '', type: 'directory' })
const loaded = { loading: false, loaded: true, error: false }

/** Names with what they hold. */
const outline = (nodes: readonly DestinationNode[]): unknown[] =>
  nodes.map(({ name, children }) => (children.length ? [name, ...outline(children)] : name))

it('asks only for folders that the tree does not know, and survives those that cannot be read', async () => {
  const listings = new Map([
    ['sales', { ...loaded, entries: [folder('sales/.trash'), folder('sales/Plans')] }],
  ])
  // The space "~" has no listing yet is still a destination, while the trash folder is left out.
  expect(cachedDestinations(spaces, listings).map(({ path }) => path)).toEqual([
    '~',
    'sales',
    'sales/Plans',
  ])
  const asked: string[] = []
  const result = await indexDestinations(
    spaces,
    listings,
    async (path) => {
      asked.push(path)
      if (path === '~') throw new Error('away')
      return path === 'sales/Plans' ? [folder('sales/Plans/Old')] : []
    },
    () => undefined,
  )
  // "sales" is missing because its listing is loaded already. The failure for "~" counts as an
  // empty folder, and the search goes on to the deeper levels.
  expect(asked).toEqual(['~', 'sales/Plans', 'sales/Plans/Old'])
  expect(result.truncated).toBe(false)
  expect(result.entries.at(-1)?.path).toBe('sales/Plans/Old')
})

it('ends with whole levels once there are more folders than anybody looks through', async () => {
  const { entries, truncated } = await indexDestinations(
    spaces,
    new Map(),
    async (path) => Array.from({ length: 300 }, (_, number) => folder(`${path}/${number}`)),
    () => undefined,
  )
  // Two spaces plus 300 folders in each make 602. The limit of 500 is tested between levels only,
  // so the level is kept whole and the search ends with folders still unvisited.
  expect([entries.length, truncated]).toEqual([602, true])
})

it('shows the own Space first, and filters by names and paths', () => {
  const folders = ['~', 'sales', 'sales/Plans', 'sales/Plans/Old', 'sales/Art'].map(folder)
  const nodes = buildDestinationTree(folders, ['~', 'sales'], 'sales')
  // "sales" leads as the own space although it is second in the list, and its children are sorted
  // by name.
  expect(outline(nodes)).toEqual([['sales', 'Art', ['Plans', 'Old']], '~'])
  const filtered = filterDestinationTree(nodes, ' PLAN ', (path) => path !== 'sales/Plans')
  expect(outline(filtered.nodes)).toEqual([['sales', ['Plans', 'Old']]])
  // "Plans" can't be chosen and so is no match; it stays in the outline only because it leads to
  // "Old", which matches through its path.
  expect([...filtered.matchingPaths]).toEqual(['sales/Plans/Old'])
  // A blank query returns the very same array, not a copy.
  expect(filterDestinationTree(nodes, '  ', () => true).nodes).toBe(nodes)
})
