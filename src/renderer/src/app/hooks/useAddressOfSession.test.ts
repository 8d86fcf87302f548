import { expect, it } from 'vitest'
import { addressAfterChange } from './useAddressOfSession'

it.each([
  // A workflow of the deployment before does not exist on the next one.
  ['/workflows/theirs', undefined, '/workflows'],
  ['/workflows/theirs/runs/one', '/inbox', '/workflows'],
  ['/workflows', '/workflows/mine?view=log', '/workflows/mine?view=log'],
  ['/workflows', undefined, null],
  ['/inbox', '/workflows/mine', null],
  ['/settings', '/workflows/mine', null],
])('goes on from %s of another session, last at %s, at %s', (pathname, own, next) => {
  expect(addressAfterChange(pathname, own)).toBe(next)
})
