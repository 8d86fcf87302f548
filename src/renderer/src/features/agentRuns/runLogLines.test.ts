/*
 * Feeds runLogLines one log in which an attempt starts over between two streamed answers, with
 * events that a helper numbers in order.
 */
import { expect, it } from 'vitest'
import type { AgentRunEvent } from '@renderer/services/loomwell/agentRuns/events'
import { runLogLines } from './runLogLines'

let event_seq = 0
const event = <Kind extends AgentRunEvent['kind']>(
  kind: Kind,
  data: Extract<AgentRunEvent, { kind: Kind }>['data'],
) =>
  ({
    id: `event ${(event_seq += 1)}`,
    run_id: 'run',
    event_seq,
    kind,
    data,
    created_at: '2027-01-05T09:00:00Z',
  }) as AgentRunEvent

// A reasoning summary has no words in the log, so "The second " and "off" join across it. The
// reset has none either, yet it keeps "The first " out of the line before.
it('joins the pieces of an answer, but not those of an attempt that started over', () => {
  const delta = (text: string) => event('output_delta', { delta: text, output_seq: 1 })
  const lines = runLogLines([
    delta('The second '),
    event('reasoning_summary', { text: 'Prices first', attempt: 1 }),
    delta('off'),
    event('attempt_reset', { attempt: 2, reason: 'steering' }),
    delta('The first '),
    delta('offer'),
    event('status', { status: 'timed_out' }),
  ])
  expect(lines.map(({ text }) => text)).toEqual(['The second off', 'The first offer', 'timed_out'])
})
