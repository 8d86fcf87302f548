import type { SampleDeployment, SampleDeploymentOptions } from '@loomwell/sample-deployment'
import { createTestClock } from '@shared/testing/testClock'
import { expect, it } from 'vitest'
import { startDeployment } from '@shared/testing/startDeployment'
import { until } from '@renderer/kit/lib/until'
import type { KnowledgeEvent } from '@renderer/services/loomwell/workspaceEvents'
import { signInTo, testConnection } from '@renderer/services/session/testing/signIn'
import { createKnowledgeFileIndex } from './knowledgeFileIndex'

const PLAN = 'engineering/Launch/Launch plan.md'

let deployment: SampleDeployment

async function openIndex(options?: SampleDeploymentOptions) {
  deployment = await startDeployment(options)
  const { person, session } = signInTo(deployment)
  const connection = testConnection(session)
  const { events } = connection
  const { store, start, reading } = createKnowledgeFileIndex(connection, false, createTestClock())
  start()

  /** Looks for files as somebody does who opens the palette and closes it again. */
  async function look() {
    deployment.traffic.clear()
    const close = reading.start()
    await until(store, ({ status }) => status !== 'loading')
    close()
    const { entries, status } = store.getState()
    return {
      status,
      paths: entries.map(({ path }) => path),
      listed: deployment.traffic.to('GET', '/v1/knowledge/tree').length,
    }
  }
  const tell = (event: Partial<KnowledgeEvent>) =>
    events.dispatchKnowledgeEvent({
      type: 'knowledge.event',
      event_id: 1,
      event_type: 'knowledge.file_changed',
      action: 'changed',
      path: PLAN,
      parent_path: null,
      payload: {},
      ...event,
    })
  return { person, session, events, store, reading, look, tell }
}

it('reads all folders once, and again after something came, went or was missed', async () => {
  const { person, events, store, look, tell } = await openIndex()
  const { status, paths } = await look()
  expect(status).toBe('complete')
  expect(paths).toContain(PLAN)
  expect(paths.filter((path) => path.includes('.trash'))).toEqual([])

  tell({ created_at: '2027-01-01T10:00:00Z' })
  expect((await look()).listed).toBe(0)
  expect(store.getState().entries.find(({ path }) => path === PLAN)?.updatedAt).toBe(
    '2027-01-01T10:00:00Z',
  )

  const path = 'workspace/New.md'
  deployment.data.knowledge.create({ kind: 'document', path, content: 'New' }, person)
  tell({ action: 'created', path })
  expect((await look()).paths).toContain(path)
  events.dispatchKnowledgeGap()
  expect((await look()).listed).toBeGreaterThan(0)
})

it('keeps what it knew until all folders could be read again', async () => {
  const { look, tell } = await openIndex()
  const { paths } = await look()
  tell({ action: 'deleted' })
  deployment.faults.add({ path: '/v1/knowledge/tree', answer: { status: 500 } })
  expect(await look()).toMatchObject({ status: 'partial', paths })
  expect(await look()).toMatchObject({ status: 'complete', paths })
  tell({ action: 'deleted' })
  await deployment.goDown()
  expect(await look()).toMatchObject({ status: 'unavailable', paths })
})

it('stops at 500 folders, and reads them once', async () => {
  const { look } = await openIndex({ extraFolders: 600 })
  expect(await look()).toMatchObject({ status: 'limited', listed: 500 })
  expect(await look()).toMatchObject({ status: 'limited', listed: 0 })
})

it('misses the shared root only where there should be one', async () => {
  const { look, tell } = await openIndex({ workspace: false })
  expect((await look()).status).toBe('complete')
  tell({ action: 'deleted' })
  deployment.faults.add({ path: '/v1/knowledge/folders', answer: { status: 500 } })
  expect((await look()).status).toBe('partial')
})

it('forgets at once what the person may no longer see', async () => {
  const { session, events, store, reading, look } = await openIndex()
  await look()
  const close = reading.start()
  events.accessChanges.note(session, null)
  expect(store.getState()).toMatchObject({ entries: [], status: 'loading' })
  await until(store, ({ status }) => status === 'complete')
  close()
})
