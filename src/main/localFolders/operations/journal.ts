import { existsSync, readFileSync, renameSync } from 'node:fs'
import { createSerialQueue } from '@shared/async/queue'
import { filledText, having, listOf, oneOf, text, where, type Checked } from '@shared/json/checks'
import { isRecord, parseJson, type JsonRecord } from '@shared/json/records'
import { flushDirectoryOf, writeWholeFile } from '../../files/jsonFile'
import type { Secrets } from '../../files/secrets'

export const JOURNAL_FILE = 'local-bridge-journal.json'

/**
 * How far an operation has come: nothing has happened before `started`, and after it nobody can tell until
 * there is a result.
 */
type OperationPhase = 'claim_intent' | 'prepared' | 'started' | 'result_ready' | 'uncertain'

/** One operation. All but phase and result stay as they were first written. */
export interface JournalEntry {
  operationId: string
  connectionId: string
  argumentsHash: string
  toolName: string
  /** Proves to the deployment that this program claimed the operation. */
  proof: string
  phase: OperationPhase
  instanceId: string
  baseUrl: string
  hostToken: string
  result?: JsonRecord
}

/**
 * Remembers each step of an operation before it is taken, so that no effect happens twice, whenever the
 * program ends. Holds file contents and secrets, and is encrypted.
 */
export interface OperationJournal {
  /** Resolves when steps can be recorded; rejects when the keychain or the disk prevents it. */
  open(): Promise<void>
  /** Opens what an earlier run left, if it left something. */
  resume(): Promise<void>
  isOpen(): boolean
  get(operationId: string): JournalEntry | undefined
  entries(): JournalEntry[]
  /** Resolves when the entry is on the disk. */
  set(entry: JournalEntry): Promise<void>
  delete(operationId: string): Promise<void>
}

export interface JournalDeps {
  path: string
  secrets: Secrets
  /** No step can be recorded any more, so none may be taken. */
  onUnavailable(): void
}

type Entries = ReadonlyMap<string, JournalEntry>

export function createOperationJournal(deps: JournalDeps): OperationJournal {
  const { path, secrets } = deps
  const inTurn = createSerialQueue()
  let entries: Entries | null = null
  let isOpen = false

  async function write(next: Entries) {
    const content = JSON.stringify({ version: 1, entries: [...next.values()] })
    writeWholeFile(path, await secrets.encryptSecret(content))
    flushDirectoryOf(path)
  }

  /** What is not on the disk has not been recorded: a failed change is as if it had never been asked for. */
  const change = (edit: (next: Map<string, JournalEntry>) => void) =>
    inTurn(async () => {
      if (!entries || !isOpen) throw new Error('local_bridge_journal_unavailable')
      const next = new Map(entries)
      edit(next)
      try {
        await write(next)
      } catch (error) {
        isOpen = false
        deps.onUnavailable()
        throw error
      }
      entries = next
    })

  const open = () =>
    inTurn(async () => {
      if (isOpen) return
      // Without a keychain nothing can be said about the file, and nothing may be written.
      await secrets.encryptSecret('')
      if (entries) await write(entries)
      entries ??= await readOrSetAside(deps)
      isOpen = true
    })

  return {
    open,
    async resume() {
      if (existsSync(path)) await open()
    },
    isOpen: () => isOpen,
    get: (operationId) => entries?.get(operationId),
    entries: () => [...(entries?.values() ?? [])],
    set: (entry) =>
      change((next) => {
        const known = next.get(entry.operationId)
        if (known && !isSameOperation(known, entry)) {
          throw new Error('local_operation_identity_conflict')
        }
        next.set(entry.operationId, entry)
      }),
    async delete(operationId) {
      if (entries?.has(operationId)) await change((next) => next.delete(operationId))
    },
  }
}

function isSameOperation(known: JournalEntry, entry: JournalEntry): boolean {
  const { phase: _phase, result: _result, ...identity } = known
  return Object.entries(identity).every(([name, value]) => Reflect.get(entry, name) === value)
}

async function readOrSetAside({ path, secrets }: JournalDeps): Promise<Entries> {
  if (!existsSync(path)) return new Map()
  try {
    return parseJournal(await secrets.decryptSecret(readFileSync(path, 'utf8')))
  } catch (error) {
    const aside = path.replace(/\.json$/, `.unreadable-${Date.now()}.json`)
    renameSync(path, aside)
    console.error(`[localFolders] The journal could not be read and was kept as ${aside}.`, error)
    return new Map()
  }
}

const PHASES: readonly OperationPhase[] = [
  'claim_intent',
  'prepared',
  'started',
  'result_ready',
  'uncertain',
]
const isEntry = having(
  {
    operationId: filledText,
    connectionId: text,
    argumentsHash: text,
    toolName: text,
    proof: filledText,
    phase: oneOf(PHASES),
    instanceId: text,
    baseUrl: text,
    hostToken: text,
  },
  { result: isRecord },
)
const isJournal = having({
  version: oneOf([1]),
  entries: where(listOf(isEntry), (list: Checked<typeof isEntry>[]) => {
    return new Set(list.map(({ operationId }) => operationId)).size === list.length
  }),
})

function parseJournal(content: string): Entries {
  const journal = parseJson(content)
  if (!isJournal(journal)) throw new Error('invalid_local_bridge_journal')
  return new Map(journal.entries.map((entry) => [entry.operationId, entry]))
}
