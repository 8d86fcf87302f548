/*
 * Runs the file browser against a sample deployment and checks what its store shows while files
 * are read, moved, refused or failing. Before each test a new deployment, clock, connection and
 * browser are put into the variables below, which the helpers and tests share. Tests slow down or
 * fail single reads through the deployment's faults and then poll the store, as a read may end
 * long after the call that began it. The last test needs none of this: it checks the order and
 * positions of gallery images on plain entries.
 */
import type { SampleDeployment } from '@loomwell/sample-deployment'
import { startDeployment } from '@shared/testing/startDeployment'
import { createTestClock, type TestClock } from '@shared/testing/testClock'
import { beforeEach, expect, it, vi } from 'vitest'
import type { KnowledgeTreeEntry } from '@renderer/services/loomwell/knowledge/knowledgeClient'
import type { Connection } from '@renderer/services/session/connection'
import { signInTo, testConnection } from '@renderer/services/session/testing/signIn'
import { createFileBrowser, type FileBrowser, shownPath } from './createFileBrowser'
import { galleryImagesFrom, galleryPositionFor } from './imageGallery'
import type { Selection } from './selection'

const PLAN = 'engineering/Launch/Launch plan.md'
const TEST = 'engineering/Launch/Safety test.md'
const PICTURE = 'engineering/Lamp 2/Parts.webp'

let deployment: SampleDeployment
let connection: Connection
let clock: TestClock
let browser: FileBrowser
let selected: Selection | null
/**
 * What the browser last gave to onNext; the test of moved documents hands it to reopen, as going
 * back would.
 */
let left: Selection | null
const windows: string[] = []

const state = () => browser.store.getState()
/**
 * Status and path are compared together, so the right path that is still loading does not pass,
 * nor does another file that is ready.
 */
const showing = (path: string, status = 'ready') =>
  expect.poll(() => [state().status, shownPath(state())]).toEqual([status, path])
const click = () => ({ ctrlKey: true, metaKey: false, preventDefault: vi.fn<() => void>() })
const maria = () => deployment.data.people[0] ?? expect.unreachable()
const changeAccess = () => connection.events.accessChanges.note(connection.session, null)
/** What becomes of something that is asked for again and again. */
const afterRetries = <Value>(value: () => Value) =>
  expect.poll(async () => {
    // Each look moves the test clock on by a second, so retries that wait on that clock come due
    // while polling.
    await clock.advance(1000)
    return value()
  })
/**
 * Names the read of one document for faults and traffic. encodeURI keeps the slashes and turns
 * spaces into %20, so the plan is asked for as engineering/Launch/Launch%20plan.md.
 */
const readingOf = (path: string) => ({
  method: 'GET',
  path: `/v1/knowledge/documents/${encodeURI(path)}`,
})

beforeEach(async () => {
  deployment = await startDeployment()
  clock = createTestClock()
  connection = testConnection(signInTo(deployment).session, { clock })
  selected = null
  // Emptied in place, because the array is one constant for all tests.
  windows.length = 0
  browser = createFileBrowser({
    connection,
    selection: {
      read: () => selected,
      // A Selection must have a hint, so a missing one is kept as {}.
      write: (path, hint = {}) => {
        selected = { path, hint }
      },
    },
    openDocumentWindow: (path) => void windows.push(path),
    onNext: (file) => {
      left = file
    },
  })
  // Vitest calls a function that beforeEach returns once the test is over, so whatever start
  // resolves to has to be passed on.
  return browser.start()
})

it('shows only what was asked for last, and releases the bytes of files', async () => {
  const revoke = vi.spyOn(URL, 'revokeObjectURL')
  deployment.faults.add({ ...readingOf(PLAN), delayMs: 50 })
  void browser.open(PLAN)
  void browser.open(PICTURE)
  await showing(PICTURE)
  // 80 ms outlast the 50 ms by which the plan is held back, so the second look would catch a late
  // plan that replaces the picture.
  await new Promise((resolve) => setTimeout(resolve, 80))
  await showing(PICTURE)
  void browser.open(PLAN)
  void browser.open(TEST)
  // While the next file loads, the picture is still there as the one before it.
  expect(state()).toMatchObject({ status: 'loading', before: { node: { kind: 'image' } } })
  await showing(TEST)
  // Only the picture was read as bytes; the plan and the safety test are documents and have none
  // to release.
  expect(revoke).toHaveBeenCalledOnce()
})

it('opens a window only for what is known to be a document, and never company-wide', async () => {
  await browser.open(PLAN, { click: click() })
  // The plan went to its own window, so the page itself still shows nothing.
  expect([state().status, windows]).toEqual(['empty', [PLAN]])
  await browser.open(PLAN, { click: click(), companyWide: true })
  await browser.open(PICTURE, { click: click() })
  await showing(PICTURE)
  expect(windows).toEqual([PLAN])
})

it('says why a file cannot be opened, and opens it once the deployment is back', async () => {
  deployment.faults.add({ ...readingOf(PLAN), answer: { status: 503 } })
  void browser.open(PLAN, { hint: { type: 'document' } })
  await showing(PLAN, 'error')
  // Nobody opens the plan a second time here: the browser asks again by itself as the clock moves
  // on.
  await afterRetries(() => state().status).toBe('ready')
  await browser.open('engineering/Launch')
  await showing('engineering/Launch', 'error')
})

it('verifies what is open after a change of access, also when somebody leaves it meanwhile', async () => {
  const checks: string[] = []
  connection.events.onDocumentAccessCheck(({ path, status }) => void checks.push(path + status))
  await browser.open(PLAN)
  // Opening reports a check too; the list is emptied so that it begins with the change of access.
  checks.length = 0
  // Calling what this returns ends the fault. Until then up to 100 reads of the plan fail, so its
  // check stays unanswered.
  const answer = deployment.faults.add({
    ...readingOf(PLAN),
    times: 100,
    answer: { status: 503 },
  })
  changeAccess()
  // An unanswered check leaves the file pending for 999 ms; with the next millisecond, a full
  // second, it is hidden.
  await clock.advance(999)
  expect(state()).toMatchObject({ file: { access: 'pending' } })
  await clock.advance(1)
  expect(state()).toMatchObject({ file: { access: 'hidden' } })
  await browser.open(TEST)
  expect(state()).toMatchObject({ file: { access: 'allowed' } })
  changeAccess()
  await expect.poll(state).toMatchObject({ file: { access: 'allowed' } })
  // The page shows the safety test by now, yet the check of the plan goes on and reports last that
  // it is allowed.
  answer()
  await afterRetries(() => checks).toEqual([
    `${PLAN}pending`,
    `${PLAN}hidden`,
    `${TEST}allowed`,
    `${TEST}pending`,
    `${TEST}allowed`,
    `${PLAN}allowed`,
  ])
  await showing(TEST)

  // A 403 is an answer and denies the file, whereas the 503 above only left the question open.
  deployment.faults.add({ ...readingOf(TEST), answer: { status: 403 } })
  changeAccess()
  await expect.poll(state).toMatchObject({ file: { access: 'denied' } })
  await browser.open(PLAN)
  expect(state()).toMatchObject({ file: { access: 'allowed' } })
})

it('opens the selection again when access changes while it is being read', async () => {
  // Held for a minute, longer than the test polls, so the plan can only become ready through a
  // second read that the change of access sets off.
  deployment.faults.add({ ...readingOf(PLAN), delayMs: 60_000 })
  void browser.open(PLAN)
  // The change has to come after the read has reached the deployment, or it would not fall into
  // the middle of it.
  await expect.poll(() => deployment.traffic.to('GET', readingOf(PLAN).path)).toHaveLength(1)
  changeAccess()
  await showing(PLAN)
})

it('follows a document that somebody else moves, and finds it when people go back to it', async () => {
  await browser.open(PLAN)
  const moved = 'engineering/Notes/Plan.md'
  const { node } = deployment.data.knowledge.open(PLAN, maria())
  // Changes the deployment's own data, so the browser learns of the move only when the gap makes
  // it look again.
  node.path = moved
  connection.events.dispatchKnowledgeGap()
  await showing(moved)
  expect(selected?.path).toBe(moved)

  await browser.open(TEST)
  // The document goes back to its first path while left still holds what was open before, so
  // reopening has to find it although it has moved since.
  node.path = PLAN
  browser.reopen(left ?? expect.unreachable())
  await showing(PLAN)
  expect(selected?.path).toBe(PLAN)
})

it('steps through the images of a folder by their names', () => {
  const entry = (name: string, rest: Partial<KnowledgeTreeEntry> = {}): KnowledgeTreeEntry => ({
    name,
    path: `x/${name}`,
    type: 'file_asset',
    ...rest,
  })
  // The last two are left out: one for its content type despite its name, the other because it is
  // a document. Capitals and a space at the end of a name do not keep a picture out.
  const entries = [
    entry('b.png'),
    entry('A.png'),
    entry('a.png'),
    entry('Photo.JPG '),
    entry('x.png', { content_type: 'application/octet-stream' }),
    entry('y.png', { type: 'document' }),
  ]
  const images = galleryImagesFrom(entries)
  // The listing in reverse gives the same order, so a.png and A.png do not depend on how they
  // arrived.
  expect(galleryImagesFrom(entries.toReversed())).toEqual(images)
  expect(images.map(({ name }) => name)).toEqual(['a.png', 'A.png', 'b.png', 'Photo.JPG '])
  expect(galleryPositionFor(images, 'x/a.png')).toMatchObject({
    index: 1,
    total: 4,
    previous: null,
    next: { name: 'A.png' },
  })
  expect(galleryPositionFor(images, 'x/elsewhere.png').total).toBe(0)
})
