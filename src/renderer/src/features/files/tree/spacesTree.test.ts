/*
 * Runs the tree of Spaces against a started sample deployment, with changes arriving over a
 * socket. Before each test a session, its connection, the event subscription and the tree are set
 * up in that order, and the first list is awaited. The tests then act on the tree or the
 * deployment and read the outcome through treeRows, as labels from top to bottom. The connection
 * has a test clock, so its waits pass only when a test advances it.
 */
import type { SampleDeployment } from '@loomwell/sample-deployment'
import { startDeployment } from '@shared/testing/startDeployment'
import { createTestClock, type TestClock } from '@shared/testing/testClock'
import { beforeEach, expect, it, vi } from 'vitest'
import { subscribeToKnowledgeEvents } from '@renderer/services/loomwell/workspaceEvents'
import { socketsOf } from '@renderer/services/sockets/socket'
import { systemClock } from '@shared/time/clock'
import { WebSocket } from 'ws'
import type { Connection } from '@renderer/services/session/connection'
import { signInTo, testConnection } from '@renderer/services/session/testing/signIn'
import { createSpacesTree, type SpacesTree } from './createSpacesTree'
import { treeRows } from './treeRows'

const STORED = 'loomwell.fileTree.expandedPaths.v1'
const LAUNCH = 'engineering/Launch'

let deployment: SampleDeployment
let connection: Connection
let clock: TestClock
let tree: SpacesTree
/** What the browser keeps. */
let stored: Record<string, string>

/**
 * Dividers and drafts give an empty array, which flatMap drops. The text of a note, such as
 * "Unavailable", can be expected like a label.
 */
const rows = () =>
  treeRows(tree.store.getState(), null).flatMap((row) => {
    if (row.kind === 'node') return row.label
    return row.kind === 'note' ? row.text : []
  })
/**
 * Polls until all labels are there, in whatever order and among other rows. Absence therefore
 * needs a check of its own.
 */
const shows = (...labels: string[]) => expect.poll(rows).toEqual(expect.arrayContaining(labels))
const listingReads = () => deployment.traffic.to('GET', '/v1/knowledge/tree')
const maria = () => deployment.data.people[0] ?? expect.unreachable()

beforeEach(async () => {
  stored = {}
  // Has to be in place before the tree is created, because that is when the open folders are read.
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored[key] ?? null,
    setItem: (key: string, value: string) => void (stored[key] = value),
  })
  deployment = await startDeployment()
  clock = createTestClock()
  const { session, end } = signInTo(deployment)
  connection = testConnection(session, { clock })
  // The subscription runs on the system clock, so advancing the test clock does not touch it.
  const unsubscribe = subscribeToKnowledgeEvents(
    { onEvent: connection.events.dispatchKnowledgeEvent },
    { session, clock: systemClock, openSocket: socketsOf(WebSocket) },
  )
  tree = createSpacesTree(connection)
  const unfollow = tree.start()
  await shows('Engineering', 'Personal', 'Skills')
  return () => {
    unfollow()
    unsubscribe()
    end()
  }
})

it('shows what colleagues add to an open folder, and leaves closed ones alone', async () => {
  tree.toggle('engineering')
  // Toggled before the listing of its parent can have arrived: the path is remembered, and its
  // rows appear once the parent brings the folder.
  tree.toggle(LAUNCH)
  await shows('Launch plan.md')
  deployment.data.knowledge.create(
    { kind: 'document', path: `${LAUNCH}/New.md`, content: '' },
    maria(),
  )
  deployment.data.knowledge.create(
    { kind: 'document', path: 'brand/Colours.md', content: '' },
    maria(),
  )
  await shows('New.md')
  expect(rows()).not.toContain('Colours.md')
})

it('opens next time what was left open, but never asks one deployment for the folders of another', async () => {
  tree.toggle('engineering')
  // Nothing is awaited in between, so the toggle itself has to write.
  expect(stored[STORED]).toBe('["engineering"]')
  // These trees are never started: what they hold was read from storage at their creation.
  const expanded = (of: Connection) => [...createSpacesTree(of).store.getState().expandedPaths]
  expect(expanded(connection)).toEqual(['engineering'])
  const other = signInTo(await startDeployment())
  expect(expanded(testConnection(other.session))).toEqual([])
  // Valid JSON, but no array, so it counts as nothing open.
  stored[STORED] = '{"no":"list"}'
  expect(expanded(connection)).toEqual([])
})

it('waits for a folder that cannot be read, and says so meanwhile', async () => {
  // The read after the toggle meets the first 503, and the tries after the first two advances meet
  // the others. The third advance brings the listing.
  deployment.faults.add({ path: '/v1/knowledge/tree', answer: { status: 503 }, times: 3 })
  tree.toggle('engineering')
  await shows('Unavailable')
  for (let attempt = 0; attempt < 3; attempt += 1) {
    // A try must be waiting before the clock moves, or the advance would pass without starting
    // one.
    await expect.poll(() => clock.pending().length).toBeGreaterThan(0)
    await clock.advance(60_000)
  }
  await shows('Launch')
  expect(rows()).not.toContain('Unavailable')
})

it('reads a folder at once when somebody does not want to wait', async () => {
  deployment.faults.add({ path: '/v1/knowledge/tree', answer: { status: 503 } })
  tree.toggle('engineering')
  await shows('Unavailable')
  // The clock stands still in this test, so a scheduled try cannot be what brings "Launch".
  tree.retry()
  await shows('Launch')
})

it('goes on showing a folder while the deployment is away', async () => {
  tree.toggle('engineering')
  await shows('Launch')
  deployment.faults.add({ path: '/v1/knowledge/tree', cut: 'request' })
  tree.reload('engineering')
  await expect.poll(() => clock.pending().length).toBeGreaterThan(0)
  // treeRows leaves out the entries of a listing whose error is set, so a failed reload must not
  // set it while older entries are there.
  expect(rows()).toContain('Launch')
})

it('hides everything at once when rights may have changed, and drops answers from before', async () => {
  tree.toggle('engineering')
  await shows('Launch')
  const before = tree.access()
  // The delay keeps the new list of Spaces away long enough to see the tree without them.
  deployment.faults.add({ path: '/v1/knowledge/folders', delayMs: 100 })
  connection.events.accessChanges.note(connection.session, null)
  expect(before.aborted).toBe(true)
  // The exact list also rules out an "Unavailable" note. "Launch" comes back below without another
  // toggle, so the open folders outlive the change.
  expect(rows()).toEqual(['Personal', 'Skills'])
  await shows('Engineering', 'Launch')
})

it('forgets what was moved away, with everything that was open in it', async () => {
  tree.toggle('engineering')
  tree.toggle(LAUNCH)
  await shows('Launch plan.md')
  tree.forget(LAUNCH)
  expect(rows()).not.toContain('Launch')
  expect([...tree.store.getState().expandedPaths]).toEqual(['engineering'])
})

it('reads a folder once more for many changes that come while it is read', async () => {
  tree.toggle('engineering')
  await shows('Launch')
  const before = listingReads().length
  for (let change = 0; change < 20; change += 1) tree.reload('engineering')
  await expect.poll(() => tree.store.getState().listings.get('engineering')?.loading).toBe(false)
  // The first reload starts a read, and the nineteen that come during it share one more: two in
  // all.
  await expect.poll(() => listingReads().length).toBe(before + 2)
})
