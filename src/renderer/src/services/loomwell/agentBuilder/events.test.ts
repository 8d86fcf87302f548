/*
 * Checks which builder events parseBuilderV2Event hands back and which it turns into null. The
 * helpers build payloads, and builderEvent wraps them in an envelope that is otherwise sound, so a
 * refusal comes from the one thing a case bends. The first table varies the payload, the second
 * the envelope, and the last test the job of a streamed chunk. Several cases sit on both sides of
 * a limit, such as 64 and 65 changes.
 */
import { expect, it } from 'vitest'
import { parseBuilderV2Event } from './events'
import { builderEvent, CHAT } from './testing/builderRecords'

const chunk = (text: string) => ({ segment_id: 's', index: 0, text })
const changes = (...entries: object[]) => ({
  change_set_id: CHAT,
  selector: 'invoices',
  draft_version: 1,
  operation: 'edit',
  changes: entries,
})
const change = (field: string, after: unknown) => ({ field, before: null, after })
/**
 * Repeats one value by reference, so a test that changed one entry would change them all.
 */
const many = <T>(count: number, value: T) => Array.from({ length: count }, () => value)
const validation = (errors: object[]) => ({
  selector: 'invoices',
  draft_version: 1,
  valid: false,
  errors,
})
const failure = (code: string) => ({ code, message: 'The model is gone', retryable: true })

// The chunk of too many bytes has just 4096 characters, but "é" takes two bytes in UTF-8, which
// makes 4097 bytes. A limit on characters alone would let it pass.
it.each<[string, string, object, boolean]>([
  ['a full chunk', 'assistant_chunk', chunk('a'.repeat(4096)), true],
  ['a chunk of too many bytes', 'assistant_chunk', chunk(`${'a'.repeat(4095)}é`), false],
  ['an empty chunk', 'assistant_chunk', chunk(''), false],
  ['64 changes', 'draft_diff', changes(...many(64, change('name', 'Clerk'))), true],
  ['65 changes', 'draft_diff', changes(...many(65, change('name', 'Clerk'))), false],
  ['a change of an unknown field', 'draft_diff', changes(change('title', 'x')), false],
  ['100 connectors', 'draft_diff', changes(change('mcp_connector_ids', many(100, CHAT))), true],
  ['101 connectors', 'draft_diff', changes(change('mcp_connector_ids', many(101, CHAT))), false],
  [
    'a pinned model',
    'draft_diff',
    changes(change('model_policy', { mode: 'pinned', provider: 'house', model: 'large' })),
    true,
  ],
  [
    'a pinned model without a name',
    'draft_diff',
    changes(change('model_policy', { mode: 'pinned', provider: 'house', model: '' })),
    false,
  ],
  [
    'an inherited model',
    'draft_diff',
    changes(change('model_policy', { mode: 'inherit_default', provider: null })),
    true,
  ],
  ['no capability', 'draft_diff', changes(change('capabilities', {})), true],
  [
    'too many searches',
    'draft_diff',
    changes(change('capabilities', { max_web_searches: 21 })),
    false,
  ],
  ['33 errors', 'validation', validation(many(33, { code: 'x', message: 'y' })), false],
  ['a blank error', 'validation', validation([{ code: ' ', message: 'y' }]), false],
  ['a long error code', 'error', failure('x'.repeat(129)), false],
  ['an error', 'error', failure('model_missing'), true],
])('judges %s', (_, type, payload, sound) => {
  const event = builderEvent(1, type, { ...payload })
  expect(parseBuilderV2Event(event)).toEqual(sound ? event : null)
})

it.each([
  ['the last number', { seq: 10_000_000 }, true],
  ['a number beyond it', { seq: 10_000_001 }, false],
  ['a message without a job', { job_id: null }, true],
  ['what a newer deployment adds', { trace: 'x' }, true],
  ['another version', { v: 1 }, false],
])('judges %s', (_, changed, sound) => {
  // Undefined lets the default type and payload of builderEvent apply, so the members in `changed`
  // are all that differs from a sound event.
  const event = builderEvent(1, undefined, undefined, changed)
  expect(parseBuilderV2Event(event) !== null).toBe(sound)
})

it('wants a job for what an assistant streams', () => {
  // The first table accepts a chunk that keeps the default job, so here the null job_id is what
  // gets it refused.
  const streamed = builderEvent(1, 'assistant_chunk', chunk('Hello'), { job_id: null })
  expect(parseBuilderV2Event(streamed)).toBeNull()
})
