import { act, render } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { Router, useLocation } from '@renderer/kit/router/Router'
import { createMemoryHistory } from '@renderer/kit/router/pageHistory'
import { WindowErrorBoundary } from './PageErrorBoundary'

function Page() {
  const { pathname } = useLocation()
  if (pathname === '/broken') throw new Error('No such colour')
  return pathname
}

it('leads on from a page that cannot be drawn', () => {
  vi.spyOn(console, 'error').mockReturnValue()
  const history = createMemoryHistory('/inbox')
  const { container } = render(
    <Router history={history}>
      <WindowErrorBoundary>
        <Page />
      </WindowErrorBoundary>
    </Router>,
  )
  act(() => history.navigate('/broken'))
  expect(container.textContent).toContain('No such colour')
  act(() => history.navigate(-1))
  expect(container.textContent).toBe('/inbox')
})
