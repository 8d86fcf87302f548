import { expect, it } from 'vitest'
import { read, write, type PageMessage } from './wire'

const carry = (...args: unknown[]) => {
  const message: PageMessage = ['note', 'channel', ...args]
  const [, , ...arrived] = read(new Uint8Array(Buffer.concat(write(message)))) as unknown[]
  return arrived
}

it('carries bytes wherever they stand in a message, and whatever holds them', () => {
  const all = Uint8Array.from([0, 1, 2, 3, 4, 5, 6, 7])
  const sound = new Int16Array(all.buffer, 2, 2)
  expect(carry(all, { name: 'é\0\ud800', parts: [Buffer.from(all), sound, all.buffer] })).toEqual([
    all,
    { name: 'é\0\ud800', parts: [all, Uint8Array.from([2, 3, 4, 5]), all] },
  ])
})

it('refuses a record that never ends', () => {
  const circle: Record<string, unknown> = {}
  circle.self = circle
  expect(() => carry(circle)).toThrow()
})
