/*
 * Checks that a query changed behind open settings stays on the page's own address, and reaches
 * the window's address only after the settings are closed.
 */
import { act, renderHook } from '@testing-library/react'
import { expect, it } from 'vitest'
import { createMemoryHistory } from './pageHistory'
import { PageRouter, Router, useSearchParams } from './Router'

it('leads nobody back to a page whose query changes behind their settings', () => {
  const history = createMemoryHistory('/calendar?conversation=7')
  const address = () => history.store.getState().pathname + history.store.getState().search
  const { result } = renderHook(useSearchParams, {
    wrapper: ({ children }) => (
      <Router history={history}>
        <PageRouter>{children}</PageRouter>
      </Router>
    ),
  })
  const forget = () => act(() => result.current[1]({}, { replace: true }))
  // Settings cover the page only while they carry the key of the visit below them; the change then
  // waits and is replayed on going back.
  const { key: settingsReturnKey } = history.store.getState()
  act(() => history.navigate('/settings?section=apps', { state: { settingsReturnKey } }))
  forget()
  expect(address()).toBe('/settings?section=apps')
  act(() => history.navigate(-1))
  forget()
  expect(address()).toBe('/calendar')
})
