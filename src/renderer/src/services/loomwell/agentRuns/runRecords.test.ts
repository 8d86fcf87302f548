/*
 * Checks which runs, events and REST pages the parsers accept. Most cases bend one detail of a
 * sound sample and say whether the result is still sound, so a refusal points at that detail. Runs
 * go through parseWireProjection, events through isAgentRunEvent and pages through
 * parseWireRestPage. The last test covers how the two parsers differ in their treatment of
 * timestamps.
 */
import { expect, it } from 'vitest'
import type { JsonRecord } from '@shared/json/records'
import { isAgentRunEvent, parseWireRestPage } from './events'
import { event, page, run, TIME, uuid } from './testing/sampleRuns'
import { parseWireProjection } from './runRecords'

/**
 * Removes the key itself, which is not the same as setting it to null: a nullable member must
 * still be present.
 */
const without = (record: JsonRecord, key: string) =>
  Object.fromEntries(Object.entries(record).filter(([name]) => name !== key))

const scope = (...spaces: string[]) => ({ space_ids: spaces, access: 'read_write' })

// The plain sample is running, so its result and error must both be null; changing only the status
// to succeeded or timed_out breaks that pairing. Month 13 fits the digit pattern of a timestamp
// and fails only because Date.parse gives NaN, while the time without a zone already fails the
// pattern.
it.each([
  ['a running run', run(), true],
  ['a succeeded run with its result', run({ status: 'succeeded', delegated_result: 'Done' }), true],
  ['a succeeded run without a result', run({ status: 'succeeded' }), false],
  ['a timed-out run without an error', run({ status: 'timed_out' }), false],
  ['a cancelled run with an error', run({ status: 'cancelled', delegated_error: 'x' }), false],
  ['an unknown key', run({ trace_id: 'x' }), false],
  ['a missing key that may be null', without(run(), 'completed_at'), false],
  ['a scope that names a space twice', run({ requested_scope: scope(uuid(5), uuid(5)) }), false],
  ['an id of UUID version 7', run({ id: '11111111-0000-7000-8000-000000000000' }), false],
  ['the nil id', run({ id: '00000000-0000-0000-0000-000000000000' }), false],
  ['a month 13', run({ created_at: '2026-13-01T00:00:00Z' }), false],
  ['a time without a zone', run({ created_at: '2026-01-01T00:00:00' }), false],
  ['an empty task', run({ task: '' }), false],
])('judges a run with %s', (_, value, sound) => {
  expect(parseWireProjection(value)).toEqual(sound ? value : null)
})

const operation = 'a'.repeat(64)
const search = { tool: 'web_search', group: null, state: 'running', operation_id: operation }
/**
 * Unlike the id of a listed artifact, artifact_id here may be any filled text, not just a UUID.
 */
const handle = {
  ok: true,
  artifact_id: 'any text',
  filename: 'offers.csv',
  media_type: 'text/csv',
  size: 12,
  source_workspace_path: 'out/offers.csv',
  created_at: TIME,
  run_status: 'running',
}
const artifact = {
  id: uuid(3),
  run_id: uuid(1),
  filename: 'offers.csv',
  media_type: 'text/csv',
  size: 12,
  provenance: { sha256: 'abc', size: 12 },
  loomwell_destination_path: null,
  created_at: TIME,
}
const reasoning = (text: string) => ({ text, attempt: 1 })

// The limit on a reasoning text counts bytes: 65,536 times "a" passes, but 65,535 times "a" plus
// "é", which takes two bytes in UTF-8, makes 65,537. The kind "constructor" is a name that plain
// objects inherit, so looking up a kind must not find inherited members.
it.each([
  ['activity', search, true],
  ['activity', without(search, 'operation_id'), false],
  ['activity', { ...search, operation_id: operation.toUpperCase() }, false],
  ['activity', { ...search, tool: 'read_document' }, false],
  ['activity', { tool: 'read_document', group: null, artifact: null }, true],
  ['artifact', { artifact: handle }, true],
  ['artifact', { artifact: null }, false],
  ['result', { final_response: 'Done', artifacts: [{ ...artifact, state: 'ready' }] }, true],
  ['result', { final_response: 'Done', artifacts: [{ ...artifact, state: 'late' }] }, false],
  ['result', { final_response: 'x', artifacts: [{ ...artifact, provenance: { a: 1 } }] }, false],
  ['reasoning_summary', reasoning('a'.repeat(65_536)), true],
  ['reasoning_summary', reasoning(`${'a'.repeat(65_535)}é`), false],
  ['attempt_reset', { attempt: 2, reason: 'steering' }, true],
  ['attempt_reset', { attempt: 1, reason: 'steering' }, false],
  ['status', { status: 'paused' }, false],
  ['constructor', {}, false],
])('judges an event of kind %s', (kind, data, sound) => {
  expect(isAgentRunEvent(event(1, { kind, data }))).toBe(sound)
})

// An empty page is sound only at the end: page(10, 10, 15) would leave a reader at 10 with events
// still to come.
it.each([
  ['an empty page at the end', page(10, 10), true],
  ['an empty page before the end', page(10, 10, 15), false],
  ['a part of what is left', page(10, 13, 15), true],
  ['a part that claims to be the rest', { ...page(10, 13, 15), has_more: false }, false],
  ['more than 1000 events', page(0, 1001), false],
  ['a gap between its events', { ...page(0, 2), items: [event(1), event(3)] }, false],
  ['an event of another run', { ...page(0, 1), items: [event(1, { run_id: uuid(2) })] }, false],
  ['an end before its start', { ...page(10, 10), high_water: 9 }, false],
])('judges %s', (_, value, sound) => {
  expect(parseWireRestPage(value) !== null).toBe(sound)
})

it('writes one moment as one text, in pages but not in single runs', () => {
  // Noon at +02:00 is 10:00 UTC, and the second time lies less than a millisecond after it. Digits
  // beyond milliseconds are dropped, so both become the same text.
  const times = ['2024-05-01T12:00:00+02:00', '2024-05-01T10:00:00.000999999Z']
  const items = times.map((created_at, index) => event(index + 1, { created_at }))
  const parsed = parseWireRestPage({ ...page(0, 2), items })
  expect(parsed?.items.map((item) => item.created_at)).toEqual([
    '2024-05-01T10:00:00.000Z',
    '2024-05-01T10:00:00.000Z',
  ])
  expect(parseWireProjection(run({ created_at: times[0] }))?.created_at).toBe(times[0])
})
