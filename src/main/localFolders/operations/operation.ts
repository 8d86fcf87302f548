import { filledText, having, text, type Checked } from '@shared/json/checks'
import { isRecord, parseJson, type JsonRecord } from '@shared/json/records'
import { sha256 } from '../files'

/** Something that an agent wants done in a connected folder, as the deployment lists it. */
export const isLocalOperation = having({
  id: filledText,
  connection_id: text,
  conversation_id: text,
  status: text,
  tool_name: text,
  arguments_hash: text,
  canonical_args_json: text,
})
export type LocalOperation = Checked<typeof isLocalOperation>

export type OperationResult = JsonRecord & { ok: boolean }

export const refusal = (code: string): OperationResult => ({ ok: false, code, recoverable: true })

/** What the agent is told when its folder was disconnected before anything happened. */
export const notRun = (toolName: string): OperationResult => ({
  ...refusal('local_host_unavailable'),
  ...(toolName === 'localRunCommand' && { effect_started: false }),
})

/** The arguments, if they are exactly those that the deployment announced. */
export function parseArguments(operation: LocalOperation): JsonRecord {
  const { arguments_hash, canonical_args_json } = operation
  if (sha256(canonical_args_json) !== arguments_hash) {
    throw new Error('local_operation_intent_mismatch')
  }
  const args = parseJson(canonical_args_json)
  if (!isRecord(args)) throw new Error('invalid_local_operation')
  return args
}
