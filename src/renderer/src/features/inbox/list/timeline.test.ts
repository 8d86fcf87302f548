import { expect, it } from 'vitest'
import { parseNotification } from '../notification'
import { groupNotificationsByDay, notificationLabel } from './timeline'

const noteOf = (given: object) => {
  const notification = parseNotification({ id: 'n', created_at: '2026-09-07T10:00:00', ...given })
  if (!notification) throw new Error('No notification')
  return notification
}

it('orders the days, and within a day what is urgent and unread', () => {
  const unread = [
    noteOf({ id: 'plain' }),
    noteOf({ id: 'urgent', priority: 'high' }),
    noteOf({ id: 'odd', created_at: 'soon' }),
    noteOf({ id: 'tomorrow', created_at: '2026-09-08T00:00:00' }),
  ]
  const read = [
    noteOf({ id: 'older', created_at: '2026-09-07T09:00:00' }),
    noteOf({ id: 'read', priority: 'high' }),
  ]
  const days = groupNotificationsByDay(unread, read)
  expect(days.map(({ key, notifications }) => [key, ...notifications.map(({ id }) => id)])).toEqual(
    [
      ['2026-09-08', 'tomorrow'],
      ['2026-09-07', 'urgent', 'plain', 'read', 'older'],
      ['unknown', 'odd'],
    ],
  )
  expect(days.at(-1)?.label).toBe('Unknown date')
})

it.each([
  [{ origin: 'workflow_result', origin_ref: { title: ' ' } }, 'Workflow: Untitled Workflow'],
  [{ origin: 'schedule', origin_ref: { title: ' Stock ' } }, 'Scheduled: Stock'],
  [{ origin: 'calendar' }, 'Meeting reminder'],
  [{ sender: { id: 'me', full_name: 'Maria' } }, 'Notification'],
  [{ sender: { id: 'ines', full_name: 'Ines' } }, 'Ines'],
])('says who sent %j', (given, label) => {
  expect(notificationLabel(noteOf(given), 'me')).toBe(label)
})

it('opens a review only with what is sound of its notice', () => {
  const run = { workflow_run_id: 'run', review_available: true }
  const targetOf = (origin_ref: object) =>
    noteOf({ origin: 'workflow', origin_ref: { ...run, ...origin_ref } }).run?.review
  expect(targetOf({ review_wait_seq: 2, state_generation: 1 })).toEqual({ runId: 'run' })
  expect(targetOf({ review_node_id: 'node', review_wait_seq: 0, state_generation: 1 })).toEqual({
    runId: 'run',
    nodeId: 'node',
    waitSeq: undefined,
    noticeGeneration: 1,
  })
})
