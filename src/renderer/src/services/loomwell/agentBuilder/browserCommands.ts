import { requestCommand } from '../requestCommand'
import type { WebCommands } from '../transport'

/** Each command has a second, longer name. */
const BUILDER_COMMAND =
  /^loomwell_(agent_)?builder_chat_(list|create|history|message|stop|events|clear|continue)$/

/** The commands of builder chats on a web page, for callers that name them. */
export const invokeBuilderBrowserCommand: WebCommands = async (transport, command, ...rest) => {
  if (!BUILDER_COMMAND.test(command)) throw new Error(`Unknown Builder command: ${command}`)
  return requestCommand(transport, command, ...rest)
}
