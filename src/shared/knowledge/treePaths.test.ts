import { expect, it } from 'vitest'
import {
  companionAssetsPath,
  isNestedTrashPath,
  movedPath,
  normalizeTreePath,
  parentPathFor,
} from './treePaths'

it.each([
  ['a/b/Plan.md', 'a/b', 'a/b/.Plan.md.assets'],
  ['Plan.md', null, '.Plan.md.assets'],
])('knows what lies around %s', (path, parent, images) => {
  expect(parentPathFor(path)).toBe(parent)
  expect(companionAssetsPath(path)).toBe(images)
})

it('reads paths with slashes around them', () => {
  expect(normalizeTreePath(' //sales/Plans/ ')).toBe('sales/Plans')
  expect(parentPathFor('/sales/')).toBeNull()
})

it('follows what was moved, and nothing that only begins with the same name', () => {
  expect(movedPath('a/Old/x.md', 'a/Old', 'a/New/Old')).toBe('a/New/Old/x.md')
  expect(movedPath('a/Older/x.md', 'a/Old', 'a/New/Old')).toBeNull()
})

it.each([
  ['sales/.trash', false],
  ['sales/.trash/Old', true],
  ['sales/trash/Old', false],
])('tells whether %s lies in the trash', (path, isNested) =>
  expect(isNestedTrashPath(path)).toBe(isNested),
)
