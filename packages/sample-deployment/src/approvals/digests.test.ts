/*
 * Pins one digest to a fixed value, covering member order, escaped characters, arrays and null.
 */
import { expect, test } from 'vitest'
import { planDigest } from './digests.ts'

test('a digest is the one that any program computes from the same texts', () => {
  expect(planDigest('child', 'intent', { é: '\u001f/', a: [1, null] })).toBe(
    '8c3881e0066f3cebd08ba47bed8c765e5e83df6eeea4db019ac1d89f132364d2',
  )
})
