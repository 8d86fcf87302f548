/*
 * Checks where somebody ends up when the session changes while the address may belong to the one
 * before. The table tests the bare decision; the last test runs the hook with a real router and a
 * history in memory.
 */
import { testSession } from '@shared/testing/testSession'
import { act, renderHook } from '@testing-library/react'
import { createMemoryHistory } from '@renderer/kit/router/pageHistory'
import { Router } from '@renderer/kit/router/Router'
import { expect, it } from 'vitest'
import { addressAfterChange, useAddressOfSession } from './useAddressOfSession'

// The columns are the current path, the last address known for the new session, and the address to
// go to, where null means staying.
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

it('leaves a workflow of the deployment before also for those who change it in the settings', () => {
  const history = createMemoryHistory('/workflows/theirs')
  const address = () => history.store.getState().pathname
  const { rerender } = renderHook(useAddressOfSession, {
    initialProps: testSession('https://a.example/v1'),
    wrapper: ({ children }) => <Router history={history}>{children}</Router>,
  })
  const { key: settingsReturnKey } = history.store.getState()
  // Settings carry the key of the entry they were opened from, here the workflow's.
  act(() => history.navigate('/settings', { state: { settingsReturnKey } }))
  rerender({ ...testSession('https://b.example/v1'), instanceId: 'instance-2' })
  expect(address()).toBe('/settings')
  act(() => history.navigate(-1))
  // Going back would have led to /workflows/theirs; the list takes its place.
  expect(address()).toBe('/workflows')
})
