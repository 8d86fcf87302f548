/*
 * Joins the commands that are described by a table with the hand-written ones into one record,
 * looked up by name. Every handler is wrapped so that its failures pass through
 * `rethrowAsClientError`.
 */
import { commandCalls, type OtherCommandName } from '@shared/loomwellProtocol/commands'
import { rethrowAsClientError } from '../transport'
import { authCommands } from './auth'
import type { CommandHandler } from './context'
import { downloadCommands } from './downloads'
import { restCall } from './restCall'
import { uploadCommands } from './uploads'

export type { CommandContext, CommandHandler } from './context'

const restCommands = Object.entries(commandCalls).map(
  ([name, call]) => [name, restCall(call)] as const,
)
/**
 * `satisfies` makes the type check fail when a name of `OtherCommandName` has no handler here.
 */
const otherCommands = Object.entries({
  ...authCommands,
  ...uploadCommands,
  ...downloadCommands,
} satisfies Record<OtherCommandName, CommandHandler>)

/** Every operation of the deployment that a window may run by name. */
export const commandHandlers: Readonly<Record<string, CommandHandler>> = Object.fromEntries(
  [...restCommands, ...otherCommands].map(([name, run]) => [name, withClientErrors(run)]),
)

function withClientErrors(run: CommandHandler): CommandHandler {
  return async (args, context) => {
    try {
      // The `await` is needed: a promise returned without it would reject outside this `try`.
      return await run(args, context)
    } catch (failure) {
      return rethrowAsClientError(failure)
    }
  }
}
