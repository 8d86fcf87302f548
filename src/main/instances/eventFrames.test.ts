/*
 * Checks how raw event texts become messages and how a base URL becomes the socket's address. Each
 * table row pairs a frame with the fields its message must at least have, or with null when the
 * parser must drop it.
 */
import { expect, it } from 'vitest'
import { eventsWsUrl, parseEventMessage } from './eventFrames'

// Knowledge cursors may be text: '12' gives 12, while 'twelve' turns into NaN and then 0. On
// notifications the same '12' counts as 0, since only real numbers pass there.
it.each([
  [{ type: 'ack', request_id: 'r' }, { type: 'acknowledged' }],
  [{ type: 'heartbeat', cursors: {} }, null],
  [{ type: 'sync_required' }, { type: 'control', channel: 'unknown' }],
  [
    { type: 'error', channel: 'knowledge', cursor: 9 },
    { type: 'control', channel: 'knowledge' },
  ],
  [{ channel: 'knowledge', cursor: 7, payload: { id: 42 } }, { cursor: 7 }],
  [{ channel: 'knowledge', payload: { id: 42 } }, { cursor: 42 }],
  [{ channel: 'knowledge', cursor: '12' }, { cursor: 12 }],
  [{ channel: 'knowledge', cursor: 'twelve' }, { cursor: 0 }],
  [{ channel: 'notifications', cursor: '12' }, { cursor: 0 }],
  [
    { channel: 'deployment', cursor: 3 },
    { type: 'event', channel: 'deployment', cursor: 3 },
  ],
  [{ channel: 'access', cursor: 3 }, null],
])('understands %j', (frame, message) => {
  const parsed = parseEventMessage(JSON.stringify(frame))
  if (message) expect(parsed).toMatchObject(message)
  else expect(parsed).toBeNull()
})

it('ignores what is not a JSON record', () => {
  expect(['hello', '[1]', 'null'].map(parseEventMessage)).toEqual([null, null, null])
})

it('uses a secure socket exactly when the deployment is reached securely', () => {
  // Only the leading `http` is replaced, so the `s` of `https` stays and makes `wss`.
  expect(['https://a.example/v1', 'http://localhost:8000/v1'].map(eventsWsUrl)).toEqual([
    'wss://a.example/v1/events',
    'ws://localhost:8000/v1/events',
  ])
})
