import { isoTime, SECOND, type DeploymentClock } from './clock.ts'
import type { Person } from './data/people.ts'
import { ApiError } from './http/errors.ts'
import { newId, newSecret } from './ids.ts'

export interface Tokens {
  access_token: string
  refresh_token: string
  expires_in: number
  token_type: 'Bearer'
}

/** One sign-in of one person on one device. */
export interface Grant {
  id: string
  user_id: string
  /** The only refresh token that still works; each use replaces it. */
  refresh_token: string
  started_at: string
}

interface AccessToken {
  userId: string
  grantId: string
  expiresAt: number
  revoked: boolean
}

/** What became of a token that a caller shows. "foreign" was never issued here. */
export type TokenState = 'valid' | 'expired' | 'revoked' | 'foreign'

export interface Sessions {
  signIn(userId: string): Tokens
  /** Exchanges a refresh token, once. Returns whose it was with the new pair. */
  refresh(refreshToken: string): { userId: string; tokens: Tokens }
  signOut(refreshToken: string): void
  inspect(accessToken: string): { state: TokenState; userId: string | null }
  /** Ends every sign-in of a person, as an administrator or a new password does. */
  revokeUser(userId: string): void
  /** Lets a person's access tokens run out now; refreshing still works. */
  expireAccessTokens(userId: string): void
}

/** Keeps sign-ins for the next start, so that nobody has to sign in again. */
export interface GrantStore {
  load(): Grant[]
  save(grants: readonly Grant[]): void
}

export const forgetfulStore: GrantStore = { load: () => [], save: () => undefined }

export function createSessions(
  clock: DeploymentClock,
  people: readonly Person[],
  lifetimeSeconds: () => number,
  store: GrantStore,
): Sessions {
  let grants = store.load()
  const accessTokens = new Map<string, AccessToken>()

  /** Accounts can be deleted, and those made before a restart are gone. */
  const isHere = (userId: string) => people.some(({ id }) => id === userId)

  function issue(grant: Grant): Tokens {
    const expires_in = lifetimeSeconds()
    const access_token = newSecret()
    accessTokens.set(access_token, {
      userId: grant.user_id,
      grantId: grant.id,
      expiresAt: clock.now() + expires_in * SECOND,
      revoked: false,
    })
    store.save(grants)
    return { access_token, refresh_token: grant.refresh_token, expires_in, token_type: 'Bearer' }
  }

  function end(ended: (grant: Grant) => boolean) {
    const gone = new Set(grants.filter(ended).map((grant) => grant.id))
    grants = grants.filter((grant) => !gone.has(grant.id))
    store.save(grants)
    for (const token of accessTokens.values()) if (gone.has(token.grantId)) token.revoked = true
  }

  return {
    signIn(userId) {
      const grant = {
        id: newId(),
        user_id: userId,
        refresh_token: newSecret(),
        started_at: isoTime(clock.now()),
      }
      grants.push(grant)
      return issue(grant)
    },
    refresh(refreshToken) {
      const grant = grants.find((each) => each.refresh_token === refreshToken)
      if (!grant || !isHere(grant.user_id)) {
        throw new ApiError(401, 'This sign-in has ended. Sign in again.', { code: 'invalid_grant' })
      }
      grant.refresh_token = newSecret()
      return { userId: grant.user_id, tokens: issue(grant) }
    },
    signOut: (refreshToken) => end((grant) => grant.refresh_token === refreshToken),
    inspect(accessToken) {
      const token = accessTokens.get(accessToken)
      if (!token || !isHere(token.userId)) return { state: 'foreign', userId: null }
      const expired = token.expiresAt <= clock.now()
      const state = token.revoked ? 'revoked' : expired ? 'expired' : 'valid'
      return { state, userId: token.userId }
    },
    revokeUser: (userId) => end((grant) => grant.user_id === userId),
    expireAccessTokens(userId) {
      for (const token of accessTokens.values()) {
        if (token.userId === userId) token.expiresAt = Math.min(token.expiresAt, clock.now())
      }
    },
  }
}
