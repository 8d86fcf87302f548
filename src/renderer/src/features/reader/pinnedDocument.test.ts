/*
 * Checks how a pinned document is found, kept and replaced, against a sample deployment started
 * anew for each test. Faults added to the deployment make chosen requests fail, and events are
 * sent through the connection. Reads run in the background, so the tests poll the store until the
 * expected state appears.
 */
import type { SampleDeployment } from '@loomwell/sample-deployment'
import { startDeployment } from '@shared/testing/startDeployment'
import { beforeEach, expect, it, vi } from 'vitest'
import type { Connection } from '@renderer/services/session/connection'
import { signInTo, testConnection } from '@renderer/services/session/testing/signIn'
import { createPinnedDocument } from './createPinnedDocument'

const BOARD = 'company/Launch board.html'
const PLAN = 'engineering/Launch/Launch plan.md'

let deployment: SampleDeployment
let connection: Connection
const onFoundById = vi.fn<(id: string) => void>()

beforeEach(async () => {
  deployment = await startDeployment()
  connection = testConnection(signInTo(deployment).session)
  // The mock is shared by all tests here, so calls from the one before must not count.
  onFoundById.mockClear()
})

const idOf = (path: string) => {
  const [maria] = deployment.data.people
  if (!maria) throw new Error('Nobody is there.')
  return deployment.data.knowledge.open(path, maria).node.id
}

/**
 * Starts reading at once and gives access to the state as it is at the time of asking.
 */
function open(documentId: string | null, path: string) {
  const pinned = createPinnedDocument(connection, { documentId, path }, onFoundById)
  const shown = () => pinned.store.getState()
  return { shown, end: pinned.start(), refresh: pinned.refresh }
}

it('finds a moved document by its id, and one that was made anew by its path', async () => {
  const moved = open(idOf(BOARD), 'company/Former name.html')
  await expect.poll(() => moved.shown().document?.path).toBe(BOARD)
  // The answer has the id that was asked for, so there is nothing to correct in the pin.
  expect(onFoundById).not.toHaveBeenCalled()
  const remade = open('00000000-0000-4000-8000-000000000000', BOARD)
  await expect.poll(() => remade.shown().document?.path).toBe(BOARD)
  // The lookup by id finds nothing, the path leads to the board, and its differing id is reported
  // once.
  expect(onFoundById).toHaveBeenCalledExactlyOnceWith(idOf(BOARD))
})

it('takes no other document for one that it may not read', async () => {
  // Only reads by id are refused. The path leads to another document, which would appear if a
  // refusal were treated like a missing document.
  deployment.faults.add({ path: /by-id/, answer: { status: 403 } })
  const { shown } = open(idOf(BOARD), PLAN)
  await expect.poll(() => shown().error).toBeTruthy()
  expect([shown().document, onFoundById.mock.calls]).toEqual([undefined, []])
})

it('stays on screen when a refresh fails, unless access has changed', async () => {
  const { shown, refresh } = open(null, BOARD)
  await expect.poll(() => shown().document?.path).toBe(BOARD)
  // A 404 is no refusal, so the document may stay. A 401 or 403 would remove it at once.
  deployment.faults.add({ path: /knowledge/, answer: { status: 404 }, times: 10 })
  const debug = vi.spyOn(console, 'debug').mockReturnValue()
  refresh()
  await expect.poll(() => debug.mock.calls.length).toBe(1)
  expect(shown()).toMatchObject({ document: { path: BOARD } })
  // After this, access counts as unverified until a read succeeds, so the same failure now
  // replaces the document with an error.
  connection.events.accessChanges.note(connection.session, null)
  await expect.poll(() => shown().error).toBeTruthy()
  expect(shown().document).toBeUndefined()
})

it('shows what was stored here also when an older answer comes late', async () => {
  const { shown, refresh } = open(idOf(PLAN), PLAN)
  await expect.poll(() => shown().document?.path).toBe(PLAN)
  const { content = '' } = shown().document ?? {}
  refresh()
  // Arrives while the refresh is under way: the stored text is shown at once, and another read
  // begins because the running one may bring older text.
  connection.events.dispatchDocumentStored({ path: PLAN, content: 'restored', revision: 'r' })
  expect(shown().document?.content).toBe('restored')
  // The deployment itself never got the restored text, so the last read brings back its own.
  await expect.poll(() => shown().document?.content).toBe(content)
})
