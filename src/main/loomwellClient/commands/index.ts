import { commandCalls } from '@shared/loomwellProtocol/commands'
import { textOf } from '@shared/json/records'
import { LoomwellClientError, rethrowAsClientError } from '../transport'
import { authCommands } from './auth'
import type { CommandHandler } from './context'
import { downloadCommands } from './downloads'
import { restCall } from './restCall'
import { uploadCommands } from './uploads'

export type { CommandContext, CommandHandler } from './context'

/** Keeps a token from reaching another deployment than its own after a switch, and words every refusal alike. */
const guarded =
  (run: CommandHandler): CommandHandler =>
  async (args, context) => {
    const accessToken = textOf(args.accessToken)
    if (accessToken && context.isForeignToken?.(accessToken)) {
      const refusal = 'The destination Deployment changed before the request was sent.'
      throw new LoomwellClientError('backend_error', refusal)
    }
    try {
      return await run(args, context)
    } catch (failure) {
      return rethrowAsClientError(failure)
    }
  }

const restCommands = Object.entries(commandCalls).map(
  ([name, call]) => [name, restCall(call)] as const,
)

/** Every operation of the deployment that a window may run by name. */
export const commandHandlers: ReadonlyMap<string, CommandHandler> = new Map(
  [
    ...restCommands,
    ...Object.entries({ ...authCommands, ...uploadCommands, ...downloadCommands }),
  ].map(([name, run]) => [name, guarded(run)]),
)
