import { MAX_ANSWER_BYTES } from '@shared/loomwellProtocol'
import { commandRequest, type CommandCall } from '@shared/loomwellProtocol/commands'
import { textOf } from '@shared/json/records'
import { httpJson, isNotFound } from '../transport'
import type { CommandHandler } from './context'

/** People wait for these: a deployment that is slow shall answer once, not be asked again and again. */
const LIMIT_MS = 30_000

/** The command that makes one JSON call. */
export const restCall =
  (call: CommandCall): CommandHandler =>
  async (args, { baseUrl, clock }) => {
    const { method, path, body } = commandRequest(call, args)
    const accessToken = call.isPublic ? undefined : textOf(args.accessToken)
    const answer = httpJson(baseUrl, method, path, {
      body,
      accessToken,
      clock,
      timeoutMs: LIMIT_MS,
      maxBytes: MAX_ANSWER_BYTES,
    })
    const { result = (value) => value } = call
    return result(await (call.goneIsDone ? answer.catch(acceptGone) : answer))
  }

function acceptGone(failure: unknown): undefined {
  if (isNotFound(failure)) return undefined
  throw failure
}
