import type { ActiveSessionIdentity, EventFrame, PublicRoster } from '@shared/bridge'
import type { SerialQueue } from '@shared/async/queue'
import type { Clock } from '@shared/time/clock'
import type { RefreshTokens } from './refreshTokens'
import { toPublicInstance, type Roster } from './roster'
import { createInstanceSession, type InstanceSession } from './session'
import type { TokenIssuers } from './tokenIssuers'

/** The running sessions: one for every signed-in instance, active or not. */
export interface Sessions {
  startAllSessions(): void
  /** Ends the session that runs for the instance and starts one when it is signed in. */
  startSession(instanceId: string): void
  stopSession(instanceId: string): void
  /** Saves the outcome of refreshes under way, for as long as `patienceMs`, then stops everything. */
  stopAllSessions(patienceMs: number): Promise<void>
  /** To be called when the machine has slept, or tokens would have run out unnoticed. */
  wakeAllSessions(): void
  /** Refreshes at once, starting the session when none runs. */
  retrySessionNow(instanceId: string): Promise<void>

  getSessionAccessToken(instanceId: string | null): string | null
  getSessionUser(instanceId: string | null): ActiveSessionIdentity | null
  updateSessionUser(instanceId: string, expectedAccessToken: string, user: unknown): boolean
  refreshInstanceBranding(instanceId: string): void
  triggerUnreadProbe(instanceId: string): void

  publicRoster(): PublicRoster
  /** Tells every window how the roster looks now. */
  sendRosterToWindows(): void
  /** Calls the listener with the instance's id after each refresh and each end of a session. */
  onSessionAvailabilityChanged(listener: (instanceId: string) => void): () => void
}

export interface SessionsDeps {
  roster: Roster
  refreshTokens: RefreshTokens
  issuers: TokenIssuers
  clock: Clock
  /** Everything that changes who is signed in where runs through this queue. */
  changes: SerialQueue
  revokeLocalFolders(instanceId: string): Promise<void>
  pushRoster(roster: PublicRoster): void
  pushFrame(frame: EventFrame): void
}

interface RunningSession extends InstanceSession {
  stop(): void
}

export function createSessions(deps: SessionsDeps): Sessions {
  const { roster, refreshTokens, clock } = deps
  const running = new Map<string, RunningSession>()
  const listeners = new Set<(instanceId: string) => void>()
  const tagOf = (instanceId: string) => `[instanceSessions:${instanceId}]`

  const getSessionAccessToken = (instanceId: string | null) =>
    running.get(instanceId ?? '')?.accessToken() ?? null
  const getSessionUser = (instanceId: string | null) =>
    running.get(instanceId ?? '')?.user() ?? null

  const publicRoster = (): PublicRoster => ({
    instances: roster.instances.map((instance) =>
      toPublicInstance(instance, refreshTokens.has(instance.id)),
    ),
    activeId: roster.activeId,
    activeAccessToken: getSessionAccessToken(roster.activeId),
    activeIdentity: getSessionUser(roster.activeId),
    isKeychainLocked: running.get(roster.activeId ?? '')?.isKeychainLocked(),
  })
  const sendRosterToWindows = () => deps.pushRoster(publicRoster())

  function availabilityChanged(instanceId: string) {
    for (const listener of listeners) {
      try {
        listener(instanceId)
      } catch (error) {
        console.error(`${tagOf(instanceId)} availability listener failed`, error)
      }
    }
  }

  function startSession(instanceId: string) {
    stopSession(instanceId)
    if (!refreshTokens.has(instanceId)) return
    const ending = new AbortController()
    const session = createInstanceSession(
      {
        instanceId,
        tag: tagOf(instanceId),
        roster,
        clock,
        signal: ending.signal,
        pushRoster: sendRosterToWindows,
        updateEntry(changes) {
          try {
            roster.update(instanceId, changes)
          } finally {
            sendRosterToWindows()
          }
        },
      },
      {
        refreshTokens,
        issuers: deps.issuers,
        onAvailable: () => availabilityChanged(instanceId),
        forwardFrame: deps.pushFrame,
        onRefused: () => signOutRefused(instanceId, ending.signal),
      },
    )
    running.set(instanceId, { ...session, stop: () => ending.abort() })
    void session.refresh()
  }

  /** A new sign-in may have replaced the refused one while this waited for its turn. */
  const signOutRefused = (instanceId: string, session: AbortSignal) =>
    deps.changes(async () => {
      if (session.aborted) return
      await deps.revokeLocalFolders(instanceId)
      stopSession(instanceId)
      try {
        refreshTokens.forget(instanceId)
      } finally {
        sendRosterToWindows()
      }
    })

  function stopSession(instanceId: string) {
    const session = running.get(instanceId)
    if (!session) return
    running.delete(instanceId)
    session.stop()
    availabilityChanged(instanceId)
    console.info(`${tagOf(instanceId)} session stopped and torn down`)
  }

  return {
    startAllSessions: () => roster.instances.forEach(({ id }) => startSession(id)),
    startSession,
    stopSession,
    async stopAllSessions(patienceMs) {
      const settled = Promise.all([...running.values()].map((session) => session.settled()))
      await Promise.race([
        settled.then(() => refreshTokens.saveAll()),
        new Promise<void>((resolve) => clock.after(patienceMs, resolve)),
      ])
      for (const instanceId of running.keys()) stopSession(instanceId)
    },
    wakeAllSessions() {
      for (const session of running.values()) session.wake()
    },
    async retrySessionNow(instanceId) {
      if (!refreshTokens.has(instanceId)) return
      const session = running.get(instanceId)
      if (session) await session.refreshNow()
      else startSession(instanceId)
    },
    getSessionAccessToken,
    getSessionUser,
    updateSessionUser: (instanceId, expectedAccessToken, user) =>
      running.get(instanceId)?.updateUser(expectedAccessToken, user) ?? false,
    refreshInstanceBranding: (instanceId) =>
      void running.get(instanceId)?.branding.refresh({ force: true }),
    triggerUnreadProbe: (instanceId) => running.get(instanceId)?.unreadCount.probeSoon(),
    publicRoster,
    sendRosterToWindows,
    onSessionAvailabilityChanged(listener) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
  }
}
