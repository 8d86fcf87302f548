/*
 * Takes a named command from a window, checks that the window may send it, and routes it to one of
 * two tables. The envelope is parsed first, then the command policy and the given file are
 * checked, so no handler runs before both checks have passed. Commands the program answers itself
 * are tried first; the others go through onActiveDeployment, which supplies the base URL their
 * handler works with.
 */
import { type JsonRecord, recordOf } from '@shared/json/records'
import type { Instances } from '../instances'
import type { CommandContext, CommandHandler } from '../loomwellClient/commands'
import { requireCommandAllowed, requireGivenFile } from '../windows/commandPolicy'
import { sendToWindow } from '../windows/messages'
import type { WindowRoles } from '../windows/roles'
import type { OnActiveDeployment } from './activeDeployment'
import type { PageCaller } from './bridgeHandlers'
import type { MainCommands } from './mainCommands'

export interface InvokeDeps {
  instances: Instances
  roles: WindowRoles
  /** Answered by the program itself; these names never reach the deployment client. */
  mainCommands: MainCommands
  commandHandlers: Readonly<Record<string, CommandHandler>>
  onActiveDeployment: OnActiveDeployment
  canBeDrawn: CommandContext['canBeDrawn']
}

/** Runs the named commands of every window. */
export function createInvokeHandler(deps: InvokeDeps) {
  const { instances, roles, mainCommands, commandHandlers } = deps
  const { roster, sessions } = instances

  return async ({ window }: PageCaller, envelope: unknown): Promise<unknown> => {
    const { command, args } = parseEnvelope(envelope)
    requireCommandAllowed(command, roles.getWindowBootstrap(window), instances)
    requireGivenFile(command, args, window)
    const mainCommand = ownEntry(mainCommands, command)
    if (mainCommand) return mainCommand(args, window)
    const handler = ownEntry(commandHandlers, command)
    if (!handler) throw new Error(`Unknown backend command: "${command}".`)

    // Read before the handler starts, so that a user update arriving later can be compared with
    // the session the command began under.
    const { activeId } = roster
    const sessionToken = sessions.getSessionAccessToken(activeId)
    return deps.onActiveDeployment(args, (baseUrl) =>
      handler(args, {
        baseUrl,
        canBeDrawn: deps.canBeDrawn,
        onUploadProgress: (event) => sendToWindow(window, 'upload:progress', event),
        onCurrentUserUpdated(accessToken, user) {
          // An update for another token, or one without an active instance, is dropped rather than
          // written to the wrong session.
          if (!activeId || accessToken !== sessionToken) return
          sessions.updateSessionUser(activeId, accessToken, user)
        },
      }),
    )
  }
}

/**
 * A plain lookup would also find inherited members: a command named "constructor" would yield a
 * function from Object.prototype instead of undefined.
 */
const ownEntry = <T>(table: Readonly<Record<string, T>>, name: string): T | undefined =>
  Object.hasOwn(table, name) ? table[name] : undefined

/**
 * A missing command becomes the text "undefined", which then goes through the same checks as any
 * other name.
 */
function parseEnvelope(envelope: unknown): { command: string; args: JsonRecord } {
  const { command, args } = recordOf(envelope)
  return { command: String(command), args: recordOf(args) }
}
