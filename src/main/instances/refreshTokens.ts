import { backoff } from '@shared/time/backoff'
import type { Clock } from '@shared/time/clock'
import type { Secrets } from '../files/secrets'
import type { Roster } from './roster'

/**
 * The refresh token of each instance, encrypted in the roster. A deployment forgets a used token, so
 * a new one that could not be saved yet is kept in memory, used from there and saved again later.
 */
export interface RefreshTokens {
  /** The newest token; null when the instance has none. Rejects when it cannot be decrypted. */
  read(instanceId: string): Promise<string | null>
  /** Keeps the token of a new sign-in; rejects and changes nothing when it cannot be encrypted. */
  store(instanceId: string, token: string): Promise<void>
  /** Keeps the token that replaces a used one, whatever the keychain says. */
  rotate(instanceId: string, token: string): Promise<void>
  forget(instanceId: string): void
  /** Tries once more to save what is still only in memory. */
  saveAll(): Promise<void>
}

const SAVE_AGAIN = { baseMs: 5000, maxExponent: 6, ceilingMs: 300_000 }

export function createRefreshTokens(deps: {
  roster: Roster
  secrets: Secrets
  clock: Clock
}): RefreshTokens {
  const { roster, secrets, clock } = deps
  const unsaved = new Map<string, string>()
  const retries = new Map<string, () => void>()

  async function save(instanceId: string, attempt = 0): Promise<void> {
    retries.get(instanceId)?.()
    const token = unsaved.get(instanceId)
    if (token === undefined) return
    // A newer token, or none, may have taken its place while the keychain worked.
    const isStillNewest = () => unsaved.get(instanceId) === token
    try {
      const encryptedCredentials = await secrets.encryptSecret(token)
      if (!isStillNewest()) return
      roster.update(instanceId, { encryptedCredentials })
      unsaved.delete(instanceId)
    } catch (error) {
      console.error(
        `[instanceSessions:${instanceId}] Failed to persist rotated refresh token:`,
        error,
      )
      if (!isStillNewest()) return
      const again = () => void save(instanceId, attempt + 1)
      retries.set(instanceId, clock.after(backoff(attempt, SAVE_AGAIN), again))
    }
  }

  return {
    async read(instanceId) {
      const stored = roster.find(instanceId)?.encryptedCredentials
      if (!stored) return null
      return unsaved.get(instanceId) ?? secrets.decryptSecret(stored)
    },
    async store(instanceId, token) {
      const encryptedCredentials = await secrets.encryptSecret(token)
      unsaved.delete(instanceId)
      roster.update(instanceId, { encryptedCredentials })
    },
    rotate(instanceId, token) {
      unsaved.set(instanceId, token)
      return save(instanceId)
    },
    forget(instanceId) {
      unsaved.delete(instanceId)
      roster.update(instanceId, { encryptedCredentials: undefined })
    },
    async saveAll() {
      await Promise.all([...unsaved.keys()].map((instanceId) => save(instanceId)))
    },
  }
}
