/*
 * Pins down the pure helpers beneath the exact reviews: canonical text and digests, path and value
 * rules, and the reading of moments. Most cases sit right at a limit, with the nearest accepted
 * and refused values together.
 */
import { expect, it } from 'vitest'
import { canonicalJson } from './canonicalJson'
import { readExactInstant, readInstant, readServerTime } from './instants'
import { reviewDigest } from './reviewDigest'
import { isIdentifier, isReviewJson, isReviewPath, isTrashPath } from './reviewValues'

it('writes the same value as the same text, whatever the order of its members', async () => {
  const value = { b: [2, { d: null, c: -0 }], a: 'é\u001f"\ud800', '\ue000': 1, '\u{10000}': 1e2 }
  expect(canonicalJson(value)).toBe(
    '{"a":"é\\u001f\\"\\ud800","b":[2,{"c":0,"d":null}],"\u{10000}":100,"\ue000":1}',
  )
  // printf 'loomwell.child-knowledge.intent.v1\0{"a":"é"}' | sha256sum
  expect(await reviewDigest('child', 'intent', { a: 'é' })).toBe(
    '42a1990f016f696b465346058ea3b11ffa95d416d100d719f9de564bd0b900f8',
  )
})

it('reads only paths that an agent may ask to change', () => {
  const long = 'x'.repeat(8192)
  // The last path has 4096 emoji of two units each, so its length is exactly 8192, though it takes
  // 16,384 bytes.
  const good = ['a/b.md', 'usersguide/x', 'Prices 2027/.hidden', long, '\u{1f600}'.repeat(4096)]
  const bad = [
    '',
    '/a',
    'a/',
    'a//b',
    'a/./b',
    'a/../b',
    'Users/x',
    'RAW',
    '.agents/y',
    ' a',
    'a /b',
  ]
  expect(good.filter((path) => !isReviewPath(path))).toEqual([])
  expect([...bad, `${long}x`].filter(isReviewPath)).toEqual([])
  expect([long, 'é'.repeat(4097)].map(isTrashPath)).toEqual([true, false])
})

it('refuses values that others could read differently, or that nobody would see', () => {
  // The innermost list of nested(16) lies at depth 16, the deepest one allowed.
  const nested = (depth: number): unknown => (depth === 0 ? [] : [nested(depth - 1)])
  expect([nested(16), { a_path: null, n: -3 }].every((value) => isReviewJson(value))).toBe(true)
  const bad = [
    nested(17),
    { n: 0.5 },
    { n: 2 ** 53 },
    { a: { _x: 1 } },
    { a_path: '' },
    [undefined],
  ]
  expect(bad.filter((value) => isReviewJson(value))).toEqual([])
  expect(isIdentifier('00000000-0000-0000-0000-000000000000')).toBe(false)
})

it('reads moments to the millisecond, and none that does not exist', () => {
  const moment = Date.UTC(2026, 0, 2, 3, 4, 5, 123)
  // Digits beyond the millisecond are cut off, not rounded: .123999 gives 123.
  expect(readExactInstant('2026-01-02T03:04:05.123999Z')).toBe(moment)
  expect(readServerTime('2026-01-02T03:04:05.123')).toBe(moment)
  expect(readInstant('2026-01-02T04:04:05.123+01:00')).toBe(moment)
  expect(readExactInstant('2026-01-02T03:04:05.123Z')).toBeNull()
  // Z is appended to a text that already has an offset, and the result matches no instant.
  expect(readServerTime('2026-01-02T04:04:05.123+01:00')).toBeNull()
  expect(['2026-02-30T00:00:00Z', '2026-13-01T00:00:00Z', 'soon'].map(readInstant)).toEqual([
    null,
    null,
    null,
  ])
})
