/*
 * Feeds short lists of changes to `combineMoveChains` and `groupFileChanges` and compares the
 * outcome as compact strings. The order within a list is the order of events, so the same changes
 * in another order can fold differently. The small builders fill in what a case needs, and paths
 * double as filenames.
 */
import { expect, it } from 'vitest'
import type { FileChange } from '../../activities/fileChange'
import { combineMoveChains, groupFileChanges } from './groupFileChanges'

const change = (action: string, path: string, more: Partial<FileChange> = {}): FileChange => ({
  action,
  path,
  filename: path,
  ...more,
})
const move = (sourcePath: string, destinationPath: string) =>
  change('moved', destinationPath, { sourcePath, destinationPath })
/**
 * The default node makes saves count as one document wherever they lie, because the group key
 * comes from the node and not from the path. Another `node_id` stands for a new document.
 */
const save = (action: string, path: string, after: string, node_id = 'n') =>
  change(action, path, {
    comparisonRef: { node_id, before_revision: null, after_revision: after },
  })
/**
 * An entry reads as action, path, count and then the saved revisions: "created a 2 1 2" is two
 * changes with revisions 1 and 2.
 */
const told = (changes: FileChange[]) =>
  groupFileChanges(changes).map(({ action, path, count, savedEdits }) =>
    [action, path, count, ...savedEdits.map((edit) => edit.after_revision)].join(' '),
  )

// A chain keeps the position of its first move, so "a-c" comes before the edit made in between.
// Once a deletion or another file takes the place, the old chain ends: after a-b and x-b, the move
// b-c extends x.
it.each<[what: string, changes: FileChange[], moves: string[]]>([
  ['a chain', [move('a', 'b'), change('edited', 'b'), move('b', 'c')], ['a-c', 'edited b']],
  ['a way back', [move('a', 'b'), move('b', 'a')], ['a-a']],
  [
    'another file at the same place',
    [move('a', 'b'), change('deleted', 'b'), move('b', 'c')],
    ['a-b', 'deleted b', 'b-c'],
  ],
  ['two files in turn', [move('a', 'b'), move('x', 'b'), move('b', 'c')], ['a-b', 'x-c']],
  ['a move from nowhere', [change('moved', 'b'), move('b', 'c')], ['moved b', 'b-c']],
])('follows %s', (_, changes, moves) => {
  expect(
    combineMoveChains(changes).map(({ action, path, sourcePath, destinationPath }) =>
      sourcePath ? `${sourcePath}-${destinationPath}` : `${action} ${path}`,
    ),
  ).toEqual(moves)
})

// A repeated revision is not counted again. After a deletion, a created file drops the earlier
// revisions, while a restored one keeps them. Moves of a file that is deleted later are left out,
// hence 3 and not 4 in "deleted b 3 1". The path "ab" does not follow the folder "a", since a
// slash has to come after the folder's name.
it.each<[what: string, changes: FileChange[], entries: string[]]>([
  [
    'saved edits of one document, each once',
    [save('created', 'a', '1'), save('edited', 'a', '2'), save('edited', 'a', '2')],
    ['created a 2 1 2'],
  ],
  ['an edit and a deletion', [change('edited', 'a'), change('deleted', 'a')], ['deleted a 2']],
  [
    'a saved edit and a deletion',
    [save('edited', 'a', '1'), change('deleted', 'a')],
    ['deleted a 2 1'],
  ],
  [
    'a file that was deleted and written anew',
    [save('edited', 'a', '1'), change('deleted', 'a'), save('created', 'a', '2', 'm')],
    ['created a 3 2'],
  ],
  [
    'a file that was deleted and restored',
    [save('edited', 'a', '1'), change('deleted', 'a'), change('restored', 'a')],
    ['restored a 3 1'],
  ],
  [
    'a file that was deleted twice',
    [change('deleted', 'a'), change('created', 'a'), change('deleted', 'a')],
    ['deleted a 3'],
  ],
  [
    'a file whose folder moved afterwards, which is opened where it is now',
    [save('created', 'a/b', '1'), move('a', 'c'), change('edited', 'ab')],
    ['created c/b 1 1', 'moved c 1', 'edited ab 1'],
  ],
  [
    'a file that was moved before it was deleted',
    [
      save('created', 'a', '1'),
      move('a', 'b'),
      change('edited', 'b'),
      change('deleted', 'b'),
      change('created', 'a'),
    ],
    ['deleted b 3 1', 'created a 1'],
  ],
  [
    'a file that came where another one had been deleted',
    [save('created', 'a', '1'), change('deleted', 'b'), move('a', 'b')],
    ['created b 1 1', 'moved b 2'],
  ],
  [
    'different files',
    [change('edited', 'b'), change('deleted', 'a')],
    ['edited b 1', 'deleted a 1'],
  ],
])('folds %s', (_, changes, entries) => {
  expect(told(changes)).toEqual(entries)
})

// The file created in between replaces the deleted entry and its trash id with it, so the second
// deletion can fill in "2".
it('reverts the last deletion of a file', () => {
  const deleted = (trashEntryId: string) => change('deleted', 'a', { trashEntryId })
  const [again] = groupFileChanges([deleted('1'), change('created', 'a'), deleted('2')])
  expect(again?.trashEntryId).toBe('2')
  const [back] = groupFileChanges([deleted('1'), change('created', 'a')])
  expect(back?.trashEntryId).toBeUndefined()
})
