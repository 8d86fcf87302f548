import { expect, it } from 'vitest'
import { overlapLength } from './overlap'

it.each([
  ['Hello world', 'world!', 5],
  ['Hello world', 'world', 5],
  ['abcab', 'xab', 0],
])('finds how much of the end of %j begins %j', (held, next, length) => {
  expect(overlapLength(held, next)).toBe(length)
})

it('agrees with comparing every length', () => {
  const texts = ['', ...Array.from({ length: 127 }, (_, n) => (n + 1).toString(2).slice(1))]
  const compared = (held: string, next: string) => {
    let length = Math.min(held.length, next.length)
    while (!held.endsWith(next.slice(0, length))) length -= 1
    return length
  }
  for (const held of texts) {
    for (const next of texts) expect(overlapLength(held, next)).toBe(compared(held, next))
  }
})
