import { startDeployment } from '@shared/testing/startDeployment'
import { expect, it } from 'vitest'
import { createDocumentClient } from '@renderer/services/loomwell/knowledge/documentClient'
import { createPageDraftKeeper } from '@renderer/services/drafts/draftKeeper'
import { signInTo, testConnection } from '@renderer/services/session/testing/signIn'
import { markdownText } from './documentFormat'
import { saveSessionsOf } from './saveSessions'

const PATH = 'engineering/Notes/Supplier call.md'

it('offers what could not be written again, also after its person was away, and to nobody else', async () => {
  const deployment = await startDeployment()
  deployment.faults.add({ method: 'PUT', times: 2, answer: { status: 403 } })
  const drafts = createPageDraftKeeper()
  const open = async (index: number) => {
    const { session: signIn, end, person } = signInTo(deployment, index)
    const connection = testConnection(signIn, { drafts })
    const document = await createDocumentClient(connection.transport).readDocument(PATH)
    const sessions = saveSessionsOf(connection)
    const changeAccess = () => connection.events.accessChanges.note(signIn, null)
    return {
      end,
      changeAccess,
      person,
      sessions,
      document,
      session: sessions.of(document, markdownText),
    }
  }
  const first = await open(0)
  const before = first.document.content
  const close = first.sessions.hold(first.session)
  first.session.edit('not yet stored')
  expect(first.sessions.newest(first.document, markdownText).content).toBe('not yet stored')
  close()
  await expect.poll(() => first.session.store.getState().saveError).not.toBe('')
  expect(first.sessions.of(first.document, markdownText).text()).toBe('not yet stored')
  expect(first.sessions.leftAt(PATH)).toEqual(first.document)
  first.changeAccess()
  expect(first.sessions.leftAt(PATH)).toBeNull()

  first.end()
  const other = await open(1)
  await new Promise(setImmediate)
  expect(other.session.text()).toBe(before)
  const { session } = await open(0)
  await expect.poll(() => session.text()).toBe('not yet stored')
  await session.save()
  expect(await session.save()).toBe(true)
  await new Promise(setImmediate)
  const left = await drafts.read({ instanceId: deployment.origin, userId: first.person.id })
  expect(left).toEqual({})
})
