import { randomUUID } from 'node:crypto'
import type { SerialQueue } from '@shared/async/queue'
import type { AddedInstance } from '@shared/bridge'
import { normalizeServerBaseUrl, serverApiBaseUrl } from '../loomwellClient/transport'
import type { RefreshTokens } from './refreshTokens'
import type { InstanceInfo, Roster } from './roster'
import type { Sessions } from './sessions'
import type { TokenIssuers } from './tokenIssuers'

/**
 * What users do with their deployments. These operations wait for each other: each one finds the
 * roster as the one before left it, also when it had to wait for the network.
 */
export interface RosterActions {
  /** Opens the entry that the address has already, if any. */
  add(baseUrl: string, displayName?: string): Promise<AddedInstance>
  switchTo(instanceId: string): Promise<void>
  signOut(instanceId: string): Promise<void>
  /**
   * Points an entry at an address, or makes the first entry when `instanceId` is null. Does nothing
   * unless that is still the active entry.
   */
  setAddress(baseUrl: string, instanceId: string | null): Promise<void>

  // The refresh token of an instance: of the active one unless another is named
  /** Signs in. Rejects when that cannot be saved, too: the sign-in then lasts until the program ends. */
  storeRefreshToken(token: string, instanceId?: string): Promise<void>
  readRefreshToken(): Promise<string | null>
  clearRefreshToken(instanceId?: string): Promise<void>
}

export interface RosterActionsDeps {
  roster: Roster
  sessions: Sessions
  refreshTokens: RefreshTokens
  issuers: TokenIssuers
  changes: SerialQueue
  /** Ends every local folder connection of the instance; never fails. */
  revokeLocalFolders(instanceId: string): Promise<void>
  /** Removes what the person who logs out leaves behind. */
  forgetPerson(instanceId: string): void
}

export function createRosterActions(deps: RosterActionsDeps): RosterActions {
  const { roster, sessions, refreshTokens, changes, revokeLocalFolders } = deps

  function findListed(instanceId: string): InstanceInfo {
    const instance = roster.find(instanceId)
    if (!instance) throw new Error(`Instance "${instanceId}" not found in registry.`)
    return instance
  }

  /** Windows hear of a change also when the file could not be written: it holds until the end. */
  const change = <T>(run: () => Promise<T>): Promise<T> =>
    changes(async () => {
      try {
        return await run()
      } finally {
        sessions.sendRosterToWindows()
      }
    })

  async function leaveActive() {
    if (roster.activeId) await revokeLocalFolders(roster.activeId)
  }

  async function activate(instanceId: string) {
    if (roster.activeId !== instanceId) await leaveActive()
    roster.activate(instanceId)
    sessions.triggerUnreadProbe(instanceId)
  }

  /** The user of the instance is gone: nothing that worked for them goes on. */
  async function endSignIn(instanceId: string) {
    await revokeLocalFolders(instanceId)
    sessions.stopSession(instanceId)
    deps.forgetPerson(instanceId)
  }

  return {
    add: (baseUrl, displayName) =>
      change(async () => {
        const origin = parseDeploymentUrl(baseUrl)
        const address = serverApiBaseUrl(origin)
        const listed = roster.instances.find((each) => each.baseUrl === address)
        if (listed) {
          await activate(listed.id)
          return { id: listed.id, baseUrl: address, displayName: listed.displayName }
        }
        await leaveActive()
        const added = {
          id: randomUUID(),
          baseUrl: address,
          displayName: displayName?.trim() || new URL(origin).hostname,
        }
        roster.add({ ...added, isUnused: true })
        return added
      }),

    switchTo: (instanceId) =>
      change(async () => {
        findListed(instanceId)
        await activate(instanceId)
      }),

    signOut: (instanceId) =>
      change(async () => {
        findListed(instanceId)
        await endSignIn(instanceId)
        roster.remove(instanceId)
        refreshTokens.forget(instanceId)
      }),

    setAddress: (typedUrl, instanceId) =>
      changes(async () => {
        const origin = normalizeServerBaseUrl(typedUrl)
        const baseUrl = serverApiBaseUrl(origin)
        const displayName = new URL(origin).host
        if (roster.activeId !== instanceId) return
        const active = roster.active()
        if (!active) {
          roster.add({ id: randomUUID(), baseUrl, displayName })
        } else if (active.baseUrl === baseUrl) {
          if (!active.displayName) roster.update(active.id, { displayName })
        } else {
          await endSignIn(active.id)
          refreshTokens.forget(active.id)
          roster.update(active.id, { baseUrl, displayName, logoUrl: undefined, unread: undefined })
          sessions.sendRosterToWindows()
        }
      }),

    async storeRefreshToken(token, named) {
      const signedInId = named ?? roster.activeId
      const instanceId = await changes(() => {
        const instance = roster.find(signedInId)
        if (!instance) throw new Error('No active Instance.')
        if (!token) throw new Error('No refresh token provided.')
        if (deps.issuers.isForeign(token, instance.baseUrl)) {
          throw new Error('This sign-in belongs to another Deployment.')
        }
        // Whoever was signed in before must not come back when the new token cannot be saved.
        if (refreshTokens.has(instance.id)) refreshTokens.forget(instance.id)
        refreshTokens.keep(instance.id, token)
        if (instance.isUnused) roster.update(instance.id, { isUnused: undefined })
        sessions.startSession(instance.id)
        sessions.sendRosterToWindows()
        return instance.id
      })
      // The keychain may ask the person for a password; the session does not wait for that.
      await refreshTokens.save(instanceId)
    },

    async readRefreshToken() {
      const active = roster.active()
      if (!active) return null
      const refresh_token = await refreshTokens.read(active.id).catch(() => null)
      deps.issuers.note(active.baseUrl, { tokens: { refresh_token } })
      return refresh_token
    },

    clearRefreshToken(named) {
      const signedOutId = named ?? roster.activeId
      return change(async () => {
        const instance = roster.find(signedOutId)
        if (!instance) return
        await endSignIn(instance.id)
        refreshTokens.forget(instance.id)
      })
    },
  }
}

function parseDeploymentUrl(typed: string): string {
  try {
    return normalizeServerBaseUrl(typed)
  } catch (error) {
    throw new Error(`Invalid Deployment URL: ${error instanceof Error ? error.message : error}`)
  }
}
