/*
 * Draws OAuthCallback in a router with an in-memory history and checks the address it leaves for.
 * The cases cover a complete answer, a refused one, an incomplete one, a failed exchange and a
 * person without a connection. They share comeBack, which starts at /callback with the given query
 * and resolves once the page has moved on.
 */
import { cleanup, render } from '@testing-library/react'
import { StrictMode } from 'react'
import { expect, it, vi } from 'vitest'
import { testSession } from '@shared/testing/testSession'
import { Router, Routes } from '@renderer/kit/router/Router'
import { createMemoryHistory } from '@renderer/kit/router/pageHistory'
import { ConnectionContext } from '@renderer/services/session/connection'
import { testConnection } from '@renderer/services/session/testing/signIn'
import { AuthProvider, type Auth } from '../useAuth'
import { OAuthCallback } from './OAuthCallback'

const connection = testConnection(testSession('http://deployment.test/v1'))

/** Comes back from a provider with this query, and answers where the person goes from there. */
function comeBack(query: string, exchange = vi.fn(), isSignedIn = true) {
  const flow = {
    finishing: 'Finishing…',
    failed: 'It failed.',
    incomplete: 'Missing parameters.',
    settings: { path: '/settings', outcome: 'google' },
    exchange,
  }
  const history = createMemoryHistory(`/callback${query}`)
  // In development StrictMode runs the effects of a new component twice, which would send the code
  // twice if the page did not remember the query it has sent.
  render(
    <StrictMode>
      <ConnectionContext value={isSignedIn ? connection : null}>
        <AuthProvider value={{ authReady: true } as Auth}>
          <Router history={history}>
            <Routes routes={[{ path: 'callback', element: <OAuthCallback flow={flow} /> }]} />
          </Router>
        </AuthProvider>
      </ConnectionContext>
    </StrictMode>,
  )
  // The failing expect makes waitFor try again until the effect and the exchange have led away
  // from /callback.
  return vi.waitFor(() => {
    const { pathname, search } = history.store.getState()
    expect(pathname).not.toBe('/callback')
    return pathname + search
  })
}

it('hands a code over only once, however often the page is drawn', async () => {
  // A second exchange would be rejected, so a repeated call could also show up as google=error in
  // the address.
  const exchange = vi
    .fn()
    .mockResolvedValueOnce('"Files & more" is authorized.')
    .mockRejectedValue(new Error('The code has been used.'))
  const address = await comeBack('?code=c1&state=s1', exchange)
  expect(exchange).toHaveBeenCalledExactlyOnceWith(connection.transport, 'c1', 's1')
  expect(address).toBe(
    '/settings?google=success&message=%22Files%20%26%20more%22%20is%20authorized.',
  )
})

// In the first row the provider's error wins although code and state are there; in the second the
// state is missing.
it.each([
  ['?error=access_denied&code=c1&state=s1', '/settings?google=error&message=access_denied'],
  ['?code=c1', '/settings?google=error&message=Missing%20parameters.'],
])('asks the deployment nothing for %s', async (query, address) => {
  const exchange = vi.fn()
  expect(await comeBack(query, exchange)).toBe(address)
  expect(exchange).not.toHaveBeenCalled()
})

it('takes a failure along to the settings, and strangers to the sign-in', async () => {
  // formatLoomwellError puts "Server Error: " before the text, which is why the address has more
  // than the message thrown here.
  const refuse = vi.fn().mockRejectedValue(new Error('The code has expired.'))
  expect(await comeBack('?code=c1&state=s1', refuse)).toBe(
    '/settings?google=error&message=Server%20Error%3A%20The%20code%20has%20expired.',
  )
  // Takes the first page down before the second is drawn without a connection.
  cleanup()
  expect(await comeBack('?code=c1&state=s1', refuse, false)).toBe('/?login=1&redirect=%2Fsettings')
})
