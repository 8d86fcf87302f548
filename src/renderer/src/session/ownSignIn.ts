import { latest } from '@shared/async/latest'
import { untilAborted } from '@shared/async/untilAborted'
import {
  INVALID_GRANT_RETRY_DELAY_MS,
  isInvalidGrant,
  refreshBackoffMs,
  refreshIntervalMs,
  shouldRetryInvalidGrant,
} from '@shared/signIn/refreshRules'
import { sleep, type Clock } from '@shared/time/clock'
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
  /** Renews it before its time. Does not fail: what cannot be renewed now is tried again, or has ended. */
  renewNow(origin: string): Promise<void>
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

  function keepAlive(origin: string, wait: number) {
    const signal = nextLife()
    renewInTime(origin, wait, signal).catch((failure: unknown) => {
      if (!signal.aborted) throw failure
    })
  }

  async function renewInTime(origin: string, firstWait: number, signal: AbortSignal) {
    let wait = firstWait
    let failures = 0
    let refusals = 0
    for (;;) {
      await sleep(clock, wait, signal)
      const kept = record.read()
      if (kept?.origin !== origin) return deps.onEnded()
      try {
        const response = await untilAborted(refresh(kept), signal)
        if (!isKept(response)) return deps.onEnded()
        deps.onRenewed(response)
        wait = refreshIntervalMs(response.tokens.expires_in)
        failures = refusals = 0
      } catch (failure) {
        signal.throwIfAborted()
        if (!isInvalidGrant(failure)) {
          failures += 1
          wait = refreshBackoffMs(failures)
        } else if (shouldRetryInvalidGrant(refusals)) {
          // Another page may have used the token up, and keeps the next one by then.
          refusals += 1
          wait = INVALID_GRANT_RETRY_DELAY_MS
        } else {
          record.clear()
          return deps.onEnded()
        }
      }
    }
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
      keepAlive(origin, refreshIntervalMs(response.tokens.expires_in))
      return response
    },
    keep(origin, response) {
      if (!record.write({ ...response.tokens, origin })) return false
      keepAlive(origin, refreshIntervalMs(response.tokens.expires_in))
      return true
    },
    async renewNow(origin) {
      const kept = record.read()
      const response = kept?.origin === origin ? await refresh(kept).catch(() => null) : null
      if (!response || !isKept(response)) return keepAlive(origin, 0)
      deps.onRenewed(response)
      keepAlive(origin, refreshIntervalMs(response.tokens.expires_in))
    },
    forget() {
      nextLife.abort()
      const refreshToken = record.read()?.refresh_token ?? null
      record.clear()
      return refreshToken
    },
    stop: nextLife.abort,
  }
}
