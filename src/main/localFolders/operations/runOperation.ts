import { isRecord, type JsonRecord, recordOf, textOf } from '@shared/json/records'
import { CommandRefusal, runCommand } from '../commands'
import type { FolderConnection } from '../connections'
import { decodeUtf8, LocalFileError } from '../files'
import {
  notRun,
  parseArguments,
  refusal,
  type LocalOperation,
  type OperationResult,
} from './operation'
import { MAX_INLINE_BYTES, parseTransferPayload } from './transferPayload'

/** How files travel between the folder and the knowledge store. */
export interface FileTransfers {
  fetchInline(): Promise<unknown>
  sendInline(content: Buffer): Promise<unknown>
  /** Creates the file; returns a refusal when there is nothing to fetch. */
  fetchStream(path: string, expected: string): Promise<OperationResult>
  sendStream(path: string, expected: string): Promise<unknown>
}

type Connection = Pick<FolderConnection, 'conversationId' | 'files' | 'signal'>

interface Call {
  id: string
  connection: Connection
  args: JsonRecord
  /** An argument that has to be a text. */
  text(name: string): string
  transfers: FileTransfers
}

/**
 * Does what the operation says, once. Returns a refusal when nothing has changed; whatever it throws leaves
 * open how much has happened.
 */
export async function runOperation(
  connection: Connection,
  operation: LocalOperation,
  transfers: FileTransfers,
): Promise<OperationResult> {
  const args = parseArguments(operation)
  const run = TOOLS.get(operation.tool_name)
  if (!run) return refusal('unsupported_local_transfer')
  const text = (name: string) => {
    const value = args[name]
    if (typeof value === 'string') return value
    throw new LocalFileError('invalid_arguments')
  }
  try {
    return await run({ id: operation.id, connection, args, text, transfers })
  } catch (error) {
    if (error instanceof CommandRefusal) return { ...refusal(error.code), effect_started: false }
    if (error instanceof LocalFileError && error.code !== 'operation_failed') {
      return refusal(error.code)
    }
    throw error
  }
}

const done = (result: object): OperationResult => ({ ok: true, ...result })

const TOOLS = new Map<string, (call: Call) => Promise<OperationResult>>([
  [
    'localRunCommand',
    async ({ args: { command }, connection: { conversationId, files, signal }, id }) => {
      if (typeof command !== 'string') throw new Error('invalid_arguments')
      return { ...(await runCommand(command, { id, conversationId, files, signal })) }
    },
  ],
  [
    'localRead',
    async ({ args, connection: { files, signal }, text }) =>
      done(await files.readPage(text('path'), args, signal)),
  ],
  [
    'localWrite',
    async ({ connection: { files }, text }) =>
      done(await files.write(text('path'), text('content'))),
  ],
  [
    'localEdit',
    async ({ args, connection: { files }, text }) => {
      const path = text('path')
      const edit = Object.hasOwn(args, 'oldText')
        ? { oldText: text('oldText'), newText: text('newText') }
        : {
            expected: text('expected_sha256'),
            oldText: text('old_text'),
            newText: text('new_text'),
          }
      return done(await files.edit(path, edit))
    },
  ],
  [
    'localDelete',
    async ({ connection: { files }, text }) =>
      done(await files.delete(text('path'), text('expected_sha256'))),
  ],
  ['localCopyToLocal', copyToLocal],
  ['localCopyToSpace', copyToSpace],
])

const SOURCE_REFUSALS = ['stale_source', 'space_source_unavailable', 'unsupported_space_source']
const DESTINATION_REFUSALS = ['destination_exists', 'space_destination_unavailable']
const refusalOf = (answer: unknown) =>
  isRecord(answer) && answer.ok === false ? textOf(answer.code) : undefined

async function copyToLocal({ connection, text, transfers }: Call): Promise<OperationResult> {
  const expected = text('expected_sha256')
  const payload = await transfers.fetchInline()
  const refused = refusalOf(payload)
  if (refused === 'content_too_large') {
    return transfers.fetchStream(text('destination_path'), expected)
  }
  if (refused && SOURCE_REFUSALS.includes(refused)) return refusal(refused)
  const bytes = parseTransferPayload(payload, expected)
  if (connection.signal.aborted) return notRun('localCopyToLocal')
  const copy = { sha256: expected, maxBytes: MAX_INLINE_BYTES }
  return done(await connection.files.copyIn(text('destination_path'), [bytes], copy))
}

const SPACE_TYPE =
  /\.(md|markdown|txt|csv|tsv|html?|pdf|png|jpe?g|gif|webp|docx|xlsx|pptx|zip|7z|rar|tar|gz|tgz)$/i
const PLAIN_TEXT = /\.(md|markdown|txt)$/i
const CLASSIFICATIONS = ['public', 'internal', 'confidential']

async function copyToSpace({ connection, text, transfers }: Call): Promise<OperationResult> {
  const path = text('destination_path')
  if (!SPACE_TYPE.test(path)) return refusal('unsupported_space_type')
  if (!CLASSIFICATIONS.includes(text('classification'))) return refusal('invalid_classification')
  const expected = text('expected_sha256')
  const source = text('source_path')
  const { files, signal } = connection

  if ((await files.size(source)) > MAX_INLINE_BYTES) {
    const receipt = await transfers.sendStream(source, expected)
    const refused = refusalOf(receipt)
    if (refused && [...DESTINATION_REFUSALS, 'content_too_large'].includes(refused)) {
      return refusal(refused)
    }
    if (!isRecord(receipt) || receipt.ok !== true) throw mismatch()
    return done({ path, ...parseReceipt(receipt, expected) })
  }

  const { bytes, sha256 } = await files.read(source)
  if (sha256 !== expected) throw new LocalFileError('stale_source')
  if (bytes.length > MAX_INLINE_BYTES) throw new LocalFileError('content_too_large')
  if (PLAIN_TEXT.test(path)) decodeUtf8(bytes)
  if (signal.aborted) return notRun('localCopyToSpace')
  const receipt = await transfers.sendInline(bytes)
  const refused = refusalOf(receipt)
  if (refused && DESTINATION_REFUSALS.includes(refused)) return refusal(refused)
  const stored = parseReceipt(receipt, expected)
  if (stored.bytes !== bytes.length) throw mismatch()
  return done({ path, ...stored })
}

const mismatch = () => new Error('local_transfer_receipt_mismatch')

function parseReceipt(receipt: unknown, expected: string): { sha256: string; bytes: number } {
  const { bytes, sha256 } = recordOf(receipt)
  if (sha256 !== expected || !Number.isInteger(bytes)) throw mismatch()
  return { sha256: expected, bytes: Number(bytes) }
}
