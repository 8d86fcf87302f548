import { cleanup, render, screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import { type Auth, AuthProvider } from '@renderer/features/signIn'
import { Router, Routes } from '@renderer/kit/router/Router'
import { createMemoryHistory } from '@renderer/kit/router/pageHistory'
import { WorkflowCapabilitiesProvider } from '@renderer/services/session/workflowCapabilities'
import { RequireAuth } from './RequireAuth'

const signedIn = { authReady: true, isLoggedIn: true }
const signedOut = { authReady: true, isLoggedIn: false }

/** Goes to the page and answers where the person ends up, and what they see there. */
function visit(address: string, auth: typeof signedIn, hasWorkflows: boolean | null = true) {
  const capabilities = { hasCommandCentre: false, hasReviews: false, protocol: 2 } as const
  const element = (
    <RequireAuth>
      <p>The page</p>
    </RequireAuth>
  )
  const history = createMemoryHistory(address)
  render(
    <WorkflowCapabilitiesProvider
      value={hasWorkflows === null ? null : { hasWorkflows, ...capabilities }}
    >
      <AuthProvider value={auth as Auth}>
        <Router history={history}>
          <Routes
            routes={['inbox', 'workflows/:id'].map((path) => ({ path, element }))}
            otherwise={<p>The start</p>}
          />
        </Router>
      </AuthProvider>
    </WorkflowCapabilitiesProvider>,
  )
  const { pathname, search } = history.store.getState()
  return { address: pathname + search, text: document.body.textContent }
}

it('keeps pages for signed-in people, and brings others back after signing in', () => {
  expect(visit('/inbox?open=1', signedIn).text).toBe('The page')
  cleanup()
  expect(visit('/inbox?open=1', signedOut)).toEqual({
    address: '/?login=1&redirect=%2Finbox%3Fopen%3D1',
    text: 'The start',
  })
  cleanup()
  expect(visit('/inbox', { ...signedOut, authReady: false }).text).toBe('Checking your session…')
})

it('shows workflows only where the deployment has them', () => {
  expect(visit('/workflows/7', signedIn, null).text).toBe('Checking Workflow availability…')
  cleanup()
  expect(visit('/workflows/7', signedIn, false).address).toBe('/')
  cleanup()
  visit('/workflows/7', signedIn)
  expect(screen.getByText('The page')).toBeDefined()
})
