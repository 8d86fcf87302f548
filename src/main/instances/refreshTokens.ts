import { backoff } from '@shared/time/backoff'
import type { Clock } from '@shared/time/clock'
import type { Secrets } from '../files/secrets'
import type { Roster } from './roster'

/**
 * The refresh token of each instance, encrypted in the roster. What the keychain has not taken yet is
 * used from memory, and lasts at least until the program ends.
 */
export interface RefreshTokens {
  /** Whether somebody is signed in to the instance. */
  has(instanceId: string): boolean
  /** The newest token; null when the instance has none. Rejects when it cannot be decrypted, or not now. */
  read(instanceId: string): Promise<string | null>
  /** Makes it the instance's token, in memory until it is saved. */
  keep(instanceId: string, token: string): void
  /** Rejects when the keychain refuses, which is then asked again from time to time. */
  save(instanceId: string): Promise<void>
  forget(instanceId: string): void
  /** Tries once more to save what is still only in memory. */
  saveAll(): Promise<void>
}

/** A keychain may ask people for a password, so it is not asked often. */
export const KEYCHAIN_RETRY = { baseMs: 5000, maxExponent: 6, ceilingMs: 300_000 }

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
      if (isStillNewest()) {
        const again = () => void save(instanceId, attempt + 1).catch(() => undefined)
        retries.set(instanceId, clock.after(backoff(attempt, KEYCHAIN_RETRY), again))
      }
      throw error
    }
  }

  const savedToken = (instanceId: string) => roster.find(instanceId)?.encryptedCredentials

  return {
    has: (instanceId) => unsaved.has(instanceId) || Boolean(savedToken(instanceId)),
    async read(instanceId) {
      const saved = savedToken(instanceId)
      return unsaved.get(instanceId) ?? (saved ? secrets.decryptSecret(saved) : null)
    },
    keep: (instanceId, token) => void unsaved.set(instanceId, token),
    save: (instanceId) => save(instanceId),
    forget(instanceId) {
      unsaved.delete(instanceId)
      roster.update(instanceId, { encryptedCredentials: undefined })
    },
    async saveAll() {
      await Promise.allSettled([...unsaved.keys()].map((instanceId) => save(instanceId)))
    },
  }
}
