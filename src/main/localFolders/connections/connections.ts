import type { LocalBridgeConnectionStatus } from '@shared/bridge'
import { every, type Clock } from '@shared/time/clock'
import type { LocalFiles } from '../files'
import type { Lease, Leases } from './leases'
import type { FolderOwner, FolderOwners } from './owners'

const HEARTBEAT_MS = 15_000

/** A folder that the agents of one conversation may work in, until the signal fires. */
export interface FolderConnection extends Lease {
  readonly conversationId: string
  readonly owner: FolderOwner
  readonly files: LocalFiles
  readonly signal: AbortSignal
}

/** The folders that people connected since the program started. Nothing of them outlives it. */
export interface FolderConnections {
  /** Keeps the lease up from now on. Returns false when it would run out before it can be renewed. */
  add(owner: FolderOwner, lease: Lease, files: LocalFiles): boolean
  /** The conversation's connection, if agents may use it at this moment. */
  find(conversationId: string): FolderConnection | null
  active(): FolderConnection[]
  /** Ends a connection that can no longer be used. */
  forgetUnusable(conversationId: string): void
  /** What a window may show; a connection of the past is shown as inactive. */
  statusFor(conversationId: string): Promise<LocalBridgeConnectionStatus | null>
  /** For a folder that the person removes. Ends access at once; rejects when the deployment was not told. */
  disconnect(conversationId: string): Promise<void>
  /** Ends a lease whose folder could not be connected after all. */
  withdraw(owner: FolderOwner, lease: Lease): Promise<void>
  disconnectAll(instanceId?: string): Promise<void>
  /** Ends access without telling anybody: the leases run out. */
  forgetAll(): void
}

interface Kept extends FolderConnection {
  end(): void
}

export function createFolderConnections(
  owners: FolderOwners,
  leases: Leases,
  clock: Clock,
  /** The person has taken the folder back from the conversation. */
  onRevoked: (conversationId: string) => void,
): FolderConnections {
  const connections = new Map<string, Kept>()
  /** Whose past connection is not shown any more, because the person removed the folder. */
  const removed = new Set<string>()
  /** What deployments said lately of connections that agents cannot use: every message asks before it is sent. */
  const past = new Map<string, { since: number; status: ReturnType<Leases['read']> }>()
  const keyOf = ({ baseUrl, userId }: FolderOwner, conversationId: string) =>
    JSON.stringify([baseUrl, userId, conversationId])

  const isUnexpired = ({ expires_at }: LocalBridgeConnectionStatus) =>
    Date.parse(expires_at) > clock.now()
  const isUsable = ({ owner, status }: Kept) =>
    owners.isCurrent(owner) && status.active && isUnexpired(status)

  function find(conversationId: string) {
    const known = connections.get(conversationId)
    return known && isUsable(known) ? known : null
  }

  function readPast(owner: FolderOwner, conversationId: string) {
    const key = keyOf(owner, conversationId)
    const since = clock.monotonic()
    const known = past.get(key)
    if (known && since - known.since < HEARTBEAT_MS) return known.status
    const status = leases.read(owner, conversationId).catch(() => undefined)
    past.set(key, { since, status })
    return status
  }

  function forget(connection: Kept) {
    const { conversationId } = connection
    if (connections.get(conversationId) === connection) connections.delete(conversationId)
    connection.end()
  }

  async function release(connection: Kept) {
    forget(connection)
    if (owners.tokenOf(connection.owner)) await leases.withdraw(connection.owner, connection)
  }
  const tryToRelease = (connection: Kept) => release(connection).catch(() => undefined)

  async function renew(connection: Kept) {
    const { conversationId, owner, status } = connection
    const isStored = () => connections.get(conversationId) === connection
    if (!owners.isCurrent(owner) && owners.tokenOf(owner)) return tryToRelease(connection)
    if (!owners.tokenOf(owner) || !isUnexpired(status)) return forget(connection)
    try {
      const renewed = await leases.renew(owner, connection)
      if (!isStored()) return
      if (!owners.isCurrent(owner)) return await tryToRelease(connection)
      if (renewed?.active && isSameLease(renewed, status) && isUnexpired(renewed)) {
        connection.status = renewed
      } else forget(connection)
    } catch {
      // The lease may still be renewed before it runs out.
      if (isStored() && !isUnexpired(connection.status)) forget(connection)
    }
  }

  return {
    find,
    async disconnect(conversationId) {
      const connection = connections.get(conversationId)
      const owner = connection?.owner ?? owners.current()
      if (owner) removed.add(keyOf(owner, conversationId))
      onRevoked(conversationId)
      if (connection) await release(connection)
    },
    active: () => [...connections.values()].filter(isUsable),
    add(owner, lease, files) {
      const conversationId = lease.status.conversation_id
      if (Date.parse(lease.status.expires_at) <= clock.now() + HEARTBEAT_MS) return false
      const former = connections.get(conversationId)
      if (former) forget(former)
      const ending = new AbortController()
      const connection: Kept = {
        ...lease,
        conversationId,
        owner,
        files,
        signal: ending.signal,
        end() {
          stopRenewing()
          ending.abort()
          void files.close()
        },
      }
      const stopRenewing = every(clock, HEARTBEAT_MS, () => void renew(connection))
      connections.set(conversationId, connection)
      removed.delete(keyOf(owner, conversationId))
      past.delete(keyOf(owner, conversationId))
      return true
    },
    forgetUnusable(conversationId) {
      const known = connections.get(conversationId)
      if (known && !isUsable(known)) forget(known)
    },

    async statusFor(conversationId) {
      const usable = find(conversationId)
      if (usable) return usable.status
      const owner = owners.current()
      const isHidden = () => !owner || removed.has(keyOf(owner, conversationId))
      if (!owner || isHidden()) return null
      const status = await readPast(owner, conversationId)
      if (status?.conversation_id !== conversationId || isHidden()) return null
      return owners.isCurrent(owner) ? { ...status, active: false } : null
    },

    async withdraw(owner, lease) {
      const known = connections.get(lease.status.conversation_id)
      if (known?.hostToken === lease.hostToken) forget(known)
      await leases.withdraw(owner, lease).catch(() => undefined)
    },
    async disconnectAll(instanceId) {
      const ending = [...connections.values()].filter(
        ({ owner }) => instanceId === undefined || owner.instanceId === instanceId,
      )
      for (const { conversationId } of ending) onRevoked(conversationId)
      await Promise.all(ending.map(tryToRelease))
    },
    forgetAll() {
      for (const connection of connections.values()) forget(connection)
    },
  }
}

const isSameLease = (one: LocalBridgeConnectionStatus, other: LocalBridgeConnectionStatus) =>
  (['id', 'conversation_id', 'host_id', 'folder_handle_id'] as const).every(
    (name) => one[name] === other[name],
  )
