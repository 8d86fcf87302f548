/*
 * Holds indentJson to what JSON.stringify gives with two blanks, for compact and for indented
 * input, and then to what parsing or unlimited indenting would spoil.
 */
import { expect, it } from 'vitest'
import { indentJson } from './indentJson'

it.each([
  { a: [1, { b: null }, [], {}], 'c: "{d}, \\"': '  [e] ' },
  [' ', '\\', '"', '\n', true, -2.5e-7],
])('lays out %j as everybody does', (value) => {
  const asExpected = JSON.stringify(value, null, 2)
  expect(indentJson(JSON.stringify(value))).toBe(asExpected)
  expect(indentJson(asExpected)).toBe(asExpected)
})

it('keeps every digit', () => {
  expect(indentJson('{"order":12345678901234567890,"price":1.10}')).toBe(
    '{\n  "order": 12345678901234567890,\n  "price": 1.10\n}',
  )
})

// The text has 32,000 characters, so up to 3.2 million may come out; blanks that grew with all
// 16,000 levels would far exceed that.
it('makes no huge text of a small one', () => {
  const text = '['.repeat(16_000) + ']'.repeat(16_000)
  expect(indentJson(text).length).toBeLessThan(100 * text.length)
})
