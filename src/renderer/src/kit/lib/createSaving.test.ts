/*
 * Runs saves against a test clock and a toast store, and checks where an outcome shows: in the
 * returned boolean, in the state and in the toasts. Each test starts with somebody attending, so
 * messages stay in the state until leave is called. The list below plays a server that can keep an
 * entry and still fail to answer, which is the case that hasArrived has to settle.
 */
import { createTestClock } from '@shared/testing/testClock'
import { expect, it } from 'vitest'
import { createToastStore } from '../toasts/toastStore'
import { createSaving, type SaveOptions } from './createSaving'

function begin() {
  const clock = createTestClock()
  const toasts = createToastStore(clock)
  const saving = createSaving(clock, toasts)
  const leave = saving.attend()
  const told = () => toasts.getToasts().map(({ message }) => message)
  return { clock, saving, leave, told, state: saving.store.getState }
}
const fails = (message: string) => () => Promise.reject(new Error(message))
/**
 * Only a time limit ends a save that waits for this.
 */
const never = () => new Promise(() => undefined)

it('saves one thing at a time and says why it failed', async () => {
  const { saving, state, told } = begin()
  const sent: string[] = []
  const write = (what: string) => () => Promise.resolve(sent.push(what))
  // The first call sets isSaving before it waits for anything, so the second returns false and
  // sends nothing.
  expect(await Promise.all([saving.save(write('a')), saving.save(write('b'))])).toEqual([
    true,
    false,
  ])
  expect(sent).toEqual(['a'])
  expect(await saving.save(fails('taken'), { failure: 'Could not save.' })).toBe(false)
  expect(state()).toEqual({ isSaving: false, error: 'Could not save.', notice: '' })
  await saving.save(write('c'), { subject: 'Account' })
  expect(state()).toEqual({ isSaving: false, error: '', notice: 'Account saved.' })
  expect(told()).toEqual([])
})

it('tells whoever has left how it ended, unless the end was wanted', async () => {
  const { clock, saving, leave, told, state } = begin()
  const late = saving.save(never, { subject: 'Account', limitMs: 30_000 })
  leave()
  await clock.advance(30_000)
  expect(await late).toBe(false)
  await saving.save(() => Promise.resolve(), { subject: 'Role', done: 'Role removed.' })
  // An AbortError gives an empty message: the error stays empty and no toast appears.
  await saving.save(() => Promise.reject(new DOMException('signed out', 'AbortError')), {
    subject: 'Role',
  })
  // A failure gets the subject in front, while a done text stands as it is.
  expect(told()).toEqual(['Account: No answer came in time.', 'Role removed.'])
  expect(state().error).toBe('')
})

it('repeats no secret, neither on the page nor in a toast', async () => {
  const { saving, leave, told, state } = begin()
  const options = { subject: 'GitHub', secrets: ['tok-1'] }
  await saving.save(fails('Unknown token tok-1'), options)
  expect(state().error).toBe('Unknown token [redacted]')
  leave()
  await saving.save(fails('Unknown token tok-1'), options)
  expect(told()).toEqual(['GitHub: Unknown token [redacted]'])
})

/** A server that keeps what it gets, whatever it answers. */
function createList() {
  const entries: string[] = []
  let isAway = false
  return {
    entries,
    setAway: (next: boolean) => {
      isAway = next
    },
    add: (entry: string) => () => {
      // Kept before the answer is chosen, so the entry is there even when the call rejects.
      entries.push(entry)
      return isAway ? Promise.reject(new Error('no answer')) : Promise.resolve()
    },
    looksFor: (entry: string): SaveOptions => ({
      failure: 'Could not save.',
      hasArrived: () =>
        isAway ? Promise.reject(new Error('no answer')) : Promise.resolve(entries.includes(entry)),
    }),
  }
}

it('adds nothing twice after a lost answer', async () => {
  const { saving } = begin()
  const { entries, setAway, add, looksFor } = createList()
  // The entry is kept, but both the answer and the look for it fail, so the outcome stays open for
  // the next attempt.
  setAway(true)
  expect(await saving.save(add('Weekly'), looksFor('Weekly'))).toBe(false)
  // Nobody can look yet, so nothing is sent.
  expect(await saving.save(add('Weekly'), looksFor('Weekly'))).toBe(false)
  setAway(false)
  // The look now finds the entry of the first attempt, which counts as saved without another
  // write.
  expect(await saving.save(add('Weekly'), looksFor('Weekly'))).toBe(true)
  expect(entries).toEqual(['Weekly'])

  // Another one is sent, whatever has become of the first.
  setAway(true)
  await saving.save(add('Monthly'), looksFor('Monthly'))
  setAway(false)
  // The open outcome is that of Monthly, but the look asks for Yearly, finds nothing and lets the
  // write go out.
  expect(await saving.save(add('Yearly'), looksFor('Yearly'))).toBe(true)
  expect(entries).toEqual(['Weekly', 'Monthly', 'Yearly'])
})

it('finds at once that a change has arrived whose answer was lost', async () => {
  const { saving } = begin()
  const { entries, looksFor } = createList()
  const write = () => {
    entries.push('Weekly')
    return Promise.reject(new Error('connection lost'))
  }
  expect(await saving.save(write, looksFor('Weekly'))).toBe(true)
  // Here isUnknown rules out that the change took effect, so the failure stands without a look.
  expect(await saving.save(fails('refused'), { ...looksFor('x'), isUnknown: () => false })).toBe(
    false,
  )
})
