import type { ActiveSessionIdentity, EventFrame } from '@shared/bridge'
import { authPaths, authRefreshBody } from '@shared/loomwellProtocol'
import { normalizeActiveSessionUser } from '@shared/signIn/identity'
import {
  INVALID_GRANT_RETRY_DELAY_MS,
  isInvalidGrant,
  refreshBackoffMs,
  refreshIntervalMs,
  shouldRetryInvalidGrant,
} from '@shared/signIn/refreshRules'
import { backoff } from '@shared/time/backoff'
import { KeychainUnavailableError } from '../files/secrets'
import { httpJson } from '../loomwellClient/transport'
import { createBranding, type Branding } from './branding'
import type { InstanceContext } from './context'
import { createEventFeed } from './eventFeed'
import { parseRefreshAnswer, rotatedRefreshToken, type RefreshAnswer } from './refreshAnswer'
import { KEYCHAIN_RETRY, type RefreshTokens } from './refreshTokens'
import type { TokenIssuers } from './tokenIssuers'
import { createUnreadCount, type UnreadCount } from './unreadCount'
import { createWorkflowProtocol } from './workflowProtocol'

/** One signed-in user on one deployment, kept alive until it is stopped. */
export interface InstanceSession {
  /** Null until the first refresh; kept while later ones fail. */
  accessToken(): string | null
  user(): ActiveSessionIdentity | null
  /** The session waits for somebody to unlock the keychain. */
  isKeychainLocked(): boolean
  /** Joins a refresh under way, else starts one; resolves when that attempt has ended. */
  refresh(): Promise<void>
  /** A refresh that does not wait for its time. */
  refreshNow(): Promise<void>
  /** The machine slept: timers stood still and connections may be dead. */
  wake(): void
  /** Resolves when no refresh is under way. */
  settled(): Promise<void>
  /** Takes a changed profile of the same user, if `expectedAccessToken` is still the session's. */
  updateUser(expectedAccessToken: string, user: unknown): boolean
  readonly branding: Branding
  readonly unreadCount: UnreadCount
}

export interface SessionDeps {
  refreshTokens: RefreshTokens
  issuers: TokenIssuers
  onAvailable(): void
  forwardFrame(frame: EventFrame): void
  /** The sign-in is of no use any more: refused by the deployment, or unreadable. */
  onRefused(): Promise<void>
}

/**
 * A deployment that is slow to answer may already have replaced the refresh token. Whoever gives the
 * answer up is signed out, so this wait is longer than others.
 */
const EXCHANGE_TIMEOUT_MS = 30_000

/** An open keychain answers much sooner. A locked one answers when a person does. */
const KEYCHAIN_PATIENCE_MS = 1000

export function createInstanceSession(
  context: InstanceContext,
  deps: SessionDeps,
): InstanceSession {
  const { instanceId, tag, roster, clock, signal } = context
  let current: RefreshAnswer | null = null
  let underWay: Promise<void> | null = null
  let cancelTimer: (() => void) | null = null
  let failures = 0
  let invalidGrantRetries = 0
  let lockedAttempts = 0
  let isKeychainLocked = false

  const accessToken = () => current?.accessToken ?? null
  const workflowProtocol = createWorkflowProtocol(context, () => {
    events.renew()
    void unreadCount.probe()
  })
  const branding = createBranding(context)
  const unreadCount = createUnreadCount(context, { accessToken, workflowProtocol })
  const events = createEventFeed(context, {
    accessToken,
    renewToken: () => void refreshNow(),
    workflowProtocol,
    branding,
    unreadCount,
    forwardFrame: deps.forwardFrame,
  })
  signal.addEventListener('abort', () => cancelTimer?.(), { once: true })

  function refreshIn(ms: number) {
    if (signal.aborted || cancelTimer) return
    cancelTimer = clock.after(ms, () => {
      cancelTimer = null
      void refresh()
    })
  }

  /** Every exchange uses up the refresh token, so there is never a second one at the same time. */
  function refresh(): Promise<void> {
    if (signal.aborted) return Promise.resolve()
    underWay ??= exchangeToken().finally(() => {
      underWay = null
    })
    return underWay
  }

  async function exchangeToken() {
    const refreshToken = await readRefreshToken()
    const instance = roster.find(instanceId)
    if (signal.aborted || !refreshToken || !instance) return
    try {
      const answer = await requestTokens(instance.baseUrl, refreshToken)
      if (!signal.aborted) begin(answer)
    } catch (error) {
      if (!signal.aborted) await afterFailure(error)
    }
  }

  async function requestTokens(baseUrl: string, refreshToken: string): Promise<RefreshAnswer> {
    const body = authRefreshBody({ refreshToken })
    const options = { body, clock, timeoutMs: EXCHANGE_TIMEOUT_MS }
    const answer = await httpJson(baseUrl, 'POST', authPaths.refresh, options)
    deps.issuers.note(baseUrl, answer)
    const rotated = rotatedRefreshToken(answer)
    if (rotated && !signal.aborted) keepRotated(rotated)
    return parseRefreshAnswer(answer)
  }

  /** The session goes on with it, however long the keychain takes. */
  function keepRotated(refreshToken: string) {
    deps.refreshTokens.keep(instanceId, refreshToken)
    deps.refreshTokens
      .save(instanceId)
      .catch((error: unknown) =>
        console.error(`${tag} Failed to persist rotated refresh token:`, error),
      )
  }

  async function readRefreshToken(): Promise<string | null> {
    if (!deps.refreshTokens.has(instanceId)) {
      console.warn(`${tag} No credentials; session cannot start.`)
      return null
    }
    const stopWaiting = clock.after(KEYCHAIN_PATIENCE_MS, () => setKeychainLocked(true))
    try {
      const refreshToken = await deps.refreshTokens.read(instanceId)
      setKeychainLocked(false)
      return refreshToken
    } catch (error) {
      setKeychainLocked(error instanceof KeychainUnavailableError)
      console.error(`${tag} Failed to decrypt credentials:`, error)
      if (signal.aborted) return null
      if (error instanceof KeychainUnavailableError) {
        refreshIn(backoff(lockedAttempts, KEYCHAIN_RETRY))
        lockedAttempts += 1
      } else {
        // Nothing brings this sign-in back, so the person is asked for the password.
        await deps.onRefused()
      }
      return null
    } finally {
      stopWaiting()
    }
  }

  function setKeychainLocked(isLocked: boolean) {
    if (isKeychainLocked === isLocked || signal.aborted) return
    isKeychainLocked = isLocked
    context.pushRoster()
  }

  function begin(answer: RefreshAnswer) {
    failures = 0
    invalidGrantRetries = 0
    current = answer
    deps.onAvailable()
    context.pushRoster()
    void branding.refresh()
    void unreadCount.probe()
    events.open()
    refreshIn(refreshIntervalMs(answer.expiresIn))
  }

  async function afterFailure(error: unknown) {
    console.warn(`${tag} Auth refresh failed:`, error)
    if (!isInvalidGrant(error)) {
      failures += 1
      const wait = refreshBackoffMs(failures)
      console.info(`${tag} Retry refresh in ${wait} ms (attempt ${failures})`)
      refreshIn(wait)
    } else if (shouldRetryInvalidGrant(invalidGrantRetries)) {
      invalidGrantRetries += 1
      console.info(
        `${tag} invalid_grant; retrying once in ${INVALID_GRANT_RETRY_DELAY_MS} ms before clearing credentials (attempt ${invalidGrantRetries})`,
      )
      refreshIn(INVALID_GRANT_RETRY_DELAY_MS)
    } else {
      console.warn(
        `${tag} Invalid/revoked grant persisted across retry; stopping session and clearing credentials`,
      )
      await deps.onRefused()
    }
  }

  function refreshNow(): Promise<void> {
    if (!underWay) {
      cancelTimer?.()
      cancelTimer = null
      failures = 0
    }
    return refresh()
  }

  return {
    accessToken,
    user: () => current?.user ?? null,
    isKeychainLocked: () => isKeychainLocked,
    refresh,
    refreshNow,
    wake() {
      events.renew()
      void refreshNow()
    },
    settled: () => underWay ?? Promise.resolve(),
    updateUser(expectedAccessToken, changed) {
      const user = normalizeActiveSessionUser(changed)
      if (signal.aborted || !current || !user) return false
      if (current.accessToken !== expectedAccessToken || current.user.id !== user.id) return false
      current = { ...current, user }
      context.pushRoster()
      return true
    },
    branding,
    unreadCount,
  }
}
