/*
 * Holds two tables of REST calls, one for the notification inbox and one for schedules, both
 * spread into `commandCalls`. For `changesPages`, marking as read leaves pages alone despite being
 * a POST, while retracting and all schedule writes count as changes.
 */
import type { JsonRecord } from '../../json/records'
import { uriQuery } from '../queries'
import { unlessEmpty, type CommandCalls } from './call'

const payload = (args: JsonRecord) => args.payload

export const notificationCalls = {
  'notifications.list': {
    call: 'GET /notifications',
    // Without a status the unread ones are asked for. The protocol passes as the number 3 alone; 2
    // or the text '3' becomes undefined.
    query: ({ status, limit, cursor, protocol }) =>
      uriQuery({
        status: status ?? 'unread',
        limit,
        cursor,
        protocol: protocol === 3 ? protocol : undefined,
      }),
  },
  // They change the inbox alone, which knows of it.
  'notifications.markRead': { call: 'POST /notifications/{id}/read', changesNoPage: true },
  'notifications.markAllRead': { call: 'POST /notifications/read-all', changesNoPage: true },
  'notifications.retract': { call: 'POST /notifications/{id}/retract' },
} satisfies CommandCalls

export const scheduleCalls = {
  'schedules.list': {
    call: 'GET /schedules',
    // No status is filled in here, unlike in the list of notifications.
    query: ({ status }) => uriQuery({ status: unlessEmpty(status) }),
  },
  'schedules.get': { call: 'GET /schedules/{id}' },
  'schedules.create': { call: 'POST /schedules', body: payload },
  'schedules.update': { call: 'PATCH /schedules/{id}', body: payload },
  'schedules.delete': { call: 'DELETE /schedules/{id}' },
  'schedules.revert': { call: 'POST /schedules/{id}/revert' },
} satisfies CommandCalls
