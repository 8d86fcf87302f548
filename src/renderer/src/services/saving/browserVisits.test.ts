/*
 * Overlaps three visits under one name and ends them out of order, to show whose ending reaches
 * the caller.
 */
import { expect, it } from 'vitest'
import { type BrowserVisits, createBrowserVisits } from './browserVisits'

/** Sends the person to their browser. */
function begin(visits: BrowserVisits) {
  let resolve = (_account: string) => {}
  let reject = (_failure: Error) => {}
  const ending = new Promise<string>((...ends) => ([resolve, reject] = ends))
  return { outcome: visits.run('google', () => ending), resolve, reject }
}

it('counts whatever succeeds, and only the failure of the newest visit', async () => {
  const visits = createBrowserVisits()
  const [first, second, third] = [begin(visits), begin(visits), begin(visits)]
  second.reject(new Error('timed out'))
  expect(await second.outcome).toBeNull()
  expect(visits.isUnderWay('google')).toBe(true)
  first.resolve('account')
  expect(await first.outcome).toBe('account')
  // Though the newest, the third visit fails quietly: the success of the first has already removed
  // the entry for 'google', so its signal no longer matches. The later 'denied' has no such
  // success before it and is thrown.
  third.reject(new Error('timed out'))
  expect(await third.outcome).toBeNull()
  expect(visits.isUnderWay('google')).toBe(false)
  await expect(visits.run('google', () => Promise.reject(new Error('denied')))).rejects.toThrow(
    'denied',
  )
})
