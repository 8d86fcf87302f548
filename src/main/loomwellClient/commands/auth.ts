import { isOverdue, withTimeLimit } from '@shared/async/timeLimit'
import { parseHealth, readText } from '@shared/loomwellProtocol'
import { commandCalls, type CommandCall } from '@shared/loomwellProtocol/commands'
import { textOf } from '@shared/json/records'
import { systemClock } from '@shared/time/clock'
import {
  DEFAULT_TIMEOUT_MS,
  describeFailure,
  LoomwellClientError,
  MAX_UNASKED_BYTES,
  parseResponseError,
  requestTimedOut,
  serverApiBaseUrl,
} from '../transport'
import type { CommandHandler } from './context'
import { restCall } from './restCall'

/** Whether a deployment answers at all, before anyone is signed in or it is even on the roster. */
const health: CommandHandler = async (args, { clock = systemClock, ...context }) => {
  const baseUrl =
    args.baseUrl === undefined ? context.baseUrl : serverApiBaseUrl(String(args.baseUrl))
  const ask = async (signal: AbortSignal) => {
    const response = await fetch(`${baseUrl}/health`, { signal })
    if (response.ok) return readText(response, MAX_UNASKED_BYTES)
    const { code, message, detail } = await parseResponseError(response)
    // Whatever answers at a mistyped address, people read its own status.
    return new LoomwellClientError(code, message, response.status, detail)
  }
  const answer = await withTimeLimit(clock, DEFAULT_TIMEOUT_MS, ask).catch((failure: unknown) => {
    if (isOverdue(failure)) throw requestTimedOut()
    const reason = `Loomwell health check failed: ${describeFailure(failure)}`
    throw new LoomwellClientError('backend_error', reason)
  })
  if (typeof answer !== 'string') throw answer
  return parseHealth(answer.trim() ? JSON.parse(answer) : null, baseUrl)
}

/** Refuses a window that asks about another deployment than the one that is active by now. */
const deploymentCapabilities: CommandHandler = async (args, context) => {
  if (new URL(String(args.baseUrl)).origin !== new URL(context.baseUrl).origin) {
    throw new Error('Deployment capability origin changed.')
  }
  return restCall(commandCalls.loomwell_deployment_capabilities)(args, context)
}

const profileChange =
  (call: CommandCall): CommandHandler =>
  async (args, context) => {
    const user = await restCall(call)(args, context)
    context.onCurrentUserUpdated?.(textOf(args.accessToken) ?? '', user)
    return user
  }

export const authCommands = {
  loomwell_health: health,
  loomwell_deployment_capabilities: deploymentCapabilities,
  loomwell_auth_update_current_user: profileChange(commandCalls.loomwell_auth_update_current_user),
  loomwell_auth_set_chat_suggestions_enabled: profileChange(
    commandCalls.loomwell_auth_set_chat_suggestions_enabled,
  ),
}
