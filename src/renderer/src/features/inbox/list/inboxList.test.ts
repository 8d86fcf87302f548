import type { SampleDeployment } from '@loomwell/sample-deployment'
import { startDeployment } from '@shared/testing/startDeployment'
import { beforeEach, expect, it, vi } from 'vitest'
import type { Connection } from '@renderer/services/session/connection'
import {
  signInTo,
  testConnection,
  type SignedInPerson,
} from '@renderer/services/session/testing/signIn'
import { createInboxList } from './createInboxList'

let deployment: SampleDeployment
let maria: SignedInPerson
beforeEach(async () => {
  deployment = await startDeployment()
  maria = signInTo(deployment)
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
})

const send = (body: string) =>
  deployment.data.inbox.send(maria.person, maria.person, { body, conversation_id: 'c' })

function openInbox() {
  const connection = testConnection(maria.session)
  const toasts = { error: vi.fn() }
  const inbox = createInboxList(connection, 3, toasts)
  const close = inbox.start()
  const state = inbox.store.getState
  return {
    connection,
    inbox,
    toasts,
    state,
    close,
    loaded: () => expect.poll(() => Object.values(state().loading)).toEqual(['done', 'done']),
    hear: (type: string, payload: object) =>
      connection.events.dispatchNotificationFrame({ type: `notification.${type}`, payload }),
    idsOf: (list: 'unread' | 'read') => state()[list].map(({ id }) => id),
  }
}

it('believes what it has heard over lists that are older', async () => {
  const [read, retracted] = [send('Read elsewhere'), send('Taken back')]
  // The unread ones come last, after whatever tells that they are read.
  deployment.faults.add({ path: '/v1/notifications', delayMs: 100 })
  deployment.faults.add({ path: '/v1/notifications', delayMs: 50 })
  const { hear, idsOf, loaded } = openInbox()
  hear('read', { id: read.id, read_at: '2026-09-07T08:00:00Z' })
  hear('retracted', { id: retracted.id })
  const late = { ...read, id: 'late', body: 'Came while the list was on its way' }
  hear('received', { notification: late })
  await loaded()
  expect(idsOf('unread')[0]).toBe('late')
  expect(idsOf('unread')).not.toContain(read.id)
  expect(idsOf('unread')).not.toContain(retracted.id)

  hear('received', { notification: read })
  hear('received', { notification: retracted })
  expect(idsOf('unread')).toHaveLength(new Set(idsOf('unread')).size)
  expect(idsOf('unread')).not.toContain(read.id)
  expect([...idsOf('unread'), ...idsOf('read')]).not.toContain(retracted.id)
})

it('reads its lists again after events were lost', async () => {
  const { hear, idsOf, loaded, connection } = openInbox()
  await loaded()
  const missed = send('Nobody has heard of it')
  connection.events.dispatchNotificationFrame({ type: 'sync_required', channel: 'notifications' })
  hear('received', { notification: { ...missed, id: 'late' } })
  await expect.poll(() => idsOf('unread')).toContain(missed.id)
  expect(idsOf('unread')[0]).toBe('late')
})

it('leaves unread what comes while everything is being marked as read', async () => {
  const { inbox, hear, idsOf, state, loaded } = openInbox()
  await loaded()
  const before = idsOf('unread')
  const marking = inbox.markAllRead()
  const notification = { ...send('Just now'), id: 'new' }
  hear('received', { notification })
  await marking
  expect(idsOf('unread')).toEqual(['new'])
  expect(idsOf('read').slice(0, before.length)).toEqual(before)
  expect(state().isMarkingAll).toBe(false)
})

it('reads every page of what is unread, and says nothing is unread only when it knows', async () => {
  const notes = [send('One'), send('Two'), send('Three')].map(({ id }) => id)
  const connection = testConnection(maria.session)
  const { runCommand } = connection.transport
  const paged: Connection = {
    ...connection,
    transport: {
      ...connection.transport,
      runCommand: (command, args, signal) => runCommand(command, { ...args, limit: 2 }, signal),
    },
  }
  const inbox = createInboxList(paged, 3)
  inbox.start()
  await expect.poll(() => inbox.store.getState().loading.unread).toBe('done')
  expect(inbox.store.getState().unread.map(({ id }) => id)).toEqual(expect.arrayContaining(notes))

  deployment.faults.add({ path: '/v1/notifications', answer: { status: 403 }, times: 2 })
  const refused = openInbox()
  await expect.poll(() => refused.state().loading.unread).toBe('failed')
  await expect.poll(() => refused.state().loading.read).toBe('failed')
  refused.inbox.retry()
  await refused.loaded()
  expect(refused.idsOf('unread')).toEqual(expect.arrayContaining(notes))
})

it('reads at once when somebody does not want to wait for the next attempt', async () => {
  const answer = { status: 503, body: '<html>Bad gateway</html>' }
  deployment.faults.add({ path: '/v1/notifications', answer, times: 2 })
  const { inbox, state, loaded } = openInbox()
  await expect.poll(() => state().delay).toMatch(/just now \(503\)\. Try again in a moment\.$/)
  await expect.poll(() => deployment.traffic.to('GET', '/v1/notifications').length).toBe(2)
  inbox.retry()
  await loaded()
})

it('keeps a notification unread and says so when marking it fails, and marks it once', async () => {
  const { inbox, idsOf, state, loaded, toasts } = openInbox()
  await loaded()
  const [id = ''] = idsOf('unread')
  deployment.faults.add({ path: `/v1/notifications/${id}/read`, answer: { status: 500 } })
  await inbox.markRead(id)
  expect(idsOf('unread')).toContain(id)
  expect(toasts.error).toHaveBeenCalledOnce()
  await Promise.all([inbox.markRead(id), inbox.markRead(id)])
  expect(state().marking.size).toBe(0)
  expect(idsOf('read')[0]).toBe(id)
  expect(deployment.traffic.to('POST', `/v1/notifications/${id}/read`)).toHaveLength(2)
})
