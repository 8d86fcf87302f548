/*
 * Tests document history, the trash and the reading of history events. The first group runs
 * against a sample deployment once for each of the `runtimes`, with one transport per test shared
 * by the clients it needs, so that what one client changes is there for the other. The last test
 * needs no deployment and feeds `normalizeHistoryEvent` directly.
 */
import type { SampleDeployment } from '@loomwell/sample-deployment'
import { beforeEach, describe, expect, it } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { signInTo } from '../../session/testing/signIn'
import { createKnowledgeClient } from '../knowledge/knowledgeClient'
import { runtimes } from '../testing/runtimes'
import { createHistoryClient } from './historyClient'
import { normalizeHistoryEvent } from './versionRecords'

/**
 * The position of a person in the sample deployment, as `signIn` takes it; without one it signs in
 * person 0.
 */
const ADMINISTRATOR = 3
const DOCUMENT = 'engineering/Notes/Supplier call.md'

describe.each(runtimes)('%s', (_, connect) => {
  let deployment: SampleDeployment
  beforeEach(async () => {
    // A new deployment for each test, as they edit, trash and purge what it holds.
    deployment = await startDeployment()
  })

  const signIn = (person = 0) => connect(signInTo(deployment, person).session)

  it('people bring an earlier version back, unless the document is another by now', async () => {
    const transport = signIn()
    const history = createHistoryClient(transport)
    const write = (content: string, revision: string) =>
      transport.runCommand('loomwell_knowledge_document_update_content', {
        path: DOCUMENT,
        content,
        revision,
      })
    const node = deployment.data.knowledge.nodes.find(({ path }) => path === DOCUMENT)
    // Kept before the write, to compare with the version that is brought back.
    const before = node?.content ?? ''
    await write('Everything new', node?.revision ?? '')
    // History runs from oldest to newest, so the last event is the edit just made.
    const [newest] = (await history.fetchDocumentHistory(DOCUMENT, { companyWide: true })).slice(-1)
    expect(newest).toMatchObject({ action: 'edit', actor: { label: 'Maria Lindqvist' } })
    // The snapshot of an edit holds the content from before it, which is why this version equals
    // `before` and not the new text.
    const seq = newest?.snapshotSeq ?? 0
    const version = await history.fetchDocumentVersion(DOCUMENT, seq)
    expect(version).toMatchObject({ seq, contents: before, nodeId: node?.id })

    const restore = (expectedRevision: string) =>
      history.restoreDocumentVersion(DOCUMENT, seq, {
        expectedDocumentId: node?.id,
        expectedRevision,
      })
    // A revision that does not match is refused with a conflict and changes nothing, so the next
    // restore can still succeed.
    await expect(restore('of another day')).rejects.toMatchObject({ httpStatus: 409 })
    // The revision is read from the node only now, after the write, unlike `before`.
    expect(await restore(node?.revision ?? '')).toMatchObject({ content: before })
  })

  it('people throw things away and get them back', async () => {
    const transport = signIn()
    const history = createHistoryClient(transport)
    const { trashPath, trashEntryId } = await history.trashPath(DOCUMENT)
    const entry = await history.lookupTrashEntry(trashPath)
    expect(entry).toMatchObject({
      trashEntryId,
      originalPath: DOCUMENT,
      destinationOccupied: false,
    })
    expect(await history.restoreTrashEntry(entry.trashEntryId)).toEqual({ originalPath: DOCUMENT })
    // Restoring uses the entry up, so a second attempt finds none.
    await expect(history.restoreTrashEntry(entry.trashEntryId)).rejects.toMatchObject({
      httpStatus: 404,
    })
    const folder = await createKnowledgeClient(transport).createFolderPath('engineering', 'Old')
    const trashed = await history.trashPath(folder)
    // Person 0 may move a folder to the trash but not purge it; the next test does the same as an
    // administrator.
    await expect(history.purgeTrashFolder(trashed.trashPath)).rejects.toMatchObject({
      code: 'unauthorized',
    })
  })

  it('administrators delete a thrown-away folder for good', async () => {
    const transport = signIn(ADMINISTRATOR)
    const history = createHistoryClient(transport)
    const folder = await createKnowledgeClient(transport).createFolderPath('~', 'Old')
    const { trashPath } = await history.trashPath(folder)
    await history.purgeTrashFolder(trashPath)
    // Once purged, the path no longer leads to any trash entry.
    await expect(history.lookupTrashEntry(trashPath)).rejects.toMatchObject({ httpStatus: 404 })
  })
})

it('reads an event without what the deployment does not say', () => {
  const actor = { id: 'u1', label: null }
  // An action the client cannot know, an additional field and no snapshot: the action is kept as
  // it is, `trace` is dropped and the snapshot becomes null.
  const event = { ordinal: 1, action: 'renamed_by_wizard', actor, created_at: 'today', trace: 'x' }
  const expected = {
    ordinal: 1,
    action: event.action,
    actor,
    snapshotSeq: null,
    createdAt: 'today',
  }
  expect(normalizeHistoryEvent(event)).toEqual(expected)
  // Without a numeric ordinal the whole event is given up, not just the field.
  expect(normalizeHistoryEvent({ ...event, ordinal: 'first' })).toBeNull()
})
