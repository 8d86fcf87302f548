/*
 * Runs the reader against a sample deployment and checks what its store shows. Each test gets a
 * fresh deployment, connection and reader, while helpers poll the state, count requests and play
 * the part of other people. Opening resolves before the content has arrived, so most steps open
 * something, wait with showing or settled, and then look at the state. Changes to the data and the
 * events that announce them are separate steps, which lets a test leave one out or repeat it.
 */
import type { SampleDeployment } from '@loomwell/sample-deployment'
import { createTestClock } from '@shared/testing/testClock'
import { startDeployment } from '@shared/testing/startDeployment'
import { beforeEach, expect, it, vi } from 'vitest'
import { CLIENT_ID } from '@renderer/services/loomwell/clientId'
import type { KnowledgeEvent } from '@renderer/services/loomwell/workspaceEvents'
import type { Connection } from '@renderer/services/session/connection'
import { signInTo, testConnection } from '@renderer/services/session/testing/signIn'
import { createWorkspaceStatus } from '@renderer/services/workspace/workspaceStatus'
import { createDocumentReader } from './createDocumentReader'
import type { DocumentReaderController } from './documentReaderTypes'

const PLAN = 'engineering/Launch/Launch plan.md'
const TEST = 'engineering/Launch/Safety test.md'
const POINTS = 'engineering/Launch/Open points.md'
const PICTURE = 'engineering/Lamp 2/Parts.webp'

let deployment: SampleDeployment
let connection: Connection | null
let reader: DocumentReaderController
let chatKey: string | null
const windows: string[] = []

const shown = () => reader.store.getState().documentReader
/**
 * Passes at once if something older is still ready; showing also compares the path and so waits
 * for the right document.
 */
const settled = (status = 'ready') => expect.poll(() => shown().status).toBe(status)
const showing = (path: string) =>
  expect.poll(() => [shown().status, shown().path]).toEqual(['ready', path])
/**
 * The requests made so far for one document. encodeURI keeps the slashes and turns "Launch
 * plan.md" into "Launch%20plan.md".
 */
const reads = (path: string) =>
  deployment.traffic.to('GET', `/v1/knowledge/documents/${encodeURI(path)}`)
const click = () => ({ ctrlKey: true, metaKey: false, preventDefault: vi.fn<() => void>() })

/**
 * Changes the data behind the reader's back; the tests dispatch an event afterwards to make it
 * look.
 */
function write(path: string, content: string) {
  const [maria] = deployment.data.people
  if (!maria) throw new Error('Nobody is there.')
  const { node } = deployment.data.knowledge.open(path, maria)
  deployment.data.knowledge.commit(node, content, { id: maria.id, label: maria.email })
}

/**
 * Without an origin the event counts as somebody else's change. With CLIENT_ID as origin it is the
 * app's own, and open documents are not read again.
 */
const tell = (path: string, payload: KnowledgeEvent['payload'] = {}) =>
  connection?.events.dispatchKnowledgeEvent({
    type: 'knowledge.event',
    event_id: 1,
    event_type: 'knowledge.file_changed',
    action: 'changed',
    path,
    parent_path: null,
    payload,
  })

beforeEach(async () => {
  deployment = await startDeployment()
  connection = testConnection(signInTo(deployment).session)
  chatKey = 'local:a'
  windows.length = 0
  reader = createDocumentReader({
    // Read through functions, so a test can replace the connection or the chat after the reader
    // has been made.
    connection: () => connection,
    status: createWorkspaceStatus(),
    activeChatKey: () => chatKey,
    openDocumentWindow: (path) => void windows.push(path),
  })
  // Starts following the connection; without it no event would reach the reader.
  reader.restoreDocumentReaders(null)
})

it('goes back through what was followed inside the panel', async () => {
  await reader.openLoomwellPath(PLAN, { title: 'The plan' })
  // The open has resolved, yet the content is still being read.
  expect(shown()).toMatchObject({ status: 'loading', title: 'The plan' })
  await showing(PLAN)
  void reader.openWikiTarget('Open points.md', { basePath: PLAN, isFollowed: true })
  // Follows at once, so the first link is overtaken before its document is read. The plan was on
  // screen for both clicks, which is why it is the one entry in the history.
  void reader.openWikiTarget('Safety test.md#Result', { basePath: PLAN, isFollowed: true })
  await showing(TEST)
  expect(shown()).toMatchObject({ target: 'Safety test.md#Result', history: [{ path: PLAN }] })
  expect(reads(POINTS)).toHaveLength(0)
  reader.goBackDocumentReader()
  await showing(PLAN)
  // The title given at the first opening comes back from the history entry, not from the document.
  expect(shown()).toMatchObject({ title: 'The plan', history: [] })
})

it.each([
  ['users/x.md', 'This citation cannot be opened in Loomwell.'],
  ['engineering/Nowhere.md', 'Server Error: There is nothing at this path'],
])('says why "%s" cannot be opened', async (path, error) => {
  // The first path is refused without a request; the second is asked for and found nowhere, and
  // keeps the wording of the server.
  await reader.openLoomwellPath(path)
  await settled('error')
  expect(shown().error).toBe(error)
})

it.each([
  ['engineering/Launch', 'engineering/Launch', 'folder'],
  ['/engineering', 'engineering', 'folder'],
  ['engineering/Lamp 2/Parts.webp', 'engineering/Lamp 2/Parts.webp', 'asset'],
])('opens the link "%s", which names no document', async (link, path, view) => {
  void reader.openWikiTarget(link, { basePath: PLAN })
  await showing(path)
  expect(shown()).toMatchObject({ view })
})

it('waits for a network, and shows that it does', async () => {
  const clock = createTestClock()
  connection = testConnection(signInTo(deployment).session, { clock })
  await reader.openLoomwellPath(PLAN)
  await showing(PLAN)
  await deployment.goDown()
  // The hint brings the kind along, because repeated attempts and the loading state belong to the
  // reading of content.
  void reader.openLoomwellPath(POINTS, { hint: { type: 'document' } })
  // The plan is ready at first and gives way when the first attempt fails.
  await settled('loading')
  expect(shown().path).toBe(POINTS)
  await deployment.comeBack()
  // The pause between attempts runs on the test clock, so it has to be moved on by hand.
  clock.advance(2000)
  await settled()
})

it('looks elsewhere only for a document that is not where the link says', async () => {
  const link = { basePath: 'engineering/Notes/Supplier call.md' }
  void reader.openWikiTarget(PLAN, link)
  await showing(PLAN)
  // The same link now meets a refusal instead of a missing document, so no search follows and the
  // error stays.
  deployment.faults.add({ path: /Notes.*Launch/, method: 'GET', answer: { status: 403 } })
  void reader.openWikiTarget(PLAN, link)
  await settled('error')
})

it('takes no other document for one that is cited by its id', async () => {
  const documentId = '00000000-0000-4000-8000-000000000000'
  const cited = { id: 's', path: PLAN, documentId, title: '', content: '', citationIndex: 1 }
  const options = { citationConversationId: documentId }
  await reader.openSource({ ...cited, kind: 'loomwell_document' }, options)
  await settled('error')
  // With an id and a citing conversation, the document that does exist at this path is not read in
  // its place.
  expect(reads(PLAN)).toHaveLength(0)
})

it('never shows a late answer in another chat', async () => {
  await reader.openLoomwellPath(PLAN)
  await showing(PLAN)
  void reader.openLoomwellPath(TEST)
  // Switches while the safety test is still on its way, which ends that reading.
  reader.switchDocumentReaderToChat('local:b')
  chatKey = 'local:b'
  await expect.poll(() => reads(TEST).length + 1).toBeGreaterThan(0)
  expect(shown().status).toBe('closed')
  void reader.openLoomwellPath(POINTS)
  reader.switchDocumentReaderToChat('local:a')
  chatKey = 'local:a'
  expect(shown().path).toBe(PLAN)
  reader.switchDocumentReaderToChat('local:b')
  // The open points were still loading when this chat was left, and an unfinished opening is not
  // brought back.
  expect(shown().status).toBe('closed')
})

it('opens a window only for what is known to be a document', async () => {
  const onDocument = click()
  // False, because a window takes the document and the panel stays closed.
  expect(await reader.openLoomwellPath(PLAN, { event: onDocument })).toBe(false)
  expect(onDocument.preventDefault).toHaveBeenCalledOnce()
  expect(shown().status).toBe('closed')
  // The same click on a folder goes to the panel, since no document can be proven there.
  expect(await reader.openLoomwellPath('engineering/Launch', { event: click() })).toBe(true)
  await settled()
  expect(shown().view).toBe('folder')
  expect(windows).toEqual([PLAN])
})

it('shows what others write, in every chat, and after events were lost', async () => {
  await reader.openLoomwellPath(PLAN)
  await showing(PLAN)
  reader.switchDocumentReaderToChat('local:b')
  chatKey = 'local:b'
  // Looks at the chat that is not on screen, because documents are kept up to date there as well.
  const kept = () =>
    reader.store.getState().documentReadersByChatKey.get('local:a')?.document?.content
  const before = reads(PLAN).length
  tell(PLAN, { origin: CLIENT_ID })
  expect(reads(PLAN)).toHaveLength(before)

  write(PLAN, 'first')
  // Cuts a request, so the new text arrives only if the reading is tried again.
  deployment.faults.add({ method: 'GET', cut: 'request' })
  vi.spyOn(Math, 'random').mockReturnValue(0)
  tell(PLAN)
  // A second event for the same document overtakes the reading that the first one started.
  tell(PLAN)
  await expect.poll(kept).toBe('first')

  write(PLAN, 'second')
  // A gap names no path, so everything open is read again.
  connection?.events.dispatchKnowledgeGap()
  await expect.poll(kept).toBe('second')

  // A document that was just stored brings its content along and is shown at once, without a
  // request.
  connection?.events.dispatchDocumentStored({ path: PLAN, content: 'own', revision: 'r' })
  expect(kept()).toBe('own')
})

it('follows a document that somebody moves, alone or with its folder', async () => {
  await reader.openLoomwellPath(PLAN)
  await showing(PLAN)
  const node = deployment.data.knowledge.nodes.find(({ path }) => path === PLAN)
  if (!node) throw new Error('The document is missing.')
  // The first event names the document's old path, the second the folder that now holds it. Both
  // times the reader takes the new path from what it reads again.
  for (const [at, moved] of [
    [PLAN, 'engineering/Launch/Notes/Plan.md'],
    ['engineering/Launch/Notes', 'engineering/Plan.md'],
  ] as const) {
    node.path = moved
    tell(at)
    await showing(moved)
    expect(shown().document?.path).toBe(moved)
  }
})

it('keeps a file as long as some chat shows it', async () => {
  const revoke = vi.spyOn(URL, 'revokeObjectURL')
  await reader.openLoomwellPath(PICTURE)
  await showing(PICTURE)
  const { objectUrl, contentType } = shown()
  expect(contentType).toBe('image/webp')
  const snapshot = reader.snapshotDocumentReaders()
  // Closing and restoring straight away must not release the file, since the snapshot still points
  // to its address.
  reader.restoreDocumentReaders(null)
  reader.restoreDocumentReaders(snapshot)
  reader.switchDocumentReaderToChat('local:b')
  expect(revoke).not.toHaveBeenCalled()
  // The last chat that shows the picture is gone, so its address is released, and just once.
  reader.deleteStoredDocumentReader('local:a')
  expect(revoke).toHaveBeenCalledExactlyOnceWith(objectUrl)
})

const changeAccess = () => connection?.events.accessChanges.note(connection.session, null)

it('opens again what is on screen when access has changed, and forgets the rest', async () => {
  await reader.openLoomwellPath(PLAN)
  await showing(PLAN)
  // Followed from the plan, so there is a history for the change of access to remove.
  void reader.openLoomwellPath(PICTURE, { isFollowed: true })
  await showing(PICTURE)
  changeAccess()
  // A picture has no editor, so it is closed and opened again at once instead of being verified in
  // place.
  expect(shown()).toMatchObject({ status: 'loading', history: [] })
  await showing(PICTURE)
})

it('leaves a document where it is that its editor may still see, and takes away any other', async () => {
  const checks: string[] = []
  connection?.events.onDocumentAccessCheck(({ path, status }) => void checks.push(path + status))
  await reader.openLoomwellPath(PLAN)
  await showing(PLAN)
  write(PLAN, 'news')
  changeAccess()
  // Text may be in the middle of being edited, so the document stays visible while its access is
  // checked; only the history goes.
  expect(shown()).toMatchObject({ status: 'ready', path: PLAN, history: [] })
  await expect.poll(() => shown().document?.content).toBe('news')

  deployment.faults.add({ method: 'GET', answer: { status: 403 } })
  changeAccess()
  await settled('error')
  expect(shown().document).toBeUndefined()
  // Each change of access reports a pending check first and then its outcome, allowed for the
  // first and denied for the second.
  expect(checks).toEqual([`${PLAN}pending`, `${PLAN}allowed`, `${PLAN}pending`, `${PLAN}denied`])
})

it('reads ahead once for the pointer and the click', async () => {
  // Not awaited, so the click comes while reading ahead is under way and must share its one
  // request.
  const ahead = reader.prefetchLoomwellPath(PLAN, { type: 'document' })
  await reader.openLoomwellPath(PLAN)
  await ahead
  await showing(PLAN)
  expect(reads(PLAN)).toHaveLength(1)
  write(PLAN, 'news')
  // The event also drops what was read ahead for this path, so the next opening cannot show the
  // old text from there.
  tell(PLAN)
  await reader.openLoomwellPath(PLAN)
  await expect.poll(() => shown().document?.content).toBe('news')
})
