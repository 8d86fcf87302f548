import type { JsonRecord } from '@shared/json/records'
import {
  commandCalls,
  commandRequest,
  nothing,
  type CommandCall,
  type CommandCalls,
} from '@shared/loomwellProtocol/commands'
import { LoomwellHttpError, withHttpErrors, type LoomwellTransport } from './transport'

interface RequestOptions {
  signal?: AbortSignal
  /** Writes the identifiers of the path. */
  encodeName?: (name: string) => string
}

/** Makes the REST call of a command from the page itself. */
export async function sendCall(
  transport: LoomwellTransport,
  call: CommandCall,
  args: JsonRecord,
  { signal, encodeName }: RequestOptions = {},
): Promise<unknown> {
  const { method, path, body } = withHttpErrors(() => commandRequest(call, args, encodeName))
  const jsonBody = method === 'GET' ? undefined : body
  const { isPublic, goneIsDone, result } = call
  const request = transport.fetchLoomwellJson(path, { method, jsonBody, isPublic, signal })
  const answer = await (goneIsDone ? request.catch(acceptGone) : request)
  // The main process keeps to itself what no window reads; a page passes it on.
  return result && result !== nothing ? result(answer) : answer
}

function acceptGone(failure: unknown): undefined {
  if (failure instanceof LoomwellHttpError && failure.httpStatus === 404) return undefined
  throw failure
}

const calls: CommandCalls = commandCalls

/** Does what the main process does for a command that is one JSON call, from the page itself. */
export async function requestCommand(
  transport: LoomwellTransport,
  command: string,
  args: JsonRecord,
): Promise<unknown> {
  const call = calls[command]
  if (!call) throw new Error(`Unsupported command for web runtime: ${command}`)
  return sendCall(transport, call, args)
}

/** Sends a command that a web page carries out by the same REST call. */
export const askOf = (transport: LoomwellTransport) => (command: string, args: JsonRecord) =>
  transport.invokeLoomwell(command, args, () => requestCommand(transport, command, args))
