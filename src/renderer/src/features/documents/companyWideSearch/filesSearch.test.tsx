/*
 * Runs the preference hook against a faked deployment and a faked roster, which the tests steer
 * while the hook is mounted. The stubbed fetch reads `eligible` and `isAway` anew at each request,
 * so a test flips one and advances the clock by a poll interval to have it noticed. `push` sends
 * another roster to the subscription that forgets preferences.
 */
import { act, renderHook } from '@testing-library/react'
import type { PublicRoster } from '@shared/bridge'
import { createTestClock } from '@shared/testing/testClock'
import { testSession } from '@shared/testing/testSession'
import { beforeEach, expect, it, vi } from 'vitest'
import { createInstanceRoster } from '@renderer/services/session/instanceRoster'
import { filesPreferenceScopeKey } from '@renderer/services/session/scopeKeys'
import { testConnection } from '@renderer/services/session/testing/signIn'
import { forgetSearchWithDeployments, useFilesSearchController } from './filesSearch'

const clock = createTestClock()
let eligible: boolean
let isAway: boolean
/**
 * Assigned when the roster subscribes, so a test can call it only after openWindow.
 */
let push: (...instanceIds: string[]) => void

beforeEach(() => {
  eligible = true
  isAway = false
  localStorage.clear()
  vi.stubGlobal('fetch', async () =>
    isAway
      ? new Response('', { status: 503 })
      : Response.json({ companyWideSearch: { supported: true, eligible } }),
  )
})
const rosterOf = (...ids: string[]): PublicRoster => ({
  instances: ids.map((id) => ({ id, baseUrl: '', displayName: id, logoUrl: null, signedIn: true })),
  activeId: null,
  activeAccessToken: null,
  activeIdentity: null,
})

/**
 * The connection stays the same over rerenders. Only the scope key changes with the instance and
 * the person, and whatever a rerender leaves out falls back to a and maria.
 */
function openWindow() {
  const refuse = () => Promise.reject(new Error('Not needed.'))
  const roster = createInstanceRoster({
    instances: {
      list: async () => rosterOf('a', 'b'),
      onChanged(listener) {
        push = (...ids) => act(() => listener(rosterOf(...ids)))
        return () => undefined
      },
      add: refuse,
      switch: refuse,
      signOut: refuse,
    },
    events: { onFrame: () => () => undefined },
  })
  roster.start()
  forgetSearchWithDeployments(roster)
  const connection = testConnection(testSession('https://a.example/v1'), { clock })
  return renderHook(
    ({ instance = 'a', person = 'maria' }) =>
      useFilesSearchController(connection, filesPreferenceScopeKey(instance, null, person)),
    { initialProps: {} as { instance?: string; person?: string } },
  )
}
/**
 * Scope keys are stored percent-encoded: b::maria stands there as b%3A%3Amaria.
 */
const stored = () => Object.keys(localStorage).map(decodeURIComponent)

it('searches everywhere for whoever wants it, where the deployment lets them', async () => {
  const { result, rerender } = openWindow()
  const isOn = () => result.current.filesCompanyWideSearch
  await expect.poll(() => result.current.filesCompanyWideSearchAvailable).toBe(true)
  act(() => result.current.setFilesCompanyWideSearch(true))
  expect(isOn()).toBe(true)
  rerender({ person: 'ines' })
  expect(isOn()).toBe(false)
  rerender({})
  expect(isOn()).toBe(true)

  // The 120 s span two poll intervals, but a 503 is no refusal: the last answer holds and so does
  // the choice.
  isAway = true
  await act(() => clock.advance(120_000))
  expect(isOn()).toBe(true)
  isAway = false

  // A clear no drops the choice for good, so being allowed again does not switch it back on.
  eligible = false
  await act(() => clock.advance(60_000))
  await expect.poll(() => result.current.filesCompanyWideSearchAvailable).toBe(false)
  eligible = true
  await act(() => clock.advance(60_000))
  await expect.poll(() => result.current.filesCompanyWideSearchAvailable).toBe(true)
  expect(isOn()).toBe(false)
})

it('forgets what people wanted on a deployment that they leave for good', async () => {
  const { result, rerender } = openWindow()
  await expect.poll(() => result.current.filesCompanyWideSearchAvailable).toBe(true)
  // Leaves three stored choices: two on a and one on b.
  for (const scope of [{}, { person: 'ines' }, { instance: 'b' }]) {
    rerender(scope)
    act(() => result.current.setFilesCompanyWideSearch(true))
  }
  // The subscriber compares each roster with the one before, so a has to be listed first for its
  // absence to count.
  push('a', 'b')
  push('b')
  expect(stored()).toEqual(['loomwell.files.companyWideSearch.v1.b::maria'])
})
