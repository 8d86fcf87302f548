/*
 * Checks how a stored entry leads to a Space and when a label needs the root.
 */
import { expect, it } from 'vitest'
import { findSpace, spaceLabel } from './stepSpaces'

/**
 * `findSpace` ignores case in names, so three of these collide there. `spaceLabel` compares
 * exactly, so 'archive' shares its name with nobody.
 */
const spaces = [
  { id: '1', name: 'Sales', root: 'sales' },
  { id: '2', name: 'Archive', root: 'archive' },
  { id: '3', name: 'archive', root: 'old' },
  { id: '4', name: 'Archive', root: 'older' },
]

it.each([
  ['sales', false, '1'],
  ['SALES', false, '1'],
  ['1', true, '1'],
  ['sales', true, undefined],
  // The root says which one is meant, a name that two have does not.
  ['archive', false, '2'],
  ['Archive', false, undefined],
])('finds the Space that a step calls %s', (entry, areIds, id) => {
  expect(findSpace(entry, areIds, spaces)?.id).toBe(id)
})

it('tells Spaces with the same name apart', () => {
  expect(spaces.map((space) => spaceLabel(space, spaces))).toEqual([
    'Sales',
    'Archive (archive)',
    'archive',
    'Archive (older)',
  ])
})
