import type { JsonRecord } from '@shared/json/records'
import { commandRequest, type CommandCall } from '@shared/loomwellProtocol/commands'
import { LoomwellHttpError } from './errors'
import type { LoomwellTransport } from './transport'

/** Makes the REST call of a named command from the page itself; its result is the same as in the program. */
export async function sendCommand(
  transport: LoomwellTransport,
  { result = (answer) => answer, ...call }: CommandCall,
  args: JsonRecord,
  signal?: AbortSignal,
): Promise<unknown> {
  const { method, path, body: jsonBody } = commandRequest(call, args)
  const { isPublic, goneIsDone } = call
  try {
    return result(await transport.fetchLoomwellJson(path, { method, jsonBody, isPublic, signal }))
  } catch (failure) {
    const isGone = failure instanceof LoomwellHttpError && failure.httpStatus === 404
    if (goneIsDone && isGone) return undefined
    throw failure
  }
}
