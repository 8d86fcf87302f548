import { latest } from '@shared/async/latest'
import {
  INVALID_GRANT_RETRY_DELAY_MS,
  isInvalidGrant,
  refreshBackoffMs,
  refreshIntervalMs,
  shouldRetryInvalidGrant,
} from '@shared/signIn/refreshRules'
import type { Clock } from '@shared/time/clock'
import type { AuthResponse } from './authRecords'
import type { KeptTokens, SignInRecord } from './signInRecord'

/** The sign-in of a web page, which keeps and renews it itself. In the program the main process does. */
export interface OwnSignIn {
  /**
   * Takes up what was kept for the deployment. Null when that is nothing, or when the deployment does
   * not renew it now.
   */
  restore(origin: string, signal: AbortSignal): Promise<AuthResponse | null>
  /** Keeps a new sign-in. Answers false when the browser refuses to. */
  keep(origin: string, response: AuthResponse): boolean
  /**
   * Renews it before its time, unless the deployment has just refused that. Does not fail: what cannot be
   * renewed now is tried again, or has ended.
   */
  renewNow(): Promise<void>
  /** Answers the refresh token that was kept. */
  forget(): string | null
  /** Renews no more; what is kept stays. */
  stop(): void
}

export interface OwnSignInDeps {
  record: SignInRecord
  clock: Clock
  refresh(origin: string, refreshToken: string): Promise<AuthResponse>
  onRenewed(response: AuthResponse): void
  /** The deployment has ended the sign-in, or the person did on another page. */
  onEnded(): void
}

export function createOwnSignIn({ record, clock, ...deps }: OwnSignInDeps): OwnSignIn {
  const nextLife = latest()
  let renewNow = () => Promise.resolve()
  let exchange: { refreshToken: string; answer: Promise<AuthResponse> } | null = null

  const isKept = ({ tokens }: AuthResponse) => record.read()?.access_token === tokens.access_token

  /** A refresh token works once: whoever asks while it is exchanged gets the same answer. */
  function refresh({ origin, refresh_token: refreshToken }: KeptTokens): Promise<AuthResponse> {
    if (exchange?.refreshToken === refreshToken) return exchange.answer
    const answer = renewKept(origin, refreshToken).finally(() => {
      if (exchange?.answer === answer) exchange = null
    })
    exchange = { refreshToken, answer }
    return answer
  }

  async function renewKept(origin: string, refreshToken: string) {
    const response = await deps.refresh(origin, refreshToken)
    // Whoever signed in or out meanwhile has the last word.
    if (record.read()?.refresh_token === refreshToken) {
      record.write({ ...response.tokens, origin })
    }
    return response
  }

  /** Renews the sign-in in time, until it ends or another one takes its place. */
  function keepAlive(origin: string, { tokens }: AuthResponse) {
    const signal = nextLife()
    let cancelTimer = () => {}
    let underWay: Promise<void> | null = null
    let failures = 0
    let refusals = 0
    signal.addEventListener('abort', () => cancelTimer(), { once: true })

    function renewIn(ms: number) {
      cancelTimer()
      cancelTimer = clock.after(ms, () => void renew())
    }

    function renew(): Promise<void> {
      cancelTimer()
      underWay ??= exchangeKept().finally(() => {
        underWay = null
      })
      return underWay
    }

    async function exchangeKept() {
      const kept = record.read()
      if (kept?.origin !== origin) return end()
      const response = await refresh(kept).catch(tryLater)
      if (!response || signal.aborted) return
      if (!isKept(response)) return end()
      failures = refusals = 0
      renewIn(refreshIntervalMs(response.tokens.expires_in))
      deps.onRenewed(response)
    }

    function tryLater(failure: unknown) {
      if (signal.aborted) return
      if (!isInvalidGrant(failure)) {
        failures += 1
        renewIn(refreshBackoffMs(failures))
      } else if (shouldRetryInvalidGrant(refusals)) {
        // Another page may have used the token up, and keeps the next one by then.
        refusals += 1
        renewIn(INVALID_GRANT_RETRY_DELAY_MS)
      } else {
        record.clear()
        end()
      }
    }

    function end() {
      nextLife.abort()
      deps.onEnded()
    }

    renewNow = async () => {
      if (!signal.aborted && refusals === 0) await renew()
    }
    renewIn(refreshIntervalMs(tokens.expires_in))
  }

  return {
    async restore(origin, signal) {
      const kept = record.read()
      if (!kept) return null
      if (kept.origin !== origin) {
        record.clear()
        return null
      }
      const response = await refresh(kept).catch(() => null)
      signal.throwIfAborted()
      if (!response || !isKept(response)) return null
      keepAlive(origin, response)
      return response
    },
    keep(origin, response) {
      if (!record.write({ ...response.tokens, origin })) return false
      keepAlive(origin, response)
      return true
    },
    renewNow: () => renewNow(),
    forget() {
      nextLife.abort()
      const refreshToken = record.read()?.refresh_token ?? null
      record.clear()
      return refreshToken
    },
    stop: nextLife.abort,
  }
}
