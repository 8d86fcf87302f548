/*
 * Cuts a write off after each possible number of storage changes and reads what is left, as the
 * next page would. The loop allows one change more each time, until a write gets through whole.
 */
import { expect, it } from 'vitest'
import { createStoredValues } from '@renderer/kit/lib/storedValues'
import { memoryStorage } from '@renderer/kit/testing/memoryStorage'
import { createTabStorage } from './tabStorage'

const draftsOf = (text: string) => [
  { instanceId: 'northlight', userId: 'maria', chat: 'new', text },
]
/**
 * 26,000 UTF-16 units but 24,000 characters, so it takes two pieces of up to 16,000.
 */
const before = draftsOf('Ask Ines 😀. '.repeat(2000))
/**
 * New words at the start shift all that follows, so no piece of the old version can be used again.
 */
const after = draftsOf(`First, ${before[0]?.text}`)

/** A page that ends after so many changes of what its tab keeps. */
function openPage(kept: Map<string, string>, changes = Infinity) {
  // The page sees all its changes in its own map, but only the first ones reach what is kept.
  // Below zero, at least one was lost.
  let left = changes
  const seen = new Map(kept)
  function change(run: (values: Map<string, string>) => unknown) {
    run(seen)
    if (left > 0) run(kept)
    left -= 1
  }
  const storage = Object.assign(memoryStorage(seen), {
    setItem: (key: string, value: string) => change((values) => values.set(key, value)),
    removeItem: (key: string) => change((values) => values.delete(key)),
  })
  return { ...createTabStorage(createStoredValues(() => storage)), hasEnded: () => left < 0 }
}

it('has the version before or the new one, wherever a page ends while it writes', () => {
  const found: unknown[] = []
  for (let changes = 0, hasEnded = true; hasEnded; changes += 1) {
    const kept = new Map<string, string>()
    openPage(kept).write(before)
    const page = openPage(kept, changes)
    page.read()
    page.write(after)
    hasEnded = page.hasEnded()
    found.push(openPage(kept).read())
    // Nothing of the other version takes room.
    expect([...kept.values()].join('').length).toBeLessThan(40_000)
  }
  const firstNew = found.findIndex((drafts) => JSON.stringify(drafts) === JSON.stringify(after))
  // The list of keys is written after the new pieces, so the earliest cuts must still give the old
  // version.
  expect(firstNew).toBeGreaterThan(1)
  expect(found).toEqual(found.map((_, index) => (index < firstNew ? before : after)))
})
