import type { Session } from '../session'

export interface TestSession extends Session {
  /** Replaces the token, as a renewal does. */
  renewToken(): void
  /** What happens when the user signs out or the window changes to another deployment. */
  end(): void
}

export function testSession(apiBase: string): TestSession {
  const life = new AbortController()
  let renewals = 0
  return {
    instanceId: 'instance-1',
    apiBase,
    userId: 'user-1',
    accessToken: () => `token-${renewals}`,
    signal: life.signal,
    renewToken: () => void (renewals += 1),
    end: () => life.abort(),
  }
}
