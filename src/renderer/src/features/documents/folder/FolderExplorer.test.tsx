/*
 * Checks the folder explorer from the breadcrumb's path arithmetic up to the rendered component.
 * The component runs on a test connection whose `webCommands` each test supplies, so a test
 * decides what every read returns or throws, and the returned clock lets it pass through waits at
 * once.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { createTestClock } from '@shared/testing/testClock'
import { LoomwellHttpError, type WebCommands } from '@renderer/services/loomwell/transport'
import { ConnectionContext } from '@renderer/services/session/connection'
import { testConnection } from '@renderer/services/session/testing/signIn'
import { FolderExplorer, type FolderExplorerProps } from './FolderExplorer'
import { folderBreadcrumb } from './folderEntries'

/**
 * Returns the clock that the connection uses; only tests with retries need to advance it.
 */
function open(webCommands: WebCommands, props: Partial<FolderExplorerProps> = {}) {
  const clock = createTestClock()
  const session = {
    instanceId: 'one',
    apiBase: 'https://loomwell.example/v1',
    userId: 'maria',
    accessToken: () => 'token',
    signal: new AbortController().signal,
  }
  render(
    <ConnectionContext value={testConnection(session, { webCommands, clock })}>
      <FolderExplorer rootPath="team" {...props} />
    </ConnectionContext>,
  )
  return clock
}

const entry = (path: string, type: string, content_type?: string) => ({
  path,
  type,
  name: path.split('/').at(-1),
  content_type,
})
const rows = () => screen.queryAllByRole('listitem').map(({ textContent }) => textContent)

// Empty segments are dropped, so "a//b" counts as two levels and "a/b/c/d" adds only "c" and "d".
// The root's label is the title of its last folder.
it.each([
  ['team/', 'team/', ['team']],
  ['a//b', 'a/b/c/d', ['b', 'c', 'd']],
  ['~', '~/raw', ['~', 'raw']],
])('leads from "%s" to "%s"', (root, current, labels) => {
  const crumbs = folderBreadcrumb(root, current)
  expect(crumbs.map(({ label }) => label)).toEqual(labels)
  // The first crumb keeps the root path exactly as given, even with its trailing slash.
  expect(crumbs[0]?.path).toBe(root)
})

it('walks through folders, reads each once, and opens what they hold', async () => {
  // The document comes before the folder here, so that the order checked below can only come from
  // sorting.
  const listings: Record<string, object[]> = {
    team: [entry('team/b.md', 'document'), entry('team/Plans', 'folder')],
    'team/Plans': [entry('team/Plans/A.PDF', 'file_asset')],
  }
  const read = vi.fn<WebCommands>(async (_, _command, args) => ({
    entries: listings[String(args['path'])],
  }))
  const onOpenDocument = vi.fn<(path: string) => void>()
  const onOpenAsset = vi.fn<(path: string) => void>()
  open(read, { onOpenDocument, onOpenAsset })
  fireEvent.click(await screen.findByRole('button', { name: 'Plans' }))
  fireEvent.click(await screen.findByRole('button', { name: 'A.PDF' }))
  expect(onOpenAsset.mock.calls[0]?.[0]).toBe('team/Plans/A.PDF')
  // Both folders have been read by now. Going back to "team" must show the kept listing and leave
  // this number as it is.
  const reads = read.mock.calls.length
  fireEvent.click(screen.getByRole('button', { name: 'team' }))
  expect(rows()).toEqual(['Plans', 'b.md'])
  fireEvent.click(screen.getByRole('button', { name: 'b.md' }))
  expect(onOpenDocument.mock.calls[0]?.[0]).toBe('team/b.md')
  expect(read).toHaveBeenCalledTimes(reads)
})

it('waits for a deployment that is away, and says what it refuses', async () => {
  // Each read takes one failure away; from the third read on, the deployment answers.
  const failures = [new Error('Failed to fetch'), new Error('Failed to fetch')]
  const clock = open(async (_, _command, args) => {
    const failure = failures.shift()
    if (failure) throw failure
    if (args['path'] === 'team') return { entries: [entry('team/Secret', 'directory')] }
    throw new LoomwellHttpError('No access', 'forbidden', 403)
  })
  // Checked before anything is awaited: the notice is there from the first render.
  expect(screen.getByRole('status').textContent).toBe('Loading folder...')
  expect((await screen.findByRole('alert')).textContent).toBe('Server could not be reached')
  // Lets the waits between attempts pass, so that the read is repeated without anybody pressing a
  // button.
  await clock.advance(10_000)
  fireEvent.click(await screen.findByRole('button', { name: 'Secret' }))
  expect((await screen.findByRole('alert')).textContent).toBe('No access')
  // A refused folder has no entries at all, which must not look like an empty list.
  expect(screen.queryByText('This folder is empty.')).toBeNull()
})
