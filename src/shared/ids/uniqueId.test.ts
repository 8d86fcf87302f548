import { expect, it } from 'vitest'
import { uniqueId } from './uniqueId'
import { isRfc4122Uuid } from './uuid'

it('makes UUIDs that every deployment accepts, each only once', () => {
  const ids = Array.from({ length: 100 }, uniqueId)
  expect(ids.every(isRfc4122Uuid)).toBe(true)
  expect(new Set(ids).size).toBe(100)
})
