import { existsSync, renameSync } from 'node:fs'
import type { PublicInstance } from '@shared/bridge'
import { filledText, having, text, type Checked } from '@shared/json/checks'
import { isRecord, textOf } from '@shared/json/records'
import type { Clock } from '@shared/time/clock'
import { readJsonFile, RETRY_MS, writeJsonFile } from '../files/jsonFile'

export const ROSTER_FILE = 'instances.json'

/** A deployment that the user has connected to. */
export interface InstanceInfo {
  readonly id: string
  /** The API base: the deployment's origin followed by `/v1`. */
  readonly baseUrl: string
  readonly displayName: string
  /** Absent before the first answer of the deployment, null when it has no logo. */
  readonly logoUrl?: string | null
  readonly unread?: number
  /** Nobody has signed in to it since it was added. */
  readonly isUnused?: boolean
  /** The refresh token as the keychain wrote it, in hexadecimal. */
  readonly encryptedCredentials?: string
}

/** A member given as undefined is dropped. */
export type InstanceChanges = Partial<Omit<InstanceInfo, 'id'>>

interface RosterRecord {
  instances: readonly InstanceInfo[]
  activeId: string | null
}

/**
 * The deployments of this user and the one in use. Every change is saved before it returns. One that fails for that
 * holds all the same, and is saved as soon as the disk takes it.
 */
export interface Roster extends Readonly<RosterRecord> {
  find(instanceId: string | null): InstanceInfo | undefined
  active(): InstanceInfo | undefined

  /** Appends the entry and makes it the active one. */
  add(instance: InstanceInfo): void
  activate(instanceId: string): void
  /** The last of the remaining entries follows an active one. */
  remove(instanceId: string): void
  /** Returns false when there is no such entry. */
  update(instanceId: string, changes: InstanceChanges): boolean
}

export function toPublicInstance(instance: InstanceInfo, signedIn: boolean): PublicInstance {
  const { id, baseUrl, displayName, logoUrl, unread, isUnused } = instance
  return {
    id,
    baseUrl,
    displayName,
    ...(logoUrl !== undefined && { logoUrl }),
    ...(unread !== undefined && { unread }),
    ...(isUnused && { isUnused }),
    signedIn,
  }
}

/** Reads the roster; a file that is not a whole roster is kept aside before a new one replaces it. */
export function openRoster(path: string, clock: Clock): Roster {
  const content = readJsonFile(path)
  const parsed = parseRoster(content)
  let { instances, activeId } = parsed.roster
  let isDamaged = !parsed.isWhole && existsSync(path)
  let cancelRetry = () => {}

  function save() {
    cancelRetry()
    try {
      if (isDamaged) renameSync(path, path.replace(/\.json$/, `.damaged-${Date.now()}.json`))
      isDamaged = false
      writeJsonFile(path, { instances, activeId }, { indented: true })
    } catch (error) {
      cancelRetry = clock.after(RETRY_MS, retry)
      throw error
    }
  }
  function retry() {
    try {
      save()
    } catch {
      // Whoever made the change was told, and the next try is planned.
    }
  }

  const roster: Roster = {
    get instances() {
      return instances
    },
    get activeId() {
      return activeId
    },
    find: (instanceId) => instances.find(({ id }) => id === instanceId),
    active: () => roster.find(activeId),
    add(instance) {
      instances = [...instances, instance]
      activeId = instance.id
      save()
    },
    activate(instanceId) {
      activeId = instanceId
      save()
    },
    remove(instanceId) {
      instances = instances.filter(({ id }) => id !== instanceId)
      if (activeId === instanceId) activeId = instances.at(-1)?.id ?? null
      save()
    },
    update(instanceId, changes) {
      if (!roster.find(instanceId)) return false
      instances = instances.map((instance) =>
        instance.id === instanceId ? { ...instance, ...changes } : instance,
      )
      save()
      return true
    },
  }
  return roster
}

const isEntry = having({ id: filledText, baseUrl: filledText, displayName: text })

const parseInstance = (entry: Checked<typeof isEntry>): InstanceInfo => {
  const known: Record<string, unknown> = entry
  return {
    id: entry.id,
    baseUrl: entry.baseUrl,
    displayName: entry.displayName,
    logoUrl: known.logoUrl === null ? null : textOf(known.logoUrl),
    unread: typeof known.unread === 'number' ? known.unread : undefined,
    isUnused: known.isUnused === true || undefined,
    encryptedCredentials: textOf(known.encryptedCredentials),
  }
}

/** Takes what is usable of a roster file and tells whether that was all of it. */
function parseRoster(content: unknown): { roster: RosterRecord; isWhole: boolean } {
  if (!isRecord(content) || !Array.isArray(content.instances)) {
    return { roster: { instances: [], activeId: null }, isWhole: false }
  }
  const entries = content.instances
    .filter(isEntry)
    .filter(({ baseUrl }) => URL.canParse(baseUrl))
    .map(parseInstance)
  // An active entry that is gone or unusable is followed like a removed one.
  const active = entries.find(({ id }) => id === content.activeId) ?? entries.at(-1)
  return {
    roster: { instances: entries, activeId: active?.id ?? null },
    isWhole: entries.length === content.instances.length,
  }
}
