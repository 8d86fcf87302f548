/*
 * Plays the deployment's side of an events socket and checks what a listener to access changes is
 * told. Each test starts subscribed at revision 7, accepts the connection, sends frames and waits
 * for the socket to close before it looks at `heard`, where revisions, nulls and 'ready' stand in
 * the order they came. A subscription that was given up is renewed through the test clock, so the
 * test decides when.
 */
import { createTestClock, type TestClock } from '@shared/testing/testClock'
import { testSession } from '@shared/testing/testSession'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { startSocketServer, type SocketServer } from '../../sockets/testing/socketServer'
import { subscribeToAccessChanges } from './changes'

let server: SocketServer
let clock: TestClock
let heard: (number | null | 'ready')[]
let stop: () => void
beforeEach(async () => {
  server = await startSocketServer()
  clock = createTestClock()
  heard = []
  stop = subscribeToAccessChanges(
    {
      revision: 7,
      onChanged: (revision) => heard.push(revision),
      onReady: () => heard.push('ready'),
    },
    { session: testSession(server.apiBase), openSocket: server.openSocket, clock },
  )
})
afterEach(async () => {
  stop()
  await server.stop()
})

const ack = (access?: number) => ({ type: 'ack', cursors: { access } })
const heartbeat = (access: number) => ({ type: 'heartbeat', cursors: { access } })
/**
 * Cursor and payload have to name the same revision: `changed(8, 9)` contradicts itself, which
 * costs a new subscription and a null.
 */
const changed = (cursor: unknown, revision = cursor) => ({
  channel: 'access',
  type: 'access.changed',
  cursor,
  payload: { revision },
})
const syncRequired = { type: 'sync_required', channel: 'access' }

// Everything is measured from 7: `ack(3)` differs and is told, after which 4 is news because it is
// above 3. Of two sync requests only the first is heard, since it ends the socket.
it.each([
  ['nothing newer', [ack(7)], ['ready']],
  ['no word of revisions', [{ type: 'ack' }], ['ready']],
  ['a change that was missed', [ack(9)], [9]],
  ['a deployment that was restored', [ack(3), changed(4)], [3, 4]],
  ['changes, each once', [ack(7), changed(8), changed(8), heartbeat(8)], ['ready', 8]],
  ['a heartbeat that knows more', [ack(7), heartbeat(10), changed(9)], ['ready', 10]],
  ['a lost log', [ack(7), syncRequired, syncRequired], ['ready', null]],
  ['two revisions at once', [ack(7), changed(8, 9)], ['ready', null]],
  ['no revision', [ack(7), changed(-1)], ['ready', null]],
  [
    'other channels',
    [{ type: 'sync_required' }, { ...changed(8), channel: 'chat' }, ack(7)],
    ['ready'],
  ],
])('hears %s', async (_, frames, expected) => {
  const connection = await server.accept()
  expect(await connection.next()).toMatchObject({ channels: ['access'], cursors: { access: 7 } })
  connection.send(...frames)
  connection.close()
  await connection.closed
  expect(heard).toEqual(expected)
})

it('subscribes anew after a gap: at once, then less and less often until that holds', async () => {
  const giveUp = async () => {
    const connection = await server.accept()
    const { cursors } = await connection.next()
    // An ack alone does not reset the count of failures, so the waits grow: 0, 1000, 2000.
    connection.send(ack(9), syncRequired)
    await connection.closed
    return cursors
  }
  await giveUp()
  expect(clock.pending()).toEqual([0])
  await clock.advance(0)
  expect(await giveUp()).toEqual({})
  expect(clock.pending()).toEqual([1000])
  await clock.advance(1000)
  await giveUp()
  expect(clock.pending()).toEqual([2000])
  await clock.advance(2000)

  const steady = await server.accept()
  // The heartbeat sets the failures back to 0, and the next wait is 0 again.
  steady.send(ack(9), heartbeat(10), syncRequired)
  await steady.closed
  expect(clock.pending()).toEqual([0])
  expect(heard).toEqual([9, null, 'ready', null, 'ready', null, 'ready', 10, null])
  // What is left to stop here is a timer, not a socket.
  stop()
  expect(clock.pending()).toEqual([])
})
