import { filledText, having, nullable, number, text } from '@shared/json/checks'
import type { StoredValues } from '@renderer/kit/lib/storedValues'
import type { AuthTokens, CurrentUser } from './authRecords'
import { parseCurrentUser } from './parseCurrentUser'

/** A sign-in with the deployment that issued its tokens, so that no other one ever sees them. */
export interface KeptSignIn {
  origin: string
  tokens: AuthTokens
  /** Null in records of older versions. */
  user: CurrentUser | null
  /** In milliseconds since the epoch; null where nobody noted it. */
  issuedAt: number | null
}

/** The one sign-in that a page keeps. */
export interface SignInRecord {
  read(): KeptSignIn | null
  /** Returns whether it is kept now. */
  write(signIn: KeptSignIn): boolean
  clear(): void
  /** Hears when somebody logs out on another page of this browser. Returns a function that ends this. */
  onClearedElsewhere(listener: () => void): () => void
  /** Runs while no other page of this browser renews the sign-in. */
  whileRenewing<T>(run: () => Promise<T>): Promise<T>
}

const AUTH_KEY = 'loomwell.auth.v1'

const isRecord = having(
  {
    access_token: filledText,
    expires_in: number,
    token_type: filledText,
    refresh_token: text,
    origin: filledText,
  },
  { issued_at: nullable(number) },
)

/** Outlives the page, and is shared by every page of this browser. */
export function storedSignIn(values: StoredValues): SignInRecord {
  function read(): KeptSignIn | null {
    const kept = values.readJson(AUTH_KEY)
    if (!isRecord(kept)) return null
    const { access_token, expires_in, token_type, refresh_token, origin, issued_at = null } = kept
    return {
      origin,
      tokens: { access_token, expires_in, token_type, refresh_token },
      user: parseCurrentUser('user' in kept ? kept.user : null),
      issuedAt: issued_at,
    }
  }
  return {
    read,
    write({ tokens, origin, user, issuedAt }) {
      const { access_token, expires_in, token_type, refresh_token } = tokens
      const kept = { access_token, expires_in, token_type, refresh_token, origin }
      values.writeJson(AUTH_KEY, { ...kept, issued_at: issuedAt, user })
      return read()?.tokens.access_token === access_token
    },
    clear: () => values.remove(AUTH_KEY),
    onClearedElsewhere: (listener) => values.onRemovedElsewhere(AUTH_KEY, listener),
    whileRenewing: (run) => values.withLock(AUTH_KEY, run),
  }
}
