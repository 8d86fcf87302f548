import { filledText, having, number, text, type Check } from '@shared/json/checks'
import type { StoredValues } from '@renderer/kit/lib/storedValues'
import type { AuthTokens } from './authRecords'

/** Tokens with the deployment that issued them, so that no other one ever sees them. */
export interface KeptTokens extends AuthTokens {
  origin: string
}

/** The one sign-in that a page keeps. */
export interface SignInRecord {
  read(): KeptTokens | null
  /** Answers whether it is kept now. */
  write(tokens: KeptTokens): boolean
  clear(): void
  /** Hears when somebody logs out on another page of this browser. Answers what ends that. */
  onClearedElsewhere(listener: () => void): () => void
}

const AUTH_KEY = 'loomwell.auth.v1'

const isKeptTokens: Check<KeptTokens> = having({
  access_token: filledText,
  expires_in: number,
  token_type: filledText,
  refresh_token: text,
  origin: filledText,
})

/** Outlives the page, and is shared by every page of this browser. */
export function storedSignIn(values: StoredValues): SignInRecord {
  const read = () => {
    const kept = values.readJson(AUTH_KEY)
    return isKeptTokens(kept) ? kept : null
  }
  return {
    read,
    write({ access_token, expires_in, token_type, refresh_token, origin }) {
      values.writeJson(AUTH_KEY, { access_token, expires_in, token_type, refresh_token, origin })
      return read()?.access_token === access_token
    },
    clear: () => values.remove(AUTH_KEY),
    onClearedElsewhere: (listener) => values.onRemovedElsewhere(AUTH_KEY, listener),
  }
}
