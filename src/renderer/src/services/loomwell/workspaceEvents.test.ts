/*
 * Checks how knowledge frames become events, and how a subscription passes them on and resumes
 * after a lost connection. Each test gets its own socket server. The last one wires the
 * subscription to the dispatchers of the event buses, sends frames in and out of order, then
 * closes the connection and reads from the next one which cursors are asked for.
 */
import { createTestClock } from '@shared/testing/testClock'
import { testSession } from '@shared/testing/testSession'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { startSocketServer, type SocketServer } from '../sockets/testing/socketServer'
import {
  createWorkspaceEvents,
  normalizeUnifiedKnowledgeFrame,
  subscribeToKnowledgeEvents,
} from './workspaceEvents'

let server: SocketServer
beforeEach(async () => {
  server = await startSocketServer()
})
afterEach(() => server.stop())

const knowledge = (cursor: number | null, payload: object) => ({
  channel: 'knowledge',
  type: 'knowledge.moved',
  cursor,
  payload,
})

// The cursor goes before the payload's id, and only a missing or null one gives way to it: 0 stays
// 0 and is refused, although the id is 7. An id that comes as text, such as "7", is made a number.
it.each([
  ['its cursor', knowledge(12, { path: 'team/plan.md' }), { event_id: 12, action: 'changed' }],
  ['its payload’s id', knowledge(null, { id: '7', path: 'a.md' }), { event_id: 7 }],
  ['a cursor of 0 alone', knowledge(0, { id: 7, path: 'a.md' }), null],
  ['no path', knowledge(12, { id: 7 }), null],
])('numbers an event by %s', (_, frame, expected) => {
  const event = normalizeUnifiedKnowledgeFrame(frame)
  if (expected) expect(event).toMatchObject(expected)
  else expect(event).toBeNull()
})

it('keeps the facts it does not know by name', () => {
  const payload = { path: 'a/b.md', parent_path: 'a', user_id: 'u', origin: 'editor' }
  // The payload has no `event_type`, so the frame's own type is used.
  expect(normalizeUnifiedKnowledgeFrame(knowledge(1, payload))).toMatchObject({
    event_type: 'knowledge.moved',
    parent_path: 'a',
    payload: { origin: 'editor' },
  })
})

it('brings every event to everybody and resumes after the last ones', async () => {
  const clock = createTestClock()
  const events = createWorkspaceEvents()
  const paths: string[] = []
  const notes: unknown[] = []
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  const fault = new Error('broken view')
  // Listens first, so that the paths collected by the next listener show that a throw does not
  // stop the others.
  events.onKnowledgeEvent(() => {
    throw fault
  })
  events.onKnowledgeEvent((event) => paths.push(event.path))
  events.onNotificationFrame((frame) => notes.push(frame.cursor))
  const stop = subscribeToKnowledgeEvents(
    {
      onEvent: events.dispatchKnowledgeEvent,
      onNotificationFrame: events.dispatchNotificationFrame,
      workflowProtocol: 3,
    },
    { session: testSession(server.apiBase), openSocket: server.openSocket, clock },
  )
  const connection = await server.accept()
  expect(await connection.next()).toMatchObject({
    channels: ['knowledge', 'notifications'],
    workflow_protocol: 3,
    cursors: { knowledge: 0, notifications: 0 },
  })
  const note = (cursor?: number) => ({ channel: 'notifications', type: 'created', cursor })
  // Frame 9 names no path, so it makes no event and leaves the knowledge cursor at 5. The notes
  // come with 5, 3 and no cursor: all three are passed on, but the highest, 5, is kept.
  connection.send(
    knowledge(4, { path: 'a.md' }),
    knowledge(5, { path: 'b.md' }),
    knowledge(9, {}),
    note(5),
    note(3),
    note(),
  )
  // The notes were sent last on the same connection, so the knowledge frames have been handled by
  // then.
  await vi.waitUntil(() => notes.length === 3)
  // Collects types because the frame made for lost notifications carries no cursor.
  events.onNotificationFrame(({ type }) => notes.push(type))
  connection.send({ type: 'sync_required', channel: 'notifications' })
  await vi.waitUntil(() => notes.at(-1) === 'sync_required')
  expect(paths).toEqual(['a.md', 'b.md'])
  // Two events reached the throwing listener, 4 and 5, so there are two warnings.
  expect(warn.mock.calls.filter((said) => said.includes(fault))).toHaveLength(2)
  warn.mockRestore()

  connection.close(1012)
  // Waits until a reconnect is scheduled, then advances the clock by just that delay.
  await clock.advance(await vi.waitUntil(() => clock.pending()[0]))
  const next = await server.accept()
  expect(await next.next()).toMatchObject({ cursors: { knowledge: 5, notifications: 5 } })
  stop()
  expect((await next.closed).code).toBe(1000)
})
