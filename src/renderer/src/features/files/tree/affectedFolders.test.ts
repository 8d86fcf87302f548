/*
 * Checks which known folders count as affected by a change, given the folders the tree has
 * listings for and the path of the event.
 */
import { expect, it } from 'vitest'
import { foldersAffectedBy } from './affectedFolders'

const listing = { entries: [], loading: false, loaded: true, error: false }
const known = (...folders: string[]) => new Map(folders.map((folder) => [folder, listing]))

// In the deepest-folder case the parent "sales/Plans/x/y" is unknown, so the longest known folder
// above it wins: "sales/Plans" over "sales".
it.each([
  [
    'the folder that holds it',
    ['sales', 'sales/Plans'],
    { path: 'sales/Plans/a.md' },
    ['sales/Plans'],
  ],
  [
    'a folder and its parent',
    ['sales', 'sales/Plans'],
    { path: 'sales/Plans' },
    ['sales', 'sales/Plans'],
  ],
  [
    'the deepest known folder above',
    ['sales', 'sales/Plans'],
    { path: 'sales/Plans/x/y/a.md' },
    ['sales/Plans'],
  ],
  [
    'the parent that is named',
    ['sales'],
    { path: 'elsewhere/a.md', parent_path: 'sales' },
    ['sales'],
  ],
  ['paths as the deployment stores them', ['sales'], { path: 'folders/sales/a.md' }, ['sales']],
  ['nothing for another Space', ['sales'], { path: 'brand/a.md' }, []],
  ['a Space only for itself', ['sales', 'brand'], { path: 'sales' }, ['sales']],
])('finds %s', (_, folders, change, affected) => {
  expect(foldersAffectedBy(known(...folders), change)).toEqual(affected)
})

it('counts a folder whose first answer is still to come, and none that was never asked for', () => {
  // Neither folder is loaded, but only "sales" is loading. "sales/Plans" is dropped although it
  // holds the file directly, and the search goes up to "sales".
  const listings = new Map([
    ['sales', { ...listing, loaded: false, loading: true }],
    ['sales/Plans', { ...listing, loaded: false }],
  ])
  expect(foldersAffectedBy(listings, { path: 'sales/Plans/a.md' })).toEqual(['sales'])
})
