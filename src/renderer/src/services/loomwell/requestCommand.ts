import type { JsonRecord } from '@shared/json/records'
import { commandCalls, commandRequest, type CommandCalls } from '@shared/loomwellProtocol/commands'
import { LoomwellHttpError, type LoomwellTransport } from './transport'

const calls: CommandCalls = commandCalls

/** Does what the main process does for a command that is one JSON call, from the page itself. */
export async function requestCommand(
  transport: LoomwellTransport,
  command: string,
  args: JsonRecord,
  signal?: AbortSignal,
): Promise<unknown> {
  const call = calls[command]
  if (!call) throw new Error(`Unsupported command for web runtime: ${command}`)
  const { method, path, body: jsonBody } = commandRequest(call, args)
  const { isPublic, goneIsDone, result = (answer) => answer } = call
  const answer = transport.fetchLoomwellJson(path, { method, jsonBody, isPublic, signal })
  return result(await (goneIsDone ? answer.catch(acceptGone) : answer))
}

function acceptGone(failure: unknown): undefined {
  if (failure instanceof LoomwellHttpError && failure.httpStatus === 404) return undefined
  throw failure
}
