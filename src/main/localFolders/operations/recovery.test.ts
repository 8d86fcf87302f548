import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { atEnd } from '@shared/testing/atEnd'
import { expect, it } from 'vitest'
import { createOperationJournal, JOURNAL_FILE, type JournalEntry } from './journal'
import { createRecovery } from './recovery'

const owner = { instanceId: 'i', baseUrl: 'https://a.example/v1', userId: 'u' }
const entryOf = (operationId: string, instanceId = owner.instanceId): JournalEntry => ({
  operationId,
  connectionId: 'c',
  argumentsHash: 'h',
  toolName: 'localRead',
  proof: 'p',
  phase: 'result_ready',
  instanceId,
  baseUrl: owner.baseUrl,
  hostToken: 't',
  result: { ok: true },
})

it('gives every result its turn, also behind those that the deployment always refuses', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'recovery-'))
  atEnd(() => rmSync(folder, { recursive: true }))
  const journal = createOperationJournal({
    path: join(folder, JOURNAL_FILE),
    secrets: { encryptSecret: async (text) => text, decryptSecret: async (text) => text },
    onUnavailable: () => undefined,
  })
  await journal.open()
  for (const id of ['refused-1', 'refused-2', 'refused-3', 'refused-4', 'refused-5', 'good']) {
    await journal.set(entryOf(id))
  }
  await journal.set(entryOf('signed-out', 'gone'))
  const asked: string[] = []
  const recovery = createRecovery(
    journal,
    {
      current: () => owner,
      isCurrent: () => true,
      tokenOf: () => 'token',
      isListed: (instanceId) => instanceId === owner.instanceId,
    },
    {
      async report(_, { operationId }) {
        asked.push(operationId)
        if (operationId.startsWith('refused')) throw new Error('Refused')
        return {
          id: operationId,
          connection_id: 'c',
          conversation_id: 'x',
          status: 'result_ready',
          tool_name: 'localRead',
          arguments_hash: 'h',
          canonical_args_json: '{}',
        }
      },
    },
  )
  for (let tick = 0; tick < 4; tick++) await recovery.run(() => false)
  expect(new Set(asked)).toContain('good')
  expect(asked.filter((id) => id === 'refused-5').length).toBeGreaterThan(1)
  const left = journal.entries().map(({ operationId }) => operationId)
  expect(left).toEqual(['refused-1', 'refused-2', 'refused-3', 'refused-4', 'refused-5'])
})
