import type { Startable } from '@shared/startable'
import { every, type Clock } from '@shared/time/clock'
import { LoomwellClientError } from '../../loomwellClient/transport'
import type { FolderConnection, FolderConnections, FolderOwners } from '../connections'
import type { OperationJournal } from './journal'
import type { LocalOperation } from './operation'
import { createOperationRequests } from './operationRequests'
import { advanceOperation } from './operationSteps'
import { createRecovery } from './recovery'

const POLL_MS = 2000
/** An agent that has its answer often wants the next thing done soon, and would wait for each. */
const POLL_AT_WORK_MS = 250
const AT_WORK_MS = 5000
const PAGES_PER_SCAN = 10
/** Reads never wait for changes, nor changes for reads. */
const MAX_AT_ONCE = 4

/** Asks the deployments what their agents want done in connected folders, and does it. */
export interface Dispatcher extends Startable {
  /** Looks once, and resolves when all that was found has been dealt with. */
  poll(): Promise<void>
}

export interface DispatcherDeps {
  connections: FolderConnections
  owners: FolderOwners
  journal: OperationJournal
  clock: Clock
}

export function createDispatcher({
  clock,
  connections,
  journal,
  owners,
}: DispatcherDeps): Dispatcher {
  const requests = createOperationRequests(connections, owners, clock)
  const recovery = createRecovery(journal, owners, requests)
  /** The operations that somebody works on, with the kind of work. */
  const running = new Map<string, 'read' | 'effect' | 'settled'>()
  const scanning = new Set<FolderConnection>()
  /** Taken up since the program started. Once settled they never run again, even if they are listed anew. */
  const taken = new Set<string>()
  /** When the last result of a connection was reported. */
  const reportedAt = new WeakMap<FolderConnection, number>()
  /** Where the listing of a connection goes on. */
  const cursors = new WeakMap<FolderConnection, string>()
  let stopPolling: (() => void) | null = null
  let stopFollowing: (() => void) | null = null

  async function run(
    connection: FolderConnection,
    operation: LocalOperation,
    kind: 'read' | 'effect' | 'settled',
  ) {
    const hasResult = () => journal.get(operation.id)?.phase === 'result_ready'
    const hadResult = hasResult()
    running.set(operation.id, kind)
    try {
      await advanceOperation(connection, operation, journal, requests)
      if (hasResult() && !hadResult) {
        reportedAt.set(connection, clock.monotonic())
        followWork()
      }
    } catch {
      // The journal says how far it came; the next listing goes on from there.
    } finally {
      running.delete(operation.id)
      if (journal.get(operation.id)) taken.add(operation.id)
    }
  }

  function canStart({ id, status }: LocalOperation, kind: 'read' | 'effect'): boolean {
    const phase = journal.get(id)?.phase
    if (!phase && (status !== 'queued' || taken.has(id))) return false
    if (status === 'uncertain' && phase !== 'result_ready') return false
    return [...running.values()].filter((other) => other === kind).length < MAX_AT_ONCE
  }

  async function scan(connection: FolderConnection) {
    if (scanning.has(connection)) return
    scanning.add(connection)
    const jobs: Promise<void>[] = []
    try {
      for (let page = 0; page < PAGES_PER_SCAN; page++) {
        const { items, next } = await requests.list(connection, cursors.get(connection))
        for (const operation of items) {
          const isForeign =
            operation.connection_id !== connection.status.id ||
            operation.conversation_id !== connection.conversationId
          if (isForeign || running.has(operation.id)) continue
          if (operation.status === 'result_ready') {
            if (journal.get(operation.id)) await run(connection, operation, 'settled')
            continue
          }
          const kind = operation.tool_name === 'localRead' ? 'read' : 'effect'
          if (canStart(operation, kind)) jobs.push(run(connection, operation, kind))
        }
        if (next === null) {
          cursors.delete(connection)
          break
        }
        cursors.set(connection, next)
      }
    } catch (error) {
      // A deployment that is away is asked on from here; one that refuses may not know this place any more.
      if (isRefusal(error)) cursors.delete(connection)
    } finally {
      scanning.delete(connection)
    }
    await Promise.all(jobs)
  }

  async function poll() {
    if (!journal.isOpen()) return
    const active = connections.active()
    const connected = new Set(active.map(({ status }) => status.id))
    await Promise.all([
      recovery.run(
        ({ connectionId, operationId }) => connected.has(connectionId) || running.has(operationId),
      ),
      ...active.map(scan),
    ])
  }

  const isAtWork = (connection: FolderConnection) =>
    clock.monotonic() - (reportedAt.get(connection) ?? -Infinity) < AT_WORK_MS

  /** An agent at work asks for the next operation soon. Nobody else needs to be asked that often. */
  function followWork() {
    if (!stopPolling) return
    stopFollowing ??= every(clock, POLL_AT_WORK_MS, () => {
      const atWork = connections.active().filter(isAtWork)
      for (const connection of atWork) void scan(connection)
      if (atWork.length === 0) rest()
    })
  }

  function rest() {
    stopFollowing?.()
    stopFollowing = null
  }

  function stop() {
    rest()
    stopPolling?.()
    stopPolling = null
  }

  return {
    poll,
    start() {
      stop()
      stopPolling = every(clock, POLL_MS, () => {
        poll().catch((error) => console.error('[localFolders] Operations were not read', error))
      })
      return stop
    },
  }
}

const isRefusal = (error: unknown) =>
  error instanceof LoomwellClientError && error.status !== undefined && error.status < 500
