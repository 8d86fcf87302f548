/*
 * Runs the people search against a sample deployment, with a test clock in place of real time. The
 * clock decides when the typing pause ends, while answers arrive on their own, so the tests
 * advance the one and poll for the other. Recorded traffic shows which searches were really sent,
 * and planted faults stand for refusals.
 */
import type { SampleDeployment } from '@loomwell/sample-deployment'
import { startDeployment } from '@shared/testing/startDeployment'
import { createTestClock, type TestClock } from '@shared/testing/testClock'
import { beforeEach, expect, it } from 'vitest'
import { signInTo, testConnection } from '@renderer/services/session/testing/signIn'
import { createPeopleSearch, isWaiting, matchingPeople } from './createPeopleSearch'

const PEOPLE = '/v1/access/people'

let deployment: SampleDeployment
let clock: TestClock
beforeEach(async () => {
  deployment = await startDeployment()
  clock = createTestClock()
})

/**
 * Starts a search at once, as the hook does on mount, so each test begins with one request under
 * way.
 */
function begin(isAdministrator = false) {
  const search = createPeopleSearch(
    testConnection(signInTo(deployment).session, { clock }),
    isAdministrator,
  )
  search.start()
  const settled = () => expect.poll(() => isWaiting(search.store.getState())).toBe(false)
  const names = () =>
    matchingPeople(search.store.getState(), 5, () => true).map(({ full_name }) => full_name)
  return { search, settled, names }
}
const searchedTexts = () =>
  deployment.traffic.to('GET', PEOPLE).map(({ query }) => Object.fromEntries(query).q)

// The texts come 200 ms apart, less than the pause of 250 ms, so each one cancels the timer of the
// one before.
it('searches once people pause, and shows nobody from an older search', async () => {
  const { search, settled, names } = begin()
  await settled()
  for (const text of ['T', 'To', 'Tom']) {
    search.type(text)
    await clock.advance(200)
  }
  // 200 ms after "Tom" nothing has been sent for it, yet the text already differs from what was
  // searched, and that counts as waiting.
  expect(isWaiting(search.store.getState())).toBe(true)
  // These 50 ms complete the 250 and send "Tom". "MARIA" is typed right after, so an answer for
  // "Tom" must not show.
  await clock.advance(50)
  search.type('MARIA')
  await clock.advance(250)
  await settled()
  expect(names()).toEqual(['Maria Lindqvist'])
  // "T" and "To" were never sent. The first entry is the search from the start, which carries no
  // q.
  expect(searchedTexts()).toEqual([undefined, 'Tom', 'MARIA'])
})

it('says that the search is not available, and goes on asking', async () => {
  deployment.faults.add({ path: PEOPLE, answer: { status: 503 } })
  const { search, names } = begin()
  await expect.poll(() => search.store.getState().error).toContain('Server Error')
  // The next attempt waits on the test clock, so without this step the people would not arrive.
  await clock.advance(2000)
  await expect.poll(names).not.toEqual([])
  expect(search.store.getState().error).toBe('')
})

it('takes a failure back as soon as somebody searches again', async () => {
  deployment.faults.add({ path: PEOPLE, answer: { status: 403 } })
  const { search } = begin()
  await expect.poll(() => search.store.getState().error).not.toBe('')
  search.retry()
  // Checked without waiting: a new search clears the error in the same step that starts it, before
  // any answer.
  expect(search.store.getState().error).toBe('')
})

it.each([
  [true, 1],
  [false, 0],
])('without a directory only administrators see all accounts (%s)', async (isAdmin, count) => {
  // Two accounts are on offer, one of them inactive. An administrator is expected to get one
  // person, anybody else none.
  deployment.settings.accessManagement = 'absent'
  deployment.faults.add({
    path: '/v1/admin/users',
    answer: {
      status: 200,
      body: [
        { id: 'a', email: 'ann@northlight.example', role: 'user', is_active: true },
        { id: 'b', email: 'bob@northlight.example', role: 'user', is_active: false },
      ],
    },
  })
  const { settled, names } = begin(isAdmin)
  await settled()
  expect(names()).toHaveLength(count)
})
