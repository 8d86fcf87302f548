/*
 * Checks which rows of the finished list offer a menu, using one Space with an open trash folder
 * and a document whose images are open. The listings are written by hand, so no deployment is
 * needed.
 */
import { expect, it } from 'vitest'
import { isNodeRow, treeRows } from './treeRows'
import type { FolderListing } from './treeState'

const space = {
  id: 'space',
  name: 'Sales',
  code: 'sales',
  path: 'sales',
  role: 'reader' as const,
  audience: 'members' as const,
  members: [],
}
const holding = (...entries: FolderListing['entries']): FolderListing => ({
  entries,
  loading: false,
  loaded: true,
  error: false,
})
const plan = { name: 'Plan.md', path: 'sales/Plan.md', type: 'document', has_linked_images: true }
const picture = { name: 'a.png', path: 'sales/.Plan.md.assets/a.png', type: 'file_asset' }
const trash = { name: '.trash', path: 'sales/.trash', type: 'directory' }
const old = { name: 'Old.md', path: 'sales/.trash/Old.md', type: 'document' }

/**
 * The filter takes out the divider, leaving five rows of the Space and the two areas below it.
 */
const rowsOf = (accessSource?: string) =>
  treeRows(
    {
      spaces: [{ ...space, accessSource }],
      spacesStatus: 'known',
      expandedPaths: new Set(['sales', 'sales/.trash', 'sales/.Plan.md.assets']),
      listings: new Map([
        ['sales', holding(trash, plan)],
        ['sales/.trash', holding(old)],
        ['sales/.Plan.md.assets', holding(picture)],
      ]),
    },
    null,
  ).filter(isNodeRow)

it('offers a menu for what people may move, and for nothing else', () => {
  const menus = rowsOf().map(({ label, depth, hasMenu }) => [depth, label, hasMenu])
  // The trash offers no menu but does not pass that on, so "Old.md" has one. "Plan.md" is the
  // reverse: its own menu stays, its image gets none.
  expect(menus).toEqual([
    [0, 'Sales', true],
    [1, 'Trash', false],
    [2, 'Old.md', true],
    [1, 'Plan.md', true],
    [2, 'a.png', false],
    [0, 'Personal', true],
    [0, 'Skills', true],
  ])
  // Company-wide access is handed down from the Space to its five rows; the two areas start
  // afresh.
  const isOffered = rowsOf('company_wide').map(({ hasMenu }) => hasMenu)
  expect(isOffered).toEqual([false, false, false, false, false, true, true])
})
