/*
 * Drives the run follower with hand-made streams and reads, and watches which events it hands on,
 * in what order, and how it reports the connection. `follow` records each opened stream and each
 * read; the tests then send frames to the newest stream and answer or fail the reads themselves.
 * Time passes only when a test advances the clock.
 */
import type { JsonRecord } from '@shared/json/records'
import { createTestClock } from '@shared/testing/testClock'
import { testSession } from '@shared/testing/testSession'
import { expect, it } from 'vitest'
import { LoomwellHttpError } from '../transport'
import { parseEventPage } from './answers'
import {
  ack,
  CONVERSATION,
  live,
  OTHER_RUN,
  page,
  replayed,
  RUN,
  streamEnd,
  uuid,
} from './testing/sampleRuns'
import { createRunFollower, type RunConnection } from './follower'
import { parseWireFrame } from './frames'
import type { AgentRunStreamOptions } from './stream'

function follow(...runIds: string[]) {
  const clock = createTestClock()
  const streams: AgentRunStreamOptions[] = []
  // Each read stays open until the test settles it, which lets live events arrive while a gap is
  // still being filled.
  const reads: { after?: number; answer(page: JsonRecord): void; fail(error: unknown): void }[] = []
  const heard: string[] = []
  const connections: RunConnection[] = []
  const follower = createRunFollower(
    {
      conversationId: CONVERSATION,
      openStream(options) {
        streams.push(options)
        return { isOpen: () => true, close: () => undefined, getCursors: () => new Map() }
      },
      readEvents: (_, range) =>
        new Promise((resolve, reject) => {
          reads.push({
            after: range?.afterSeq,
            // Goes through the real parser, so an unsound page throws in the test itself and never
            // reaches the follower.
            answer: (value) => resolve(parseEventPage(value)),
            fail: reject,
          })
        }),
      onEvent: (event) => heard.push(`${event.run_id === RUN ? '' : 'other '}${event.event_seq}`),
      onConnection: (connection) => connections.push(connection),
    },
    { session: testSession('http://deployment/v1'), clock },
  )
  follower.follow(runIds)
  return {
    clock,
    streams,
    reads,
    heard,
    connections,
    follower,
    async send(...frames: JsonRecord[]) {
      for (const value of frames) {
        const frame = parseWireFrame(value)
        if (!frame) throw new Error(`Unsound fixture: ${JSON.stringify(value)}`)
        // Looks up the newest stream for each frame, so once the follower has reopened, the
        // remaining frames go to the new stream.
        streams.at(-1)?.onFrame(frame)
      }
      await clock.advance(0)
    },
  }
}

const acknowledged = ack(uuid(4), [])

it('lets later events wait while a gap is filled', async () => {
  const { clock, reads, heard, streams, send } = follow(RUN)
  // Event 1 would be next in order, yet nothing is heard while the read is open. Number 2 comes
  // from the page alone, as no live frame carried it, and 3 is heard once although it was sent
  // live too.
  await send(acknowledged, streamEnd(0), live(3), live(4), live(1), live(5))
  expect([heard, reads.length]).toEqual([[], 1])
  reads[0]?.answer(page(0, 3))
  await clock.advance(0)
  expect([heard, streams.length]).toEqual([['1', '2', '3', '4', '5'], 1])
})

it('asks for one run from its start again, and for the others from where they are', async () => {
  const { heard, streams, connections, send } = follow(RUN, OTHER_RUN)
  const other = { run_id: OTHER_RUN }
  // The other run gets a live event without its stream end, and is asked for from 0 again while
  // the first run keeps its place at 1. Event 1 of the other run is sent three times in this test
  // but heard once.
  await send(acknowledged, replayed(1, 1), streamEnd(1), replayed(1, 1, other), live(1, other))
  expect(streams.at(-1)?.subscriptions).toEqual([
    { runId: RUN, afterSeq: 1 },
    { runId: OTHER_RUN, afterSeq: 0 },
  ])
  await send(acknowledged, streamEnd(1), replayed(1, 2, other), replayed(2, 2, other), live(2))
  expect(heard).toEqual(['1', 'other 1', 'other 2', '2'])
  expect(connections).toEqual(['connecting', 'connected', 'reconnecting', 'connected'])
})

it('starts over when the deployment cannot replay, and reads again what fails', async () => {
  const { clock, heard, reads, streams, connections, send } = follow(RUN)
  await send(acknowledged, streamEnd(0), live(3))
  // This refusal opens a second stream, whereas the network error further down leaves the stream
  // alone and repeats the read.
  reads[0]?.fail(new LoomwellHttpError('Too long ago', 'replay_resync_required', 409))
  await clock.advance(0)
  expect([streams.length, connections.at(-1)]).toEqual([2, 'reconnecting'])
  await send(acknowledged, streamEnd(0), live(3), live(4))
  reads[1]?.fail(new TypeError('network error'))
  await clock.advance(0)
  expect([reads.length, connections.at(-1)]).toEqual([2, 'offline'])
  // The failed read is not repeated at once: the third read is there after 2000 ms, and the fourth
  // within 4000 ms of the next failure.
  await clock.advance(2000)
  reads[2]?.fail(new LoomwellHttpError('Out of order', 'internal', 500))
  await clock.advance(4000)
  reads[3]?.answer(page(0, 3))
  await clock.advance(0)
  expect([heard, connections.at(-1)]).toEqual([['1', '2', '3', '4'], 'connected'])
})

it('leaves nothing behind when it is closed', async () => {
  const { follower, heard, send } = follow(RUN)
  // Not awaited on purpose: an async function runs up to its first await at once, so both frames
  // reach the follower before it is closed. The replayed event must still not be heard afterwards.
  const late = send(acknowledged, replayed(1, 1))
  follower.close()
  await late
  expect(heard).toEqual([])
})
