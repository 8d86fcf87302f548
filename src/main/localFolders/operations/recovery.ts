import { LoomwellClientError } from '../../loomwellClient/transport'
import { killMarked } from '../commands'
import type { FolderOwners } from '../connections'
import type { JournalEntry, OperationJournal } from './journal'
import { isLocalOperation, notRun } from './operation'
import type { OperationRequests, Reporter } from './operationRequests'

const MAX_REPORTS = 4

/** Tells deployments what became of operations whose folder is no longer connected. */
export interface Recovery {
  /** Reports some of them. `isBusy` names those that somebody works on. */
  run(isBusy: (entry: JournalEntry) => boolean): Promise<void>
}

export function createRecovery(
  journal: OperationJournal,
  owners: FolderOwners,
  requests: Pick<OperationRequests, 'report'>,
): Recovery {
  const running = new Set<string>()
  /** Asked for since all had their turn: a deployment may refuse some for ever. */
  const tried = new Set<string>()

  function reporterFor({ baseUrl, hostToken, instanceId }: JournalEntry): Reporter | null {
    const owner = owners.current()
    if (owner?.instanceId !== instanceId || owner.baseUrl !== baseUrl) return null
    const accessToken = owners.tokenOf(owner)
    return accessToken ? { baseUrl, accessToken, hostToken } : null
  }

  async function reportEntry(entry: JournalEntry, reporter: Reporter) {
    const { operationId, proof, toolName } = entry
    const wasStarted = entry.phase !== 'claim_intent' && entry.phase !== 'prepared'
    // The program was killed, and with it whoever would have stopped the command in time.
    if (entry.phase === 'started' && toolName === 'localRunCommand') await killMarked(operationId)
    const result = entry.result ?? (wasStarted ? undefined : notRun(toolName))
    try {
      const answer = await requests.report(reporter, { operationId, proof, result })
      if (isConfirmation(answer, entry, result !== undefined)) await journal.delete(operationId)
    } catch (error) {
      // The claim may never have arrived, and then nobody waits for an answer.
      if (!wasStarted && isRefused(error)) await journal.delete(operationId)
    }
  }

  return {
    async run(isBusy) {
      const isLeft = (entry: JournalEntry) => !isBusy(entry) && !running.has(entry.operationId)
      const left = journal.entries().filter(isLeft)
      // Nobody can report for a deployment that the person has signed out of.
      const orphan = left.find(({ instanceId }) => !owners.isListed(instanceId))
      if (orphan) await journal.delete(orphan.operationId)

      const waiting = left.filter((entry) => reporterFor(entry) !== null)
      if (waiting.every(({ operationId }) => tried.has(operationId))) tried.clear()
      const next = waiting.filter(({ operationId }) => !tried.has(operationId))
      await Promise.all(
        next.slice(0, MAX_REPORTS - running.size).map(async (entry) => {
          const reporter = reporterFor(entry)
          if (!reporter) return
          tried.add(entry.operationId)
          running.add(entry.operationId)
          try {
            await reportEntry(entry, reporter)
          } finally {
            running.delete(entry.operationId)
          }
        }),
      )
    },
  }
}

const isRefused = (error: unknown) =>
  error instanceof LoomwellClientError && (error.status === 404 || error.status === 409)

const isConfirmation = (answer: unknown, entry: JournalEntry, hasResult: boolean) =>
  isLocalOperation(answer) &&
  answer.id === entry.operationId &&
  answer.connection_id === entry.connectionId &&
  answer.arguments_hash === entry.argumentsHash &&
  answer.tool_name === entry.toolName &&
  (answer.status === 'result_ready' || (!hasResult && answer.status === 'uncertain'))
