import { z } from 'zod'
import { isoTime, MINUTE } from '../clock.ts'
import type { InboxNotification } from '../data/inbox.ts'
import type { Person } from '../data/people.ts'
import { conflict, forbidden, notFound } from '../http/errors.ts'
import { cursor, pageOf } from '../http/paging.ts'
import type { Routes } from '../http/routes.ts'
import { positiveNumber } from '../http/schemas.ts'
import type { World } from '../world.ts'

const PAGE = 20
const newestFirst = { by: (each: InboxNotification) => each.created_at, newestFirst: true }

export function inboxRoutes({ signedIn }: Routes, { clock, data, events }: World) {
  const { inbox } = data
  const now = () => isoTime(clock.now())

  /** Workflow notices speak the newer protocol and are left out for whoever does not. */
  const received = (user: Person, protocol: number | undefined) =>
    inbox
      .of(user)
      .filter(({ status }) => status === 'active')
      .filter(({ origin }) => protocol === 3 || origin !== 'workflow_trigger')

  const listQuery = z.strictObject({
    status: z.enum(['unread', 'read', 'all']),
    limit: positiveNumber.optional(),
    cursor: cursor.optional(),
    protocol: z.literal('3').transform(Number).optional(),
  })
  signedIn.get('/notifications', { query: listQuery }, ({ query, user }) => {
    const wanted = received(user, query.protocol).filter(
      ({ read_at }) => query.status === 'all' || (read_at === null) === (query.status === 'unread'),
    )
    const { cursor, limit = query.status === 'unread' ? Infinity : PAGE } = query
    return pageOf(wanted, newestFirst, { limit, cursor })
  })

  function markRead(notification: InboxNotification, user: Person) {
    if (notification.read_at) return
    notification.read_at = now()
    const read = { id: notification.id, read_at: notification.read_at }
    // Whoever sent it sees that it was read.
    const concerned = [user.id, notification.sender.id]
    events.publish('notifications', 'notification.read', read, { to: concerned })
  }
  signedIn.post('/notifications/read-all', {}, ({ user }) => {
    const unread = inbox.of(user).filter(({ read_at }) => read_at === null)
    unread.forEach((notification) => markRead(notification, user))
    return { updated: unread.length }
  })
  signedIn.post('/notifications/:id/read', {}, ({ param, user }) => {
    const notification = inbox.of(user).find(({ id }) => id === param('id'))
    if (!notification) throw notFound('No such notification')
    markRead(notification, user)
    return notification
  })
  signedIn.post('/notifications/:id/retract', {}, ({ param, user }) => {
    const sent = inbox.find(param('id'))
    if (!sent) throw notFound('No such notification')
    if (sent.notification.sender.id !== user.id)
      throw forbidden('You did not send this notification')
    const { created_at, read_at, status } = sent.notification
    if (status === 'retracted') throw conflict('This notification was taken back')
    const isLate = status === 'active' && clock.now() - Date.parse(created_at) > 5 * MINUTE
    if (read_at || isLate) throw conflict('This notification can no longer be taken back')
    sent.notification.status = 'retracted'
    const retracted = { id: sent.notification.id }
    const concerned = [sent.userId, user.id]
    events.publish('notifications', 'notification.retracted', retracted, { to: concerned })
    return sent.notification
  })
}
