/*
 * Tests the card of file changes as a person meets it: its heading and folding, the way a deleted
 * file is restored, and where a moved file opens. Small helpers build the changes, with the path
 * doubling as the filename.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import type { FileChange } from '../../activities/fileChange'
import { RestoreUnavailableError } from '../../restoreUnavailableError'
import { FileChangeDetails } from './FileChangeDetails'

const change = (action: string, path: string, more = {}): FileChange => ({
  action,
  path,
  filename: path,
  ...more,
})
const created = (count: number) =>
  Array.from({ length: count }, (_, index) => change('created', `${index}.md`))

it.each<[heading: string, changes: FileChange[]]>([
  ['Created 4 files', created(4)],
  ['Deleted 1 file', [change('deleted', 'a.md')]],
  ['Changes made', [change('deleted', 'a.md'), ...created(1)]],
])('sums up as "%s"', (heading, changes) => {
  render(<FileChangeDetails changes={changes} />)
  expect(screen.getByRole('region').getAttribute('aria-labelledby')).toBe(
    screen.getByRole('heading', { name: heading }).id,
  )
  // Three entries show at first, so only the case with four files has one to unfold.
  expect(screen.queryByText('Show 1 more file') !== null).toBe(changes.length > 3)
})

it('offers to restore a deleted file until that has worked or cannot work', async () => {
  // One outcome for each click: a failure that allows another try, a success, and a restore that
  // can't work.
  const answers = [new Error('offline'), null, new RestoreUnavailableError()]
  const onRestore = vi.fn(async () => {
    const failure = answers.shift()
    if (failure) throw failure
  })
  const changes = [
    change('deleted', 'a.md', { trashEntryId: '1' }),
    change('deleted', 'b.md', { trashEntryId: '2' }),
    change('deleted', 'c.md'),
  ]
  render(<FileChangeDetails changes={changes} onRestore={onRestore} />)
  // Takes the first Revert still shown, so two clicks go to a.md and the third to b.md.
  const revert = () =>
    act(async () => fireEvent.click(screen.getAllByText('Revert')[0] ?? document))
  // Reads the last part of an entry: its button or status, or else the path, as for c.md, which
  // has no trash entry.
  const ends = () =>
    screen.getAllByRole('listitem').map((entry) => entry.lastChild?.lastChild?.textContent)
  await revert()
  expect(ends()).toEqual(['Revert', 'Revert', 'c.md'])
  await revert()
  await revert()
  expect(ends()).toEqual(['Restored', 'Unavailable', 'c.md'])
})

it('opens a moved file where it is now', () => {
  const onOpen = vi.fn()
  const moved = change('moved', 'a.md', { sourcePath: 'a.md', destinationPath: '~/b.md' })
  render(<FileChangeDetails changes={[moved]} onOpen={onOpen} />)
  fireEvent.click(screen.getByTitle('a.md → Personal/b.md'))
  expect(onOpen.mock.calls[0]?.[0]).toMatchObject({ path: '~/b.md' })
})
