import { randomBytes } from 'node:crypto'
import type { FolderConnection } from '../connections'
import type { JournalEntry, OperationJournal } from './journal'
import { notRun, parseArguments, type LocalOperation } from './operation'
import type { OperationRequests } from './operationRequests'
import { runOperation } from './runOperation'

const PROOF_BYTES = 32

/**
 * Takes an operation as far as it gets: claim, start, effect, report. Each step is in the journal before it is
 * taken, and the effect runs only when `started` is written for the first time. Whatever it throws ends this
 * attempt; the next listing goes on from what the journal holds.
 */
export async function advanceOperation(
  connection: FolderConnection,
  listed: LocalOperation,
  journal: OperationJournal,
  requests: OperationRequests,
): Promise<void> {
  parseArguments(listed)
  const known = journal.get(listed.id)
  if (known && !isOf(known, connection, listed)) {
    throw new Error('local_operation_identity_conflict')
  }
  if (listed.status === 'result_ready') return journal.delete(listed.id)
  if (listed.status === 'uncertain' && known?.phase !== 'result_ready') return
  // Whatever this journal never claimed belongs to somebody else.
  if (!known && listed.status !== 'queued') return
  const entry = known ?? createEntry(connection, listed)
  if (!known) await journal.set(entry)

  const { operationId, proof } = entry
  const report = (result?: JournalEntry['result']) =>
    requests.report(requests.reporterOf(connection), { operationId, proof, result })
  const advance = async (step: 'claim' | 'start') => {
    const answer = await requests.advance(connection, operationId, step, proof)
    if (!isOf(entry, connection, answer)) throw new Error('local_operation_identity_conflict')
    return answer
  }

  let operation = listed
  if (listed.status === 'queued') {
    if (entry.phase !== 'claim_intent') throw new Error('local_operation_journal_inconsistent')
    operation = await advance('claim')
  }
  if (entry.phase === 'result_ready') return void (await report(entry.result))
  if (entry.phase === 'started' || entry.phase === 'uncertain') {
    await journal.set({ ...entry, phase: 'uncertain' })
    return void (await report())
  }
  if (operation.status !== 'claimed' && operation.status !== 'executing') {
    throw new Error('local_operation_not_claimed')
  }
  if (entry.phase === 'claim_intent') await journal.set({ ...entry, phase: 'prepared' })
  if (operation.status === 'claimed') operation = await advance('start')
  if (operation.status === 'result_ready') return journal.delete(operationId)
  if (operation.status !== 'executing' || !requests.isActive(connection)) {
    throw new Error('local_operation_not_authorized')
  }

  await journal.set({ ...entry, phase: 'started' })
  // The folder may have been disconnected while that was written.
  const result = requests.isActive(connection)
    ? await runOperation(connection, operation, requests.transfers(connection, operationId, proof))
    : notRun(entry.toolName)
  await journal.set({ ...entry, phase: 'result_ready', result })
  await report(result)
}

const isOf = (entry: JournalEntry, { status }: FolderConnection, operation: LocalOperation) =>
  entry.connectionId === status.id &&
  entry.argumentsHash === operation.arguments_hash &&
  entry.toolName === operation.tool_name

const createEntry = (
  { hostToken, owner, status }: FolderConnection,
  { arguments_hash, id, tool_name }: LocalOperation,
): JournalEntry => ({
  operationId: id,
  connectionId: status.id,
  argumentsHash: arguments_hash,
  toolName: tool_name,
  proof: randomBytes(PROOF_BYTES).toString('base64url'),
  phase: 'claim_intent',
  instanceId: owner.instanceId,
  baseUrl: owner.baseUrl,
  hostToken,
})
