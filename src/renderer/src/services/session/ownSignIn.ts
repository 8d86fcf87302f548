import { latest } from '@shared/async/latest'
import { createSerialQueue } from '@shared/async/queue'
import {
  INVALID_GRANT_RETRY_DELAY_MS,
  isInvalidGrant,
  refreshBackoffMs,
  refreshIntervalMs,
  shouldRetryInvalidGrant,
} from '@shared/signIn/refreshRules'
import type { Startable } from '@shared/startable'
import type { Clock } from '@shared/time/clock'
import type { AuthResponse, CurrentUser } from './authRecords'
import type { KeptSignIn, SignInRecord } from './signInRecord'

/** The sign-in of a web page, which keeps and renews it itself. In the program the main process does. */
export interface OwnSignIn extends Startable {
  /**
   * Takes up what was kept for the deployment. Null when that is nothing, or when the deployment does
   * not renew it now.
   */
  restore(origin: string, signal: AbortSignal): Promise<AuthResponse | null>
  /** Keeps a new sign-in. Returns false when the browser refuses to. */
  keep(origin: string, response: AuthResponse): boolean
  /**
   * Renews it before its time, unless the deployment has just refused that. Does not fail: what cannot be
   * renewed now is tried again, or has ended.
   */
  renewNow(): Promise<void>
  /** Keeps what the person has changed about their account. */
  noteUser(user: CurrentUser): void
  /** Returns the refresh token that was kept. */
  forget(): string | null
  /** Renews no more until the next sign-in; what is kept stays. */
  pause(): void
}

type RenewedSignIn = KeptSignIn & AuthResponse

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
  const oneAfterAnother = createSerialQueue()
  let renewNow = () => Promise.resolve()

  const isKept = ({ tokens }: AuthResponse) =>
    record.read()?.tokens.access_token === tokens.access_token

  /** How long the access token still serves. */
  function msUntilRenewal({ tokens, issuedAt }: Pick<KeptSignIn, 'tokens' | 'issuedAt'>): number {
    const age = issuedAt === null ? -1 : clock.now() - issuedAt
    // A clock that was set back says nothing.
    if (age < 0) return 0
    return Math.min(refreshIntervalMs(tokens.expires_in), tokens.expires_in * 1000) - age
  }

  /** What is kept for the deployment, if it serves without being renewed. */
  function readFresh(origin: string, usedToken: string | null): RenewedSignIn | null {
    const kept = record.read()
    if (kept?.origin !== origin || !kept.user) return null
    const isFresh = kept.tokens.access_token !== usedToken && msUntilRenewal(kept) > 0
    return isFresh ? { ...kept, user: kept.user } : null
  }

  /**
   * A refresh token works once: one page of the browser exchanges it, and the others take over what that
   * page keeps. Null when nobody is signed in any more.
   */
  const renewFrom = (origin: string, usedToken: string | null): Promise<RenewedSignIn | null> =>
    oneAfterAnother(() => record.whileRenewing(() => exchange(origin, usedToken)))

  async function exchange(origin: string, usedToken: string | null) {
    const fresh = readFresh(origin, usedToken)
    const kept = record.read()
    if (fresh || kept?.origin !== origin) return fresh
    const { refresh_token: refreshToken } = kept.tokens
    try {
      const response = await deps.refresh(origin, refreshToken)
      const renewed = { ...response, origin, issuedAt: clock.now() }
      // Whoever signed in or out meanwhile has the last word.
      if (record.read()?.tokens.refresh_token === refreshToken) record.write(renewed)
      return renewed
    } catch (failure) {
      // Not every browser keeps its pages from renewing at the same time.
      const renewedElsewhere = isInvalidGrant(failure) && readFresh(origin, usedToken)
      if (!renewedElsewhere) throw failure
      return renewedElsewhere
    }
  }

  /** Renews the sign-in in time, until it ends or another one takes its place. */
  function keepAlive(origin: string, start: RenewedSignIn) {
    const signal = nextLife()
    let current = start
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
      underWay ??= renewKept().finally(() => {
        underWay = null
      })
      return underWay
    }

    async function renewKept() {
      try {
        const renewed = await renewFrom(origin, current.tokens.access_token)
        if (signal.aborted) return
        if (!renewed || !isKept(renewed)) return end()
        current = renewed
        failures = refusals = 0
        renewIn(msUntilRenewal(renewed))
        deps.onRenewed(renewed)
      } catch (failure) {
        tryLater(failure)
      }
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
    renewIn(msUntilRenewal(start))
  }

  return {
    start() {
      // Nothing is kept then, which ends the sign-in here, too.
      const stopListening = record.onClearedElsewhere(() => void renewNow())
      return () => {
        stopListening()
        nextLife.abort()
      }
    },
    async restore(origin, signal) {
      const kept = record.read()
      if (!kept) return null
      if (kept.origin !== origin) {
        record.clear()
        return null
      }
      const restored = readFresh(origin, null) ?? (await renewFrom(origin, null).catch(() => null))
      signal.throwIfAborted()
      if (!restored || !isKept(restored)) return null
      keepAlive(origin, restored)
      return restored
    },
    keep(origin, response) {
      const signIn = { ...response, origin, issuedAt: clock.now() }
      if (!record.write(signIn)) return false
      keepAlive(origin, signIn)
      return true
    },
    noteUser(user) {
      const kept = record.read()
      if (kept?.user?.id === user.id) record.write({ ...kept, user })
    },
    renewNow: () => renewNow(),
    forget() {
      nextLife.abort()
      const refreshToken = record.read()?.tokens.refresh_token ?? null
      record.clear()
      return refreshToken
    },
    pause: nextLife.abort,
  }
}
