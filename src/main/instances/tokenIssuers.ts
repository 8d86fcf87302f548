import { isRecord } from '@shared/json/records'

/** Remembers which deployment issued a token, so that none is sent to or stored for another one. */
export interface TokenIssuers {
  /** Notes the tokens of a sign-in or refresh answer; other answers have none. */
  note(apiBase: string, answer: unknown): void
  /** Whether the token is known to belong to another deployment. */
  isForeign(token: unknown, apiBase: string): boolean
}

/** Tokens outlive their use by far less than it takes to receive this many. */
const REMEMBERED_TOKENS = 500

export function createTokenIssuers(): TokenIssuers {
  const issuers = new Map<unknown, string>()
  return {
    note(apiBase, answer) {
      if (!isRecord(answer) || !isRecord(answer.tokens)) return
      const { access_token, refresh_token } = answer.tokens
      for (const token of [access_token, refresh_token]) {
        if (typeof token !== 'string' || !token) continue
        issuers.delete(token)
        issuers.set(token, apiBase)
      }
      for (const token of issuers.keys()) {
        if (issuers.size <= REMEMBERED_TOKENS) break
        issuers.delete(token)
      }
    },
    isForeign: (token, apiBase) => (issuers.get(token) ?? apiBase) !== apiBase,
  }
}
