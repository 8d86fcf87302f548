/*
 * Pins down when notices leave the store and when its listeners hear of it. The test clock moves
 * by hand, so each limit is checked one millisecond before it and right at it.
 */
import { createTestClock } from '@shared/testing/testClock'
import { describe, expect, it, vi } from 'vitest'
import { createToastStore } from './toastStore'

/**
 * Each test gets its own clock and store, so no timer or notice carries over. Messages are read
 * afresh at each call.
 */
function setUp() {
  const clock = createTestClock()
  const store = createToastStore(clock)
  return { clock, store, messages: () => store.getToasts().map((toast) => toast.message) }
}

describe('toast store', () => {
  it('removes each notice in its own time and keeps a loading one', async () => {
    const { clock, store, messages } = setUp()
    store.loading('Uploading')
    store.info('Saved')
    await clock.advance(2000)
    store.success('Moved', { duration: 10_000 })
    store.error('Stays', { duration: null })
    // 2000 + 1999 = 3999 ms since "Saved" appeared, one short of the default 4000.
    await clock.advance(1999)
    expect(messages()).toEqual(['Uploading', 'Saved', 'Moved', 'Stays'])
    await clock.advance(1)
    expect(messages()).toEqual(['Uploading', 'Moved', 'Stays'])
    // "Moved" was due at 2000 + 10,000 = 12,000 ms. The other two have a duration of null, and
    // therefore no timer.
    await clock.advance(60_000)
    expect(messages()).toEqual(['Uploading', 'Stays'])
  })

  it('counts the time of an update from the update, and none when the update names none', async () => {
    const { clock, store, messages } = setUp()
    const upload = store.loading('Uploading')
    // The patch names no duration, so the null of the loading notice stays, although the variant
    // is now another.
    store.update(upload, { variant: 'success', message: 'Uploaded' })
    await clock.advance(60_000)
    expect(messages()).toEqual(['Uploaded'])
    // The 4000 ms run from here, not from when the notice was first shown.
    store.update(upload, { duration: 4000 })
    await clock.advance(3999)
    expect(messages()).toEqual(['Uploaded'])
    await clock.advance(1)
    expect(messages()).toEqual([])
  })

  it('tells nobody when nothing changed', () => {
    const { clock, store } = setUp()
    const gone = store.info('Saved')
    store.dismiss(gone)
    const listener = vi.fn()
    // Subscribed after the first dismissal, which did change the list and would have been heard.
    store.subscribe(listener)
    store.dismiss(gone)
    store.update(gone, { message: 'Too late', duration: 100 })
    expect(listener).not.toHaveBeenCalled()
    // Neither the dismissed notice nor the late update with its duration of 100 leaves a timer
    // behind.
    expect(clock.pending()).toEqual([])
  })
})
