import type { JsonRecord } from '@shared/json/records'
import {
  commandCalls,
  type CallName,
  type CommandCall,
  type CommandName,
} from '@shared/loomwellProtocol/commands'
import { sendCall } from '../requestCommand'
import type { LoomwellTransport, WebCommands } from '../transport'

/** How a page sends a command, where that is not how the main process does. */
export interface WebRules extends Partial<CommandCall> {
  /** Arguments that stand in for missing ones. */
  readonly defaults?: JsonRecord
  /** Identifiers keep the marks `!'()*`. */
  readonly keepsMarks?: true
  /** A caller who stops waiting ends the request too. */
  readonly endsWithCaller?: true
}

type WebCommand = (
  transport: LoomwellTransport,
  args: JsonRecord,
  signal?: AbortSignal,
) => Promise<unknown>

interface FamilyRules {
  /** The commands of the shared table that belong to it. */
  readonly names: RegExp
  /** What it says of any other, whose name follows. */
  readonly refusal: string
  readonly rules?: WebRules
  /** Rules of single commands; they win over those of the family. */
  readonly differences?: { readonly [Name in CallName]?: WebRules }
  /** Commands that are more than a call of the shared table. */
  readonly others?: { readonly [Name in CommandName]?: WebCommand }
}

/** The commands of one kind on a web page. Whatever it does not know is refused without a request. */
export interface CommandFamily extends WebCommands {
  knows(command: string): boolean
}

export function commandFamily({
  names,
  refusal,
  rules,
  differences = {},
  others = {},
}: FamilyRules): CommandFamily {
  const differing: Readonly<Record<string, WebRules | undefined>> = differences
  const own: Readonly<Record<string, WebCommand | undefined>> = others
  const calls: Readonly<Record<string, CommandCall | undefined>> = commandCalls

  // Found when it is run: a window of the program starts with this code, too, and runs none.
  function find(command: string): WebCommand | undefined {
    if (Object.hasOwn(own, command)) return own[command]
    const call = names.test(command) ? calls[command] : undefined
    return call && sending({ ...call, ...rules, ...differing[command] })
  }
  const run: WebCommands = async (transport, command, args, signal) => {
    const webCommand = find(command)
    if (!webCommand) throw new Error(refusal + command)
    return webCommand(transport, args, signal)
  }
  return Object.assign(run, { knows: (command: string) => find(command) !== undefined })
}

const sending =
  ({ defaults = {}, keepsMarks, endsWithCaller, ...call }: CommandCall & WebRules): WebCommand =>
  (transport, args, signal) =>
    sendCall(transport, call, withDefaults(args, defaults), {
      signal: endsWithCaller && signal,
      encodeName: keepsMarks && encodeURIComponent,
    })

function withDefaults(args: JsonRecord, defaults: JsonRecord): JsonRecord {
  const missing = Object.entries(defaults).filter(([name]) => (args[name] ?? null) === null)
  return { ...args, ...Object.fromEntries(missing) }
}
